// Made-up content for the showcase, composed as the wallet pages compose theirs.
import { RefreshButton, SearchField } from "../lib/history/history-controls.js";
import { HistoryRow } from "../lib/history/history-row.js";
import { Pager } from "../lib/history/pager.js";
import { AppVersionRow } from "../lib/page/app-version-row.js";
import { SeedWords } from "../lib/seed/seed-words.js";
import { SendConfirmDialog, SendStatusDialog } from "../lib/send/send-dialogs.js";
import {
  ActionRow,
  SelectRow,
  SettingsRow,
  SettingsTabs,
  SwitchRow,
} from "../lib/settings/settings.js";
import { ScanBanner } from "../lib/sync/scan-banner-markup.js";
import { BalanceCard } from "../lib/ui/balance-card.js";
import { Card } from "../lib/ui/card.js";
import { Choice } from "../lib/ui/choice.js";
import { Dialog } from "../lib/ui/dialog.js";
import { SecretField, SelectField, TextField } from "../lib/ui/fields.js";
import { ProgressLine } from "../lib/ui/progress.js";
import { Summary } from "../lib/ui/summary.js";
import { FormView, View } from "../lib/ui/view.js";
import { OrderSamples } from "./order-samples.js";
import { SwapSample } from "./swap-samples.js";

/**
 * Also the options that showcase.tsx puts into the asset dropdown of SendSample, where it selects
 * "qUSD" by its value, so renaming that value means changing the call as well. The balances are
 * part of the label text and are written out again on the cards of WalletSample, so they have to
 * be kept equal by hand.
 */
export const COINS = [
  { value: "qUSD", label: "Q Dollar (9310.25 qUSD)", icon: "../assets/qusd.svg" },
  { value: "ZANO", label: "Zano (381.4 ZANO · 12 pending)", icon: "../assets/zano-logo.svg" },
  { value: "BTCX", label: "Wrapped Bitcoin (0 BTCX)", icon: "../assets/btc.svg" },
];

/**
 * The space that ends the first line keeps "harvest" and "marble" apart. SampleDialogs splits at
 * single spaces and gets 25 words; without that space it would get 24, one of them
 * "harvestmarble", and a double space would add an empty word.
 */
const WORDS =
  "voyage lantern orbit ripple meadow copper anchor velvet thunder pepper saddle harvest " +
  "marble pigeon ladder winter carbon tunnel amber falcon silver needle garden bottle raven";

/**
 * The views stand below each other in this order. The last one is left empty because showcase.tsx
 * moves the dialogs and the unlock prompt into it after rendering. That script also writes texts
 * and classes straight into the elements, which Preact doesn't know of. The functions in this file
 * hold no state, so they aren't drawn again by themselves; the state of the order samples is kept
 * inside OrderSamples, where a change doesn't redraw its neighbours.
 */
export function Samples() {
  return (
    <>
      <WalletSample />
      <SendSample />
      <SwapSample />
      <SettingsSample />
      <CreateSample />
      <PiecesSample />
      <OrderSamples />
      <View name="dialogs" title="Dialogs">
        {null}
      </View>
    </>
  );
}

/**
 * Passed to Frame apart from the views. The fee and the total come with their rows here, while the
 * amount, recipient, address, note and warnings of the confirmation are written by showcase.tsx
 * through their ids. "confirmAlias" is one of those ids: it has to be the same here and in TEXTS,
 * or the recipient's name stays empty.
 */
export function SampleDialogs() {
  return (
    <>
      <SendConfirmDialog
        recipientNameId="confirmAlias"
        rows={[
          { label: "Network fee", id: "confirmFee", value: "0.01 ZANO" },
          { label: "Total", id: "confirmTotal", value: "40 qUSD + 0.01 ZANO", isTotal: true },
        ]}
      />
      <SendStatusDialog network="Zano" />
      <Dialog
        id="seedKeysDialog"
        title="Seed & keys"
        isWide
        actions={<button class="button">Close</button>}
      >
        <ol id="skSeedWords" class="seedWords" aria-label="Mnemonic seed">
          <SeedWords words={WORDS.split(" ")} />
        </ol>
      </Dialog>
    </>
  );
}

/**
 * Shows the cards and rows with and without their optional parts. The first balance has a value
 * but no price, the second has both, and the third, which is empty, has a price but no value. The
 * history has one row for each of the directions in, out and swap; only the unfinished and the
 * failed one set a tone, and the row with isOpen shows the details given as its children. The scan
 * banner gets no figures here: showcase.tsx opens it and fills in its status, blocks and bar.
 */
function WalletSample() {
  return (
    <View
      name="wallet"
      title="Wallet"
      actions={
        <>
          <button class="button">Receive</button>
          <button class="button primary">Send</button>
        </>
      }
    >
      <ScanBanner />
      <ul class="balances" aria-label="Balances">
        <BalanceCard icon="../assets/qusd.svg" title="qUSD" amount="9,310.25" value="≈ $9,310.25" />
        <BalanceCard
          icon="../assets/zano-logo.svg"
          title="ZANO"
          price="$8.12"
          amount="381.4"
          value="≈ $3,098.26 · 12 unlocking"
        />
        <BalanceCard icon="../assets/btc.svg" title="BTCX" price="$79,615" amount="0" />
      </ul>
      <Card
        title="History"
        isFlush
        actions={
          <>
            <SearchField id="historySearchInput" hint="Search address, note or hash" />
            <RefreshButton id="btnRefreshHistory" />
          </>
        }
      >
        <ul>
          <HistoryRow
            direction="in"
            title="Received"
            note="Invoice 1042 · Anna"
            status="4/10 confirmations"
            tone="warning"
            amount="+250 qUSD"
            time="Today, 14:02"
          />
          <HistoryRow
            direction="out"
            title="Sent to @marta"
            status="Confirmed"
            amount="−40 qUSD"
            time="Yesterday, 09:17"
            isOpen
          >
            <Summary
              rows={[
                { label: "Counterparty", value: "@marta" },
                { label: "Fee", value: "0.01 ZANO" },
                { label: "Date", value: "29 Dec 2026, 09:17" },
              ]}
            />
          </HistoryRow>
          <HistoryRow
            direction="swap"
            title="Swap to Monero"
            note="Exolix · order 7f31"
            status="Failed"
            tone="bad"
            amount="−1,000 qUSD"
            time="28 Dec, 18:40"
          />
        </ul>
        <Pager />
      </Card>
    </View>
  );
}

/**
 * The asset field has no options here; showDropdown fills it from COINS through the id
 * "sendAssetSelect". The amount and the fee are in different coins, so the total names both, "40
 * qUSD + 0.01 ZANO", instead of adding them up. The same payment is repeated in SampleDialogs and
 * in the confirmation texts of showcase.tsx, so another amount has to be entered in all three.
 */
function SendSample() {
  return (
    <View name="send" title="Send">
      <div class="columns">
        <div class="card cardBody">
          <TextField
            id="sendAddress"
            label="Recipient"
            class="mono"
            value="@marta"
            hint="Resolves to ZxDk7u…8fQ2"
            actions={
              <>
                <button class="button compact">Contacts</button>
                <button class="button compact">Scan</button>
              </>
            }
          />
          <SelectField id="sendAssetSelect" label="Asset" />
          <TextField
            id="sendAmount"
            label="Amount"
            inputMode="decimal"
            value="40"
            hint="≈ $40.00"
            actions={
              <>
                <button class="button compact">USD</button>
                <button class="button compact">Max</button>
              </>
            }
          />
          <TextField id="sendNote" label="Private note" placeholder="Only you can read it" />
        </div>
        <Card title="Summary">
          <Summary
            rows={[
              { label: "Amount", value: "40 qUSD" },
              { label: "Network fee", value: "0.01 ZANO" },
              { label: "Total", value: "40 qUSD + 0.01 ZANO", isTotal: true },
            ]}
          />
          <button class="button primary">Review payment</button>
        </Card>
      </div>
    </View>
  );
}

/**
 * Builds the content of both tabs before handing it to SettingsTabs. The two select rows get their
 * options from showcase.tsx, which looks them up by id without a check, so renaming
 * "autoLockSelect" or "crossChainSelect" only here would break that script. The tagId and noteId
 * props name elements whose texts come from TEXTS.
 */
function SettingsSample() {
  const walletTab = (
    <div class="card">
      <AppVersionRow />
      <ActionRow
        id="btnSettingsSwitchWallet"
        title="Switch wallet"
        text="Return to your wallets to open, create, or restore another one. This wallet stays untouched on disk."
        tagId="appVersionTag"
      />
      <ActionRow
        id="btnSettingsLockWallet"
        title="Lock this wallet"
        text="Stop the wallet backend and require the password again."
      />
      <SelectRow
        id="autoLockSelect"
        title="Auto lock"
        text="Automatically lock the wallet after a period of inactivity."
      />
      <SelectRow
        id="crossChainSelect"
        title="Keep unlocked across networks"
        text="After you unlock a wallet, switch to your wallets on other networks without retyping their passwords."
        noteId="crossChainNote"
      />
      <SwitchRow
        id="rememberAddressesToggle"
        title="Remember wallet addresses for swaps"
        text="Save each wallet’s receive address when you unlock it. Addresses only — never keys."
        noteId="companionNote"
      >
        <button id="btnClearKnownAddresses" class="button compact">
          Clear
        </button>
      </SwitchRow>
      <SettingsRow title="Theme">
        <Choice
          label="Theme"
          attribute="data-theme-value"
          chosen="dark"
          options={[
            { value: "light", label: "Light" },
            { value: "dark", label: "Dark" },
            { value: "system", label: "System" },
          ]}
        />
      </SettingsRow>
    </div>
  );
  // Left empty for the text that showcase.tsx writes into it. That text has a line break, which a
  // pre element keeps. The tabIndex lets the keyboard reach the panel, so that a long log can be
  // scrolled without a mouse.
  const logTab = (
    <pre id="logArea" class="logPanel" role="log" aria-label="Wallet backend" tabIndex={0} />
  );
  // An id in TEXTS that has no element is passed over, so a mistyped "logArea" or note id shows up
  // as an empty place and not as an error.
  return (
    <View name="settings" title="Settings">
      <SettingsTabs
        tabs={[
          { tab: "wallet", label: "Wallet", content: walletTab },
          { tab: "log", label: "Log", content: logTab },
        ]}
      />
    </View>
  );
}

/**
 * The form in the middle of a mistake: the second password is marked invalid, and messageId names
 * the element that gets "Passwords do not match." from TEXTS. The log below the form is filled in
 * the same way through logId. Both ids have to match their keys there.
 */
function CreateSample() {
  return (
    <FormView
      name="addWallet"
      title="Create New Wallet"
      logId="addWalletLog"
      actions={
        <>
          <button class="button">Cancel</button>
          <button class="button primary">Create Wallet</button>
        </>
      }
    >
      <TextField id="addWalletName" label="Wallet Name" value="savings" />
      <SecretField id="addWalletPassword" label="Set wallet password" />
      <SecretField
        id="addWalletPassword2"
        label="Confirm wallet password"
        aria-invalid="true"
        messageId="passwordMessage"
      />
      <TextField
        id="restoreSeedPhrase"
        label="Seed phrase"
        lines={3}
        placeholder="25 or 26 words, space-separated"
      />
    </FormView>
  );
}

/**
 * Pieces that a page shows only for a while or while it has nothing else to show. JSX joins the
 * lines of a text with single spaces, so the notice reads as one paragraph however its source is
 * wrapped.
 */
function PiecesSample() {
  return (
    <View name="pieces" title="Notices and waiting">
      <p class="notice">
        Auto-convert isn't available right now. Don't give out its deposit addresses until it's
        back.
      </p>
      <ProgressLine
        id="seedLoadingRow"
        text="Exporting seed and keys. This can take a few seconds."
      />
      <div class="card">
        <p class="hint emptyState">No transactions yet.</p>
      </div>
    </View>
  );
}
