/** A fee in coins, and its other units in parentheses, which stay on one line. */
export function FeeFigure({ text }: { text: string }) {
  const end = text.indexOf("(");
  return (
    <>
      {text.slice(0, end)}
      <span class="unbroken">{text.slice(end)}</span>
    </>
  );
}
