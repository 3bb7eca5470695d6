import { useLayoutEffect, useState } from "preact/hooks";
import { Monogram } from "../ui/monogram.js";
import { getCoinIcon } from "./coin-icon.js";

interface CoinMarkProps {
  ticker: string;
  icon?: string;
}

/** The picture of a coin: its own, or else one that is looked up. Without any, the coin's first letter. */
export function CoinMark({ ticker, icon }: CoinMarkProps) {
  const [broken, setBroken] = useState("");
  const [found, setFound] = useState({ ticker: "", icon: "" });
  const own = icon === broken ? "" : icon;

  // Runs before the page is painted, so that a cached icon doesn't flicker.
  useLayoutEffect(() => {
    let isWanted = !own;
    if (isWanted) {
      void getCoinIcon(ticker).then((answer) => {
        if (isWanted && answer) setFound({ ticker, icon: answer });
      });
    }
    return () => void (isWanted = false);
  }, [ticker, own]);

  const lookedUp = found.ticker === ticker ? found.icon : "";
  if (own) return <Picture src={own} onError={() => setBroken(own)} />;
  if (lookedUp) return <Picture src={lookedUp} onError={() => setFound({ ticker, icon: "" })} />;
  return <Monogram symbol={ticker} />;
}

function Picture({ src, onError }: { src: string; onError: () => void }) {
  return <img class="coin" loading="lazy" src={src} alt="" onError={onError} />;
}
