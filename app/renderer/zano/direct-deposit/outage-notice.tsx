/** Shown wherever the user can copy a deposit address. */
export function OutageNotice({ id }: { id: string }) {
  return (
    <p id={id} class="notice" role="status" hidden>
      Auto-convert isn't available right now. Don't give out its deposit addresses until it's back.
    </p>
  );
}
