/** A line icon: `<Icon of={Wallet} />`, with `Wallet` from `lucide-static`. Screen readers skip it. */
export function Icon({ of }: { of: string }) {
  const shapes = of.slice(of.indexOf(">", of.indexOf("<svg")) + 1, of.lastIndexOf("</svg>"));
  return (
    <svg
      class="icon"
      viewBox="0 0 24 24"
      aria-hidden="true"
      dangerouslySetInnerHTML={{ __html: shapes }}
    />
  );
}
