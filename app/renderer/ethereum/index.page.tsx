/*
 * Puts the Ethereum page together from views shared with other wallets and from its own. The
 * shared ones get their wording and limits as props, while the page's own views take none here.
 * Dialogs go to `WalletPage` in a separate prop, apart from the views, which are its children.
 * Nothing here keeps state or handles events: `index.ts` starts the behaviour, and modules such as
 * the history look up their elements by id.
 */
import { COINGECKO_URL } from "../../contract/build-settings.js";
import { AccountLabelDialog } from "../lib/accounts/account-label-dialog.js";
import { WelcomeView } from "../lib/chooser/welcome-view.js";
import { TxNoteDialog } from "../lib/notes/tx-note-dialog.js";
import { CreateWalletView, RestoreWalletView } from "../lib/phrase-wallet/new-wallet-views.js";
import { SeedDialogs } from "../lib/phrase-wallet/seed-dialogs.js";
import { SwapView } from "../lib/swap-view/swap-view.js";
import { WalletPage } from "../lib/wallet-page/wallet-page.js";
import { AccountView } from "./account-view.js";
import { AccountsView } from "./accounts/accounts-view.js";
import { ReceiveView } from "./receive/receive.js";
import { SendDialogs, SendView } from "./send/send.js";
import { SettingsView } from "./settings/settings.js";

export default function EthereumPage() {
  // The chain's name is given to both `WalletPage` and `RestoreWalletView`, and `index.ts` passes
  // the same one when it starts the page, so the three must agree. The address of the price
  // service comes from the build settings, which keeps it out of the markup.
  return (
    <WalletPage
      chain="ethereum"
      hosts={{ requests: [COINGECKO_URL] }}
      dialogs={
        <>
          <SeedDialogs
            funds="ETH and tokens"
            addressLabel="Account address"
            addressHint="The public address of the active account."
            derivationHint="Where this account lives in the BIP39 tree"
          />
          <AccountLabelDialog
            title="Rename account"
            text="Stored in this wallet file only — the name isn't part of your recovery phrase."
            maxLength={40}
            placeholder="e.g. Savings"
            saveLabel="Save"
          />
          <SendDialogs />
          <TxNoteDialog />
        </>
      }
    >
      <WelcomeView text="Your self-custodial Ethereum wallet. Create or restore one to get started." />
      <CreateWalletView />
      <RestoreWalletView
        chain="ethereum"
        text="No rescan is needed: accounts that this phrase was used with are found automatically, except further ones from Ledger Live or Exodus. Send their money here from there. Accounts that were never used can be added back under Accounts. Money that the same address holds on another network, such as BNB Smart Chain, Polygon, Arbitrum or Base, doesn't show here."
      />
      <AccountView />
      <AccountsView />
      <SendView />
      <ReceiveView />
      <SwapView />
      <SettingsView />
    </WalletPage>
  );
}
