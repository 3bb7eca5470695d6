// Looks for accounts that the wallet's phrase was used with, but that the wallet doesn't list: the user may have added
// them on another computer, or have restored an older copy of the wallet file.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { hexToBigInt } from "../../ethereum-rpc/quantities.js";
import { askHosts, type Endpoints, hasOneHost } from "../../ethereum-rpc/quorum.js";
import { fetchOwnerBalances, type TokenBalances } from "../balances.js";
import { addressesFromMnemonic } from "../keys.js";
import { MAX_ACCOUNTS } from "./account-list.js";

/**
 * Accounts that hold something are found anywhere. Looking for other traces takes a request for each account, so that
 * ends after this many unused ones in a row.
 */
const GAP_LIMIT = 5;
/** Nobody can send anything from here. An endpoint that says otherwise can't be trusted. */
const ZERO_ADDRESS = `0x${"0".repeat(40)}`;

interface AccountDiscovery {
  endpoints: Endpoints;
  mnemonic: string;
  passphrase?: string;
  tokenAddresses?: readonly string[];
  /** The accounts that need no search. */
  knownIndexes: readonly number[];
  /** Finds accounts whose only trace is a token that the wallet doesn't know. */
  hasReceivedTokens: (address: string) => Promise<boolean>;
  /** Called as soon as any source knows of an account. Several may report the same one. */
  onFound: (index: number, balances: TokenBalances) => void;
  /** Checked before every request for a single account; the search ends early once it returns false. */
  stillCurrent?: () => boolean;
}

/**
 * An account counts as used if any source knows of a trace. Returns whether that is final: a host that didn't answer
 * may know of more. Throws if no host answers.
 */
export async function discoverAccounts({
  endpoints,
  mnemonic,
  passphrase = "",
  tokenAddresses = [],
  knownIndexes,
  hasReceivedTokens,
  onFound,
  stillCurrent = () => true,
}: AccountDiscovery): Promise<boolean> {
  const indexes = Array.from({ length: MAX_ACCOUNTS }, (_, index) => index);
  const addresses = addressesFromMnemonic(mnemonic, passphrase, indexes);
  const known = new Set(knownIndexes);
  const unlisted = indexes.filter((index) => !known.has(index));
  const balancesOf = new Map<number, TokenBalances>();

  const report = (index: number) => {
    known.add(index);
    if (stillCurrent()) onFound(index, balancesOf.get(index)!);
  };

  async function askHost(request: RpcRequest): Promise<string> {
    const owners = unlisted.map((index) => addresses[index]!);
    const balances = await fetchOwnerBalances(request, { owners, tokenAddresses });
    for (const [at, index] of unlisted.entries()) {
      const isHolding = holdsAnything(balances[at]!);
      if (isHolding || !balancesOf.has(index)) balancesOf.set(index, balances[at]!);
      if (isHolding) report(index);
    }
    const hasSent = async (address: string) =>
      hexToBigInt(await request("eth_getTransactionCount", [address, "latest"])) > 0n;
    await findTraces(async (address) => {
      if (!(await hasSent(address))) return false;
      // Otherwise a broken endpoint would fill the wallet with accounts.
      if (await hasSent(ZERO_ADDRESS)) throw new Error("The endpoint calls every account used");
      return true;
    });
    return "searched";
  }

  /** Asks about one account after the other: free endpoints turn away many requests at once. */
  async function findTraces(hasTrace: (address: string) => Promise<boolean>): Promise<void> {
    let unused = 0;
    for (const index of indexes) {
      if (!stillCurrent()) return;
      if (known.has(index)) unused = 0;
      else if (unused === GAP_LIMIT) continue;
      else if (await hasTrace(addresses[index]!)) {
        unused = 0;
        report(index);
      } else unused++;
    }
  }

  const { answers } = await askHosts(endpoints, askHost, { waitsForAll: true });
  const isIndexed = await findTraces(hasReceivedTokens).then(
    () => true,
    () => false,
  );
  return isIndexed && (answers.length > 1 || hasOneHost(endpoints));
}

function holdsAnything({ ethWei, tokens }: TokenBalances): boolean {
  return ethWei > 0n || [...tokens.values()].some((balance) => balance !== null && balance > 0n);
}
