import { COINGECKO_URL } from "../../bridge/build-settings.js";
import { TxNoteDialog } from "../lib/notes/tx-note-dialog.js";
import { WalletPage } from "../lib/page/wallet-page.js";
import { AccountView } from "./account/account-view.js";
import { ReceiveView } from "./receive/receive.js";
import { SendDialogs, SendView } from "./send/send.js";

export default function BitcoinPage() {
  return (
    <WalletPage
      chain="bitcoin"
      hosts={{ requests: [COINGECKO_URL] }}
      dialogs={
        <>
          <SendDialogs />
          <TxNoteDialog />
        </>
      }
    >
      <AccountView />
      <SendView />
      <ReceiveView />
    </WalletPage>
  );
}
