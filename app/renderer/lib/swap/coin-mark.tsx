import { useState } from "preact/hooks";
import { Monogram } from "../ui/monogram.js";

interface CoinMarkProps {
  ticker: string;
  icon?: string;
}

/** The picture of a coin. One that is missing, or can't be loaded, gives way to the coin's first letter. */
export function CoinMark({ ticker, icon }: CoinMarkProps) {
  const [broken, setBroken] = useState("");
  if (!icon || icon === broken) return <Monogram symbol={ticker} />;
  return <img class="coin" loading="lazy" src={icon} alt="" onError={() => setBroken(icon)} />;
}
