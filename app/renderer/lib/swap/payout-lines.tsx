// What a swap pays out and to which account, for the confirmations of its deposit.
import { WalletName } from "../addresses/wallet-name.js";

export interface ConfirmedPayout {
  /** The amount with its ticker. */
  receives: string;
  /** What the user should know about the amount; may be "". */
  note?: string;
  /** The full address, so that the user can compare it before anything is paid. */
  recipient: string;
  /** The code of the network that the payout arrives on. */
  network: string;
  /** Without the memo, an exchange that receives the payout can't tell whose it is. */
  recipientMemo?: string;
}

export function PayoutLines(payout: ConfirmedPayout) {
  const { receives, note, recipient, network, recipientMemo } = payout;
  return (
    <>
      <div class="labelled">
        <h3>You receive</h3>
        <p id="payoutConfirmAmount">{receives}</p>
        {note && <p class="hint warning">{note}</p>}
      </div>
      <div class="labelled">
        <h3>
          Paid out to <WalletName address={recipient} network={network} />
        </h3>
        <p id="payoutConfirmAddress" class="mono">
          {recipient}
        </p>
        {recipientMemo && <p class="mono">Memo/tag: {recipientMemo}</p>}
      </div>
    </>
  );
}
