// Changes which tokens wallets show, at the user's request.
import type { EthereumNetwork, EthereumToken } from "../../../contract/records/ethereum.js";
import { getConfig, setConfig } from "../../config/config.js";
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { isSameHex } from "../same-hex.js";
import { fetchTokenMetadata } from "./token-metadata.js";
import { ethereumTokensFor } from "./tracked-tokens.js";

interface OpenWallet {
  network: EthereumNetwork;
  request: RpcRequest;
}

type AddedToken = EthereumToken & { network: EthereumNetwork };

/** Shows a hidden token again, or adds one with what its contract says about itself. */
export async function addToken(
  address: string,
  { network, request }: OpenWallet,
): Promise<AddedToken> {
  const known = findToken(network, address);
  if (known) return showAgain(network, known);
  const metadata = await fetchTokenMetadata(request, address);

  const symbol = metadata.symbol.trim();
  if (!symbol) throw new Error("Token has no symbol");
  // Another request may have added it in the meantime.
  const listed = findToken(network, address);
  if (listed) throw alreadyListed(listed);
  const name = metadata.name.trim() || symbol;
  const token = { ...metadata, symbol, name, custom: true as const, network };
  const customTokens = [...getConfig().ethereum.customTokens, token];
  setConfig({ ethereum: { customTokens, hiddenTokens: hiddenWithout(network, address) } });
  return token;
}

/** Keeps what is known about the token, so that it can be shown again without its contract. */
export function hideToken(network: EthereumNetwork, address: string): void {
  const token = findToken(network, address);
  if (!token) throw new Error("That token is not in the list");
  const row = { network, address: token.address };
  setConfig({ ethereum: { hiddenTokens: [...hiddenWithout(network, address), row] } });
}

/** Forgets a token that the user added, on every network. */
export function removeToken(address: string): void {
  const unwanted = address.trim();
  if (!unwanted) throw new Error("Missing token address");
  const { customTokens } = getConfig().ethereum;
  const kept = customTokens.filter((row) => !isSameHex(row.address, unwanted));
  if (kept.length === customTokens.length) throw new Error("That token is not in the custom list");
  setConfig({ ethereum: { customTokens: kept } });
}

function showAgain(network: EthereumNetwork, { hidden, ...token }: EthereumToken): AddedToken {
  if (!hidden) throw alreadyListed(token);
  setConfig({ ethereum: { hiddenTokens: hiddenWithout(network, token.address) } });
  return { ...token, network };
}

function hiddenWithout(network: EthereumNetwork, address: string) {
  return getConfig().ethereum.hiddenTokens.filter(
    (row) => row.network !== network || !isSameHex(row.address, address.trim()),
  );
}

function findToken(network: EthereumNetwork, address: string): EthereumToken | undefined {
  return ethereumTokensFor(network).find((token) => isSameHex(token.address, address.trim()));
}

function alreadyListed({ symbol }: EthereumToken): Error {
  return new Error(`${symbol} is already in the list`);
}
