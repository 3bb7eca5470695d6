/** Shown wherever the user can copy a deposit address. */
export function OutageNotice({ id }: { id: string }) {
  return (
    <p id={id} class="notice" role="status" hidden>
      Auto-convert can't be reached right now. Deposit addresses that you already have still work,
      and what they receive converts to qUSD later.
    </p>
  );
}
