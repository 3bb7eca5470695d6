// What a swap brings and which account gets it, for the confirmations of its deposit.

export interface ConfirmedPayout {
  /** With its ticker. */
  receives: string;
  /** In full, to be compared before anything is paid. */
  recipient: string;
  /** Without its memo, an exchange at the other end can't tell whose payout it is. */
  recipientMemo?: string;
}

export function PayoutLines({ receives, recipient, recipientMemo }: ConfirmedPayout) {
  return (
    <>
      <div class="labelled">
        <h3>You receive</h3>
        <p id="payoutConfirmAmount">{receives}</p>
      </div>
      <div class="labelled">
        <h3>Paid out to</h3>
        <p id="payoutConfirmAddress" class="mono">
          {recipient}
        </p>
        {recipientMemo && <p class="mono">Memo/tag: {recipientMemo}</p>}
      </div>
    </>
  );
}
