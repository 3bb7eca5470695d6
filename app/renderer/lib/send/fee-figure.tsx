/** A fee in coins, and in parentheses what it comes to in other units, which stays on one line. */
export function FeeFigure({ text }: { text: string }) {
  const end = text.indexOf("(");
  return (
    <>
      {text.slice(0, end)}
      <span class="unbroken">{text.slice(end)}</span>
    </>
  );
}
