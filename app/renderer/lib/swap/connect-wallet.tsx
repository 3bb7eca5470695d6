// Pairs an Ethereum wallet outside the application, usually on the user's phone.
import { X } from "lucide-static";
import type { WcSessionSummary } from "../../../contract/records/wallet-connect.js";
import { createLogger } from "../logger.js";
import { copyText } from "../ui/copy-text.js";
import { Dialog } from "../ui/dialog.js";
import { IconButton } from "../ui/icon-button.js";
import { renderDialog } from "../ui/show-dialog.js";
import { getWcSession, requestPairing } from "./outside-wallet.js";

interface PairingView {
  status: string;
  isError?: boolean;
  /** The link, for a wallet on this computer. */
  uri?: string;
  /** The link as a QR code; "" if it couldn't be drawn. */
  qr?: string;
}

const log = createLogger("wc-bridge");
const DIALOG_ID = "wcConnectDialog";
const NO_PROJECT_ID =
  "This build has no WalletConnect project id yet, so an external wallet can't be connected. Rates are live — signing arrives once the id ships.";

/** Null if the user closes the dialog. Rejects only in a build that can't pair wallets. */
export async function connectWallet(): Promise<WcSessionSummary | null> {
  const session = await getWcSession();
  if (session.connected) return session;
  if (!session.configured) throw new Error(NO_PROJECT_ID);

  // Another caller has already opened the dialog.
  if (document.querySelector<HTMLDialogElement>(`#${DIALOG_ID}`)?.open) return null;

  const show = (view: PairingView) => renderDialog(<PairingDialog {...view} />, DIALOG_ID);
  const dialog = show({ status: "Starting a secure connection…" });
  return new Promise((resolve) => {
    let isSettled = false;
    const settle = (connected: WcSessionSummary | null) => {
      if (isSettled) return;
      isSettled = true;
      stopListening();
      dialog.removeEventListener("close", giveUp);
      dialog.close();
      resolve(connected);
    };
    // The event of an earlier closing can arrive after the dialog was opened again.
    const giveUp = () => void (dialog.open || settle(null));
    // A link that the wallet has declined can't be used again.
    const fail = (status: string) => show({ status, isError: true });
    const stopListening = zano.onWcSession((news) => {
      if (news.connected) settle(news);
      else if (news.error) fail(news.error);
    });
    dialog.addEventListener("close", giveUp);
    dialog.closedBy = "any";
    dialog.showModal();

    async function pair(): Promise<void> {
      const { uri, alreadyConnected } = await requestPairing();
      if (alreadyConnected) {
        const paired = await getWcSession();
        return settle(paired.connected ? paired : null);
      }
      if (!uri) throw new Error("The connection link was empty. Please try again.");
      const picture = await zano.walletQr(uri).catch(() => null);
      if (isSettled) return;
      const qr = picture?.ok ? picture.dataUrl : "";
      show({ uri, qr, status: "Waiting for you to approve the connection…" });
    }
    pair().catch((error: Error) => {
      log.warn("connect failed:", error);
      if (!isSettled) fail(error.message);
    });
  });
}

function PairingDialog({ status, isError, uri, qr }: PairingView) {
  const close = () => document.querySelector<HTMLDialogElement>(`#${DIALOG_ID}`)?.close();
  return (
    <Dialog
      id={DIALOG_ID}
      title="Connect your Ethereum wallet"
      text="Scan with MetaMask or Trust Wallet on your phone. Your keys stay in that wallet. Zuderud Eviduv never sees them."
    >
      <IconButton icon={X} label="Close" onClick={close} />
      {!isError && (
        <div class="pairingCode">
          {qr && <img src={qr} alt="WalletConnect pairing QR code" />}
          {qr === "" && <p>QR unavailable. Copy the connection link below.</p>}
        </div>
      )}
      <p class={isError ? "pairingStatus bad" : "pairingStatus"} role="status">
        <span class={isError ? "statusDot bad" : "statusDot warn"} />
        {status}
      </p>
      {uri && (
        <div class="pairingLink">
          <h3>Using a desktop wallet?</h3>
          <button
            class="button"
            type="button"
            onClick={(event) => void copyText(uri, event.currentTarget)}
          >
            Copy connection link
          </button>
          <p class="muted">
            Paste into a WalletConnect-compatible desktop wallet app. MetaMask extension users must
            scan with MetaMask Mobile.
          </p>
        </div>
      )}
    </Dialog>
  );
}
