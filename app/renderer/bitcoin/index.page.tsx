import { COINGECKO_URL } from "../../contract/build-settings.js";
import { WelcomeView } from "../lib/chooser/welcome-view.js";
import { TxNoteDialog } from "../lib/notes/tx-note-dialog.js";
import { CreateWalletView, RestoreWalletView } from "../lib/phrase-wallet/new-wallet-views.js";
import { SeedDialogs } from "../lib/phrase-wallet/seed-dialogs.js";
import { SwapView } from "../lib/swap-view/swap-view.js";
import { WalletPage } from "../lib/wallet-page/wallet-page.js";
import { AccountView } from "./account/account-view.js";
import { ReceiveView } from "./receive/receive.js";
import { SendDialogs, SendView } from "./send/send.js";
import { SettingsView } from "./settings/settings.js";

export default function BitcoinPage() {
  return (
    <WalletPage
      chain="bitcoin"
      hosts={{ requests: [COINGECKO_URL] }}
      dialogs={
        <>
          <SeedDialogs
            funds="BTC"
            addressLabel="Receiving address"
            addressHint="Your current public receiving address."
            derivationHint="Where this wallet's addresses live in the BIP39 tree"
          />
          <SendDialogs />
          <TxNoteDialog />
        </>
      }
    >
      <WelcomeView text="Your self-custodial Bitcoin wallet. Create or restore one to get started." />
      <CreateWalletView />
      <RestoreWalletView
        chain="bitcoin"
        text="After restoring, the wallet searches legacy (1…), wrapped-SegWit (3…) and native SegWit addresses (bc1q…), but not Taproot (bc1p…). What is left after a payment goes to a new bc1q… address, which another application with the same words may not show."
      />
      <AccountView />
      <SendView />
      <ReceiveView />
      <SwapView />
      <SettingsView />
    </WalletPage>
  );
}
