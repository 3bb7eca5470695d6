// The addresses of the user's own wallets, as far as the application remembers them.
import { useEffect, useState } from "preact/hooks";
import type { Chain } from "../../../contract/networks.js";
import type { KnownWalletAddress } from "../../../contract/records/configuration.js";

/** Those on one network; none for null, and until they are loaded. */
export function useKnownAddresses(chain: Chain | null, excluded = ""): KnownWalletAddress[] {
  const [entries, setEntries] = useState<KnownWalletAddress[]>([]);
  useEffect(() => {
    let isCurrent = true;
    // This also closes an open list.
    setEntries([]);
    if (!chain) return;
    void findAddresses(chain, excluded).then((found) => {
      if (isCurrent) setEntries(found);
    });
    return () => {
      isCurrent = false;
    };
  }, [chain, excluded]);
  return entries;
}

/** Ignores case, since in an Ethereum address that is only a checksum. */
export function isSameText(address: string, other: string): boolean {
  return address.trim().toLowerCase() === other.trim().toLowerCase();
}

/** Returns none on any error, since an address can still be typed. */
async function findAddresses(chain: Chain, excluded: string): Promise<KnownWalletAddress[]> {
  try {
    const known = await zano.walletsKnownAddresses();
    return known.filter(
      (entry) => entry.chain === chain && entry.address && !isSameText(entry.address, excluded),
    );
  } catch {
    return [];
  }
}
