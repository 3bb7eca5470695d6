// Queries contracts through the open wallet's endpoints.
import type { EnsResolution, TokenMetadata } from "../../../contract/records/ethereum.js";
import { fetchBalances } from "../balances.js";
import * as ens from "../ens.js";
import { isOpen, requireSession } from "../session.js";
import * as tokens from "../tokens/edit-tokens.js";
import { fetchTokenMetadata } from "../tokens/token-metadata.js";
import { publishTokenList } from "./refresh.js";

export function resolveEns(name: string): Promise<EnsResolution> {
  return ens.resolveEns(requireSession().manager, name);
}

export function tokenMeta(address: string): Promise<TokenMetadata> {
  return fetchTokenMetadata(requireSession().manager.request, address);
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
  if (!isOpen(session)) throw new Error("No Ethereum wallet is open");
  const balance = balances.tokens.get(tokenAddress.toLowerCase()) ?? null;
  if (balance === null) throw new Error("The token contract did not answer with a balance");
  return balance;
}
