/*
 * Lays out the Zano page as one tree: the dialogs go into a slot of their own, and the views sit
 * side by side inside the page shell. Nothing here keeps state or binds a handler. Other code
 * reaches these elements by id, as the entry point does with the button for opening a wallet file,
 * so the ids and view names are a contract with it.
 */
import { FileKey } from "lucide-static";
import { ZANO_EXPLORER_URL } from "../../contract/build-settings.js";
import { WelcomeView } from "../lib/chooser/welcome-view.js";
import { TxNoteDialog } from "../lib/notes/tx-note-dialog.js";
import { PaymentButtons } from "../lib/page/payment-buttons.js";
import { EmptyRestore } from "../lib/seed/empty-restore.js";
import { MissingProgram } from "../lib/session/missing-program.js";
import { SwapView } from "../lib/swap-view/swap-view.js";
import { ScanBanner } from "../lib/sync/scan-banner-markup.js";
import { View } from "../lib/ui/view.js";
import { WalletPage } from "../lib/wallet-page/wallet-page.js";
import { HistoryCard } from "./history/history-card.js";
import { ReceiveView } from "./receive/receive.js";
import { SeedDialogs } from "./seed/seed-dialogs.js";
import { SendDialogs, SendView } from "./send/send.js";
import { SettingsDialogs, SettingsView } from "./settings/settings.js";
import { Balances } from "./wallet/balances.js";
import { AddWalletView } from "./wizards/add-wallet.js";
import { RestoreResultDialog, RestoreWalletView } from "./wizards/restore-wallet.js";

/**
 * The id btnLoadWallet must match the one index.ts looks up and clicks, or its own "Open Wallet
 * File" actions stop working.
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
      <WelcomeView
        text="Private qUSD on Zano. Create or open a wallet to get started."
        ownActions={[{ id: "btnLoadWallet", icon: FileKey, label: "Open Wallet File" }]}
      >
        <MissingProgram />
      </WelcomeView>
      <AddWalletView />
      <RestoreWalletView />
      <WalletView />
      <SendView />
      <ReceiveView />
      <SwapView />
      <SettingsView />
      <div data-plugin-view-slot="" />
    </WalletPage>
  );
}

/**
 * Its name is the one navigation.ts passes to switchView, so change both together.
 */
function WalletView() {
  return (
    <View name="wallet" title="Wallet" actions={<PaymentButtons />}>
      <ScanBanner />
      <EmptyRestore />
      <Balances />
      <HistoryCard />
    </View>
  );
}
