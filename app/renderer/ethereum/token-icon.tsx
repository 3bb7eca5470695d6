// A token's picture: the wallet's own for those that it knows, else the one that the price source has for the
// contract, and until there is one a letter on a colour.
import { useEffect, useState } from "preact/hooks";
import type { EthereumToken } from "../../contract/records/ethereum.js";
import { assetUrl } from "../lib/page/asset-url.js";
import { Monogram } from "../lib/ui/monogram.js";
import { isLookalike } from "./token-name.js";

/** By the contract's address in lower case: each is asked for once in the life of the page. */
const lookups = new Map<string, Promise<string | null>>();

export function TokenIcon({ token }: { token: EthereumToken }) {
  const { icon, symbol, address } = token;
  const [picture, setPicture] = useState<string | null>(null);
  // The letter tells it from the token that it could be taken for.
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
