import { AutoNodeRow, ProxyHint, TRUST_HINT } from "../../lib/nodes/auto-node.js";
import { AppVersionRow } from "../../lib/page/app-version-row.js";
import { SecurityRows } from "../../lib/settings/security-rows.js";
import { ActionRow, SettingsRow, SettingsTabs, SwitchRow } from "../../lib/settings/settings.js";
import { NEW_PASSWORD_HINT, REVEAL_FOLDER_TEXT } from "../../lib/settings/wallet-actions.js";
import { Card } from "../../lib/ui/card.js";
import { Choice } from "../../lib/ui/choice.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { SelectField, TextField } from "../../lib/ui/fields.js";
import { View } from "../../lib/ui/view.js";
import { RescanDialog } from "../../lib/wallet-program/rescan-dialog.js";
import {
  DEFAULT_DAEMON_ADDRESS,
  DEFAULT_RPC_BIND_IP,
  DEFAULT_RPC_BIND_PORT,
} from "../constants.js";
import { SharingCard } from "../notes/sharing-card.js";
import { CompanionCard } from "./companion.js";
import { PluginsTab } from "./plugins.js";

const WALLET_ACTIONS = [
  {
    id: "btnSettingsSwitchWallet",
    isHeldWhileBusy: true,
    title: "Switch wallet",
    text: "Return to your wallets to open, create, or restore another one. This wallet stays untouched on disk.",
    tagId: "appVersionTag",
  },
  {
    id: "btnSettingsLockWallet",
    isHeldWhileBusy: true,
    title: "Lock this wallet",
    text: "Require the password again, and stop the wallet backend.",
  },
  {
    id: "btnViewSeed",
    title: "Show seed & keys",
    text: `Write them down and keep them offline. Whoever has them has your funds. ${NEW_PASSWORD_HINT}`,
  },
  {
    id: "btnSettingsOpenWallet",
    isHeldWhileBusy: true,
    title: "Open wallet file",
    text: "Open a wallet from anywhere on this computer. Its file stays there.",
    noteId: "openWalletNote",
  },
  {
    id: "btnSettingsRestoreWallet",
    isHeldWhileBusy: true,
    title: "Restore from backup",
    text: "Rebuild a Zano wallet from its seed phrase. The current wallet stays on disk.",
  },
  {
    id: "btnSettingsRescanWallet",
    isHeldWhileBusy: true,
    title: "Rescan wallet",
    text: "Re-read the blockchain from the start of this wallet’s history to recover missing funds. This can take a while.",
  },
  {
    id: "btnSettingsRevealFolder",
    title: "Reveal wallet folder",
    text: REVEAL_FOLDER_TEXT,
    noteId: "revealFolderNote",
  },
];

const THEMES = [
  { value: "light", label: "Light" },
  { value: "dark", label: "Dark" },
  { value: "system", label: "System" },
];

export function SettingsView() {
  return (
    <View name="settings" title="Settings">
      <SettingsTabs
        tabs={[
          { tab: "wallet", label: "Wallet", content: <WalletTab /> },
          { tab: "interface", label: "Interface", content: <InterfaceTab /> },
          {
            tab: "plugins",
            label: "Plugins",
            content: (
              <>
                <SharingCard />
                <PluginsTab />
              </>
            ),
          },
          { tab: "log", label: "Log", content: <LogTab /> },
          { tab: "info", label: "Info", content: <InfoTab /> },
        ]}
      />
    </View>
  );
}

export function SettingsDialogs() {
  return (
    <>
      <RescanDialog
        start="the start of this wallet’s history"
        cost="Until the scan finishes, which can take hours, you can’t use the application, not even for your wallets on other networks. If you quit before then, the scan has to start over."
      />
      <DeveloperLogsDialog />
    </>
  );
}

function WalletTab() {
  return (
    <>
      <div id="settingsAliasRow" class="card" hidden />
      <div class="card">
        {WALLET_ACTIONS.map((action) => (
          <ActionRow {...action} />
        ))}
      </div>
      <div class="card">
        <SwitchRow
          id="hardLockToggle"
          title="Hard lock"
          text="When locking from the sidebar, also stop the wallet process. The next unlock may take longer, because the wallet has to sync again."
          noteId="hardLockNote"
        />
        <SwitchRow
          id="spendConfirmToggle"
          title="Confirm password to send"
          text="On all networks, ask for the wallet password before sends, swaps, and alias registrations. Disabling requires the password once."
          noteId="spendConfirmNote"
        />
        <SecurityRows />
      </div>
      <CompanionCard />
    </>
  );
}

function InterfaceTab() {
  return (
    <div class="card">
      <SettingsRow title="Theme">
        <Choice label="Theme" attribute="data-theme-value" options={THEMES} />
      </SettingsRow>
    </div>
  );
}

function LogTab() {
  return (
    <Card
      title="Wallet backend"
      actions={
        <>
          <button id="btnLocateSimplewallet" class="button compact" type="button" hidden>
            Locate simplewallet
          </button>
          <button id="btnDevLogs" class="button compact" type="button">
            Developer logs
          </button>
          <button id="btnStopWallet" class="button compact" type="button" data-busy-disable>
            Stop backend
          </button>
          <button id="btnStartWallet" class="button compact" type="button" data-busy-disable>
            Start backend
          </button>
        </>
      }
    >
      <pre id="logArea" class="logPanel" role="log" aria-label="Wallet backend" tabIndex={0} />
    </Card>
  );
}

function InfoTab() {
  return (
    <>
      <div class="card">
        <AppVersionRow />
        <SettingsRow title="Wallet file" text={<span id="currentWalletPathDisplay">—</span>} />
        <SettingsRow
          title="Resolved simplewallet binary"
          text={<span id="settingsInfoExePath">—</span>}
        />
      </div>
      <NetworkCard />
      <ProgramCard />
    </>
  );
}

function NetworkCard() {
  return (
    <div class="card">
      <AutoNodeRow
        title="Auto-select fastest node"
        text="Connect to the node that answers first. Turn this off to choose one yourself."
      />
      <div class="row cardBody">
        <SelectField id="cfgNodeSelect" label="Network node" />
        <TextField
          id="cfgDaemon"
          label="Daemon address"
          class="mono"
          placeholder={DEFAULT_DAEMON_ADDRESS}
          hint={`Public Zano daemon used for balance lookups and broadcasting. ${TRUST_HINT}`}
          messageId="cfgDaemonMessage"
          actions={
            <button id="btnCopyDaemon" class="button compact" type="button">
              Copy
            </button>
          }
        />
        <ProxyHint />
      </div>
    </div>
  );
}

function ProgramCard() {
  return (
    <Card title="Wallet program">
      <div class="columns">
        <TextField
          id="cfgBindIp"
          label="Wallet RPC bind"
          class="mono"
          placeholder={DEFAULT_RPC_BIND_IP}
          hint="Local interface the embedded simplewallet RPC listens on."
          messageId="cfgBindIpMessage"
        />
        <TextField
          id="cfgBindPort"
          label="Port"
          class="mono"
          inputMode="numeric"
          placeholder={String(DEFAULT_RPC_BIND_PORT)}
          messageId="cfgBindPortMessage"
        />
      </div>
      <TextField
        id="cfgExe"
        label="simplewallet path"
        class="mono"
        placeholder="Bundled simplewallet"
        readOnly
        messageId="cfgExeMessage"
        actions={
          <>
            <button id="btnClearExe" class="button compact" type="button" hidden>
              Clear
            </button>
            <button id="btnBrowseExe" class="button compact" type="button">
              Browse…
            </button>
          </>
        }
      />
    </Card>
  );
}

function DeveloperLogsDialog() {
  return (
    <Dialog
      id="devLogsDialog"
      title="Developer Logs"
      text="Live backend output from simplewallet."
      isWide
      actions={
        <>
          <button id="btnDevLogsClear" class="button" type="button">
            Clear
          </button>
          <button class="button">Close</button>
        </>
      }
    >
      <pre id="devLogArea" class="logPanel" role="log" aria-label="Backend output" tabIndex={0} />
    </Dialog>
  );
}
