// Looks for the accounts that a phrase was used with in other wallets. Only those that left a trace on the chain
// can be found.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { askHosts, type Endpoints, hasOneHost } from "../../ethereum-rpc/quorum.js";
import { fetchOwnerBalances, type TokenBalances } from "../balances.js";
import { addressesFromMnemonic } from "../keys.js";

/** The search ends after this many unused accounts in a row. */
const GAP_LIMIT = 5;
/** The most accounts that a wallet can have. */
export const MAX_DISCOVERED = 20;
/** How many accounts are looked up at once. */
const BATCH_SIZE = 5;

interface AccountDiscovery {
  endpoints: Endpoints;
  mnemonic: string;
  passphrase?: string;
  tokenAddresses?: readonly string[];
  /** Checked after every wait; the search ends early once it returns false. */
  stillCurrent?: () => boolean;
}

interface FoundAccounts {
  /** The indexes of the used accounts in order, always including the first account. */
  found: number[];
  /** Another host may know of more accounts, because only one of several has answered. */
  mayLackSome: boolean;
}

/** An account counts as used if any endpoint knows of a trace. */
export async function discoverAccounts({
  endpoints,
  mnemonic,
  passphrase = "",
  tokenAddresses = [],
  stillCurrent = () => true,
}: AccountDiscovery): Promise<FoundAccounts> {
  const found = [0];
  let mayLackSome = false;
  let unused = 0;
  for (let first = 0; first < MAX_DISCOVERED; first += BATCH_SIZE) {
    const indexes = Array.from({ length: BATCH_SIZE }, (_, place) => first + place);
    const owners = addressesFromMnemonic(mnemonic, passphrase, indexes);
    const { answers } = await askHosts(
      endpoints,
      (request) => listUsed(request, owners, tokenAddresses),
      { waitsForAll: true },
    );
    if (answers.length === 1 && !hasOneHost(endpoints)) mayLackSome = true;
    if (!stillCurrent()) break;

    for (const [place, index] of indexes.entries()) {
      const isUsed = answers.some((used) => used.includes(owners[place]!));
      if (isUsed) unused = 0;
      // An empty first account says nothing about the ones after it.
      else if (index > 0) unused++;
      if (isUsed && index > 0) found.push(index);
      if (unused >= GAP_LIMIT) return { found, mayLackSome };
    }
  }
  return { found, mayLackSome };
}

/** The addresses with a trace on the chain, as one text. */
async function listUsed(
  request: RpcRequest,
  owners: readonly string[],
  tokenAddresses: readonly string[],
): Promise<string> {
  const [balances, counts] = await Promise.all([
    fetchOwnerBalances(request, { owners, tokenAddresses }),
    Promise.all(owners.map((owner) => request("eth_getTransactionCount", [owner, "latest"]))),
  ]);
  return owners
    .filter((_, at) => hexToBigInt(counts[at]) > 0n || holdsAnything(balances[at]!))
    .join(" ");
}

function holdsAnything({ ethWei, tokens }: TokenBalances): boolean {
  return ethWei > 0n || [...tokens.values()].some((balance) => balance !== null && balance > 0n);
}
