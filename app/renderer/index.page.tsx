/*
 * Lays out the whole Zano page as static markup. The views stand side by side in one WalletPage,
 * and the dialogs go in through their own prop, so both are in the page before any script looks
 * for them. Neither component here has state or click handlers. The buttons carry ids instead, and
 * code elsewhere finds them by those, so an id can't be renamed here alone.
 */
import { ZANO_EXPLORER_URL } from "./lib/build-settings.js";
import { ScanBanner } from "./lib/frame/scan-banner.js";
import { WalletPage } from "./lib/frame/wallet-page.js";
import { View } from "./lib/markup/view.js";
import { AddWalletView } from "./zano/markup/add-wallet.js";
import { Balances } from "./zano/markup/balances.js";
import { HistoryCard, TxNoteDialog } from "./zano/markup/history.js";
import { ReceiveView } from "./zano/markup/receive.js";
import { RestoreResultDialog, RestoreWalletView } from "./zano/markup/restore-wallet.js";
import { SeedBackupView, SeedDialogs } from "./zano/markup/seed-backup.js";
import { SendDialogs, SendView } from "./zano/markup/send.js";
import { SettingsDialogs, SettingsView } from "./zano/markup/settings.js";
import { WelcomeView } from "./zano/markup/welcome.js";

function WalletView() {
  return (
    <View
      name="wallet"
      title="Wallet"
      actions={
        <>
          <button id="btnWalletReceive" class="button" type="button">
            Receive
          </button>
          <button id="btnWalletSend" class="button primary" type="button">
            Send
          </button>
        </>
      }
    >
      <ScanBanner />
      <Balances />
      <HistoryCard />
    </View>
  );
}

/**
 * WalletView sits among the other views, and its name, "wallet", is what tells it apart from them.
 */
export default function ZanoPage() {
  return (
    <WalletPage
      chain="zano"
      hosts={{ requests: [ZANO_EXPLORER_URL] }}
      dialogs={
        <>
          <SeedDialogs />
          <RestoreResultDialog />
          <SendDialogs />
          <TxNoteDialog />
          <SettingsDialogs />
        </>
      }
    >
      <WelcomeView />
      <AddWalletView />
      <RestoreWalletView />
      <SeedBackupView />
      <WalletView />
      <SendView />
      <ReceiveView />
      <SettingsView />
      <div data-plugin-view-slot="" />
    </WalletPage>
  );
}
