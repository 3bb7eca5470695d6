import { tokenMonogram } from "../../../contract/token-monogram.js";

/** Stands for a coin without a picture. `address` tells tokens apart that call themselves alike. */
export function Monogram({ symbol, address = "" }: { symbol: string; address?: string }) {
  const { letter, hue } = tokenMonogram(symbol, address);
  return (
    <span class="coin monogram" style={{ "--hue": hue }} aria-hidden="true">
      {letter}
    </span>
  );
}
