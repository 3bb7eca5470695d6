import { COINGECKO_URL } from "../../contract/build-settings.js";
import { AccountLabelDialog } from "../lib/accounts/account-label-dialog.js";
import { WelcomeView } from "../lib/chooser/welcome-view.js";
import { TxNoteDialog } from "../lib/notes/tx-note-dialog.js";
import { SwapView } from "../lib/swap-view/swap-view.js";
import { WalletPage } from "../lib/wallet-page/wallet-page.js";
import { RescanDialog } from "../lib/wallet-program/rescan-dialog.js";
import { AccountView } from "./accounts/account-view.js";
import { HistoryView } from "./history/history-view.js";
import { ReceiveView } from "./receive/receive.js";
import { SeedDialogs } from "./seed/seed-dialogs.js";
import { SendDialogs, SendView } from "./send/send.js";
import { CreateWalletView, RestoreWalletView } from "./session/new-wallet-views.js";
import { RestoreHeightField } from "./session/restore-height-field.js";
import { SettingsView } from "./settings/settings.js";

export default function MoneroPage() {
  return (
    <WalletPage
      chain="monero"
      hosts={{ requests: [COINGECKO_URL] }}
      dialogs={
        <>
          <SeedDialogs />
          <AccountLabelDialog title="Set the label of the account:" maxLength={80} saveLabel="Ok" />
          <SendDialogs />
          <TxNoteDialog />
          <RescanDialog
            start="a block that you choose"
            cost="Balances and history stay out of date until the scan finishes, which can take a while on a large wallet."
          >
            <RestoreHeightField id="rescanHeight" />
          </RescanDialog>
        </>
      }
    >
      <WelcomeView text="Your private Monero wallet. Create or restore one to get started." />
      <CreateWalletView />
      <RestoreWalletView />
      <AccountView />
      <HistoryView />
      <SendView />
      <ReceiveView />
      <SwapView />
      <SettingsView />
    </WalletPage>
  );
}
