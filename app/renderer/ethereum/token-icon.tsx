// A token's picture: the wallet's own for tokens that it knows, else the price source's picture for the
// contract. Until there is one, a letter on a coloured disc.
import { useEffect, useState } from "preact/hooks";
import type { EthereumToken } from "../../contract/records/ethereum.js";
import { assetUrl } from "../lib/page/asset-url.js";
import { Monogram } from "../lib/ui/monogram.js";
import { isLookalike } from "./token-name.js";

/** Keyed by lower-case contract address. Each is requested only once while the page is open. */
const lookups = new Map<string, Promise<string | null>>();

export function TokenIcon({ token }: { token: EthereumToken }) {
  const { icon, symbol, address } = token;
  const [picture, setPicture] = useState<string | null>(null);
  // The letter sets a look-alike apart from the token that it imitates.
  const hasPicture = !icon && !isLookalike(token);

  useEffect(() => {
    let isShown = true;
    if (hasPicture) {
      void findPicture(address, symbol).then((found) => isShown && setPicture(found));
    }
    return () => void (isShown = false);
  }, [address]);

  const source = icon ? assetUrl(icon) : picture;
  if (source) return <img class="coin" src={source} alt="" />;
  return <Monogram symbol={symbol} address={address} />;
}

function findPicture(address: string, symbol: string): Promise<string | null> {
  const key = address.toLowerCase();
  let lookup = lookups.get(key);
  if (!lookup) {
    lookup = eth.tokenIcon({ address, symbol }).then(
      ({ dataUrl }) => dataUrl,
      () => null,
    );
    lookups.set(key, lookup);
  }
  return lookup;
}
