// Looks for the accounts that a phrase was used with in other wallets. Only those that left a trace on the chain
// can be found.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { fetchOwnerBalances, type TokenBalances } from "../balances.js";
import { addressesFromMnemonic } from "../keys.js";

/** The search ends after this many unused accounts in a row. */
const GAP_LIMIT = 5;
/** The most accounts that a wallet can have. */
export const MAX_DISCOVERED = 20;
/** How many accounts are looked up at once. */
const BATCH_SIZE = 5;

interface AccountDiscovery {
  request: RpcRequest;
  mnemonic: string;
  passphrase?: string;
  tokenAddresses?: readonly string[];
  /** Checked after every wait; the search ends early once it returns false. */
  stillCurrent?: () => boolean;
}

/** Returns the indexes of the used accounts in order, always including the first account. */
export async function discoverAccounts({
  request,
  mnemonic,
  passphrase = "",
  tokenAddresses = [],
  stillCurrent = () => true,
}: AccountDiscovery): Promise<number[]> {
  const found = [0];
  let unused = 0;
  for (let first = 0; first < MAX_DISCOVERED; first += BATCH_SIZE) {
    const indexes = Array.from({ length: BATCH_SIZE }, (_, place) => first + place);
    const owners = addressesFromMnemonic(mnemonic, passphrase, indexes);
    const [balances, counts] = await Promise.all([
      fetchOwnerBalances(request, { owners, tokenAddresses }),
      Promise.all(owners.map((owner) => request("eth_getTransactionCount", [owner, "latest"]))),
    ]);
    if (!stillCurrent()) return found;

    for (const [place, index] of indexes.entries()) {
      const isUsed = hexToBigInt(counts[place]) > 0n || holdsAnything(balances[place]!);
      if (isUsed) unused = 0;
      // An empty first account says nothing about the ones after it.
      else if (index > 0) unused++;
      if (isUsed && index > 0) found.push(index);
      if (unused >= GAP_LIMIT) return found;
    }
  }
  return found;
}

function holdsAnything({ ethWei, tokens }: TokenBalances): boolean {
  return ethWei > 0n || [...tokens.values()].some((balance) => balance !== null && balance > 0n);
}
