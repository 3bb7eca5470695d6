// Queries contracts through the open wallet's endpoints.
import type { EnsResolution, TokenMetadata } from "../../../contract/records/ethereum.js";
import { withSecondHost } from "../../ethereum-rpc/quorum.js";
import { fetchBalances } from "../balances.js";
import * as ens from "../ens.js";
import { assertOpen, requireSession } from "../session.js";
import * as tokens from "../tokens/edit-tokens.js";
import { fetchTokenMetadata } from "../tokens/token-metadata.js";
import { publishTokenList } from "./refresh.js";

const CONTRACTS_PER_REQUEST = 200;

export function resolveEns(name: string): Promise<EnsResolution> {
  return ens.resolveEns(withSecondHost(requireSession().manager), name);
}

export function tokenMeta(address: string): Promise<TokenMetadata> {
  return fetchTokenMetadata(requireSession().manager.request, address);
}

/** In the order of the contracts, with null for one that gave no answer. */
export async function tokenBalances(contracts: readonly string[]): Promise<(string | null)[]> {
  const { manager, address: owner } = requireSession();
  const balances: (string | null)[] = [];
  // An old account can have received thousands of tokens, and nodes limit the size of a request.
  for (let start = 0; start < contracts.length; start += CONTRACTS_PER_REQUEST) {
    const tokenAddresses = contracts.slice(start, start + CONTRACTS_PER_REQUEST);
    const { tokens } = await fetchBalances(manager.request, { owner, tokenAddresses });
    for (const contract of tokenAddresses)
      balances.push(tokens.get(contract.toLowerCase())?.toString() ?? null);
  }
  return balances;
}

export async function addToken(address: string): ReturnType<typeof tokens.addToken> {
  const { network, manager } = requireSession();
  const token = await tokens.addToken(address, { network, request: manager.request });
  publishTokenList();
  return token;
}

export function hideToken(address: string): void {
  tokens.hideToken(requireSession().network, address);
  publishTokenList();
}

export function removeToken(address: string): void {
  tokens.removeToken(address);
  publishTokenList();
}

/** Callers that are about to sign need this, because the page's figure may be stale. */
export async function readTokenBalance({
  tokenAddress,
  owner,
}: {
  tokenAddress: string;
  owner: string;
}): Promise<bigint> {
  const session = requireSession();
  const read = { owner, tokenAddresses: [tokenAddress] };
  const balances = await fetchBalances(session.manager.request, read);
  assertOpen(session);
  const balance = balances.tokens.get(tokenAddress.toLowerCase()) ?? null;
  if (balance === null) throw new Error("The token contract did not answer with a balance");
  return balance;
}
