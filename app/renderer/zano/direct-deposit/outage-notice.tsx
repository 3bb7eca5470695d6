/** Shown wherever the user takes a deposit address from. */
export function OutageNotice({ id }: { id: string }) {
  return (
    <p id={id} class="notice" role="status" hidden>
      Auto-convert is temporarily offline. Your addresses still work. Anything you receive is safe
      and will convert to qUSD when service resumes.
    </p>
  );
}
