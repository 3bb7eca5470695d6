import { tokenMonogram } from "../../../contract/token-monogram.js";

/** Stands in for the logo of a coin without one. `address` distinguishes tokens with the same symbol. */
export function Monogram({ symbol, address = "" }: { symbol: string; address?: string }) {
  const { letter, hue } = tokenMonogram(symbol, address);
  return (
    <span class="coin monogram" style={{ "--hue": hue }} aria-hidden="true">
      {letter}
    </span>
  );
}
