// Changes which tokens wallets show, at the user's request.
import { CURATED_TOKENS } from "../../../contract/ethereum-tokens.js";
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

/**
 * Brings back a hidden token, or adds one with what its contract says about itself. Only the latter needs an
 * open wallet.
 */
export async function addToken(address: string, wallet: OpenWallet | null): Promise<AddedToken> {
  const { network } = getConfig().ethereum;
  if (wallet && wallet.network !== network) {
    // The token would be looked up on one network and listed on the other.
    throw new Error(`The open wallet is on ${wallet.network}, but the settings are for ${network}`);
  }
  const curated = findCurated(network, address);
  if (curated) {
    showAgain(network, curated);
    return { ...curated, network };
  }
  if (!wallet) throw new Error("No Ethereum wallet is open");
  const metadata = await fetchTokenMetadata(wallet.request, address);

  const symbol = metadata.symbol.trim();
  if (!symbol) throw new Error("Token has no symbol");
  const listed = ethereumTokensFor(network).find((token) =>
    isSameHex(token.address, metadata.address),
  );
  if (listed) throw alreadyListed(listed);
  const name = metadata.name.trim() || symbol;
  const token = { ...metadata, symbol, name, custom: true as const, network };
  setConfig({ ethereum: { customTokens: [...getConfig().ethereum.customTokens, token] } });
  return token;
}

/** Removes the token on every network, since the user knows it by its address. */
export function removeToken(address: string): void {
  const wanted = address.trim();
  if (!wanted) throw new Error("Missing token address");
  const { customTokens } = getConfig().ethereum;
  const rest = customTokens.filter((row) => !isSameHex(row.address, wanted));
  if (rest.length === customTokens.length) {
    throw new Error("That token is not in the custom list");
  }
  setConfig({ ethereum: { customTokens: rest } });
}

export function hideToken(address: string): void {
  const { network, hiddenTokens } = getConfig().ethereum;
  const curated = findCurated(network, address);
  if (!curated) {
    throw new Error("Only curated tokens can be hidden — remove custom tokens instead");
  }
  const row = { network, address: curated.address };
  if (hiddenTokens.some((other) => isSameToken(other, row))) return;
  setConfig({ ethereum: { hiddenTokens: [...hiddenTokens, row] } });
}

function showAgain(network: EthereumNetwork, token: EthereumToken): void {
  const { hiddenTokens } = getConfig().ethereum;
  const rest = hiddenTokens.filter((row) => !isSameToken(row, { network, address: token.address }));
  if (rest.length === hiddenTokens.length) throw alreadyListed(token);
  setConfig({ ethereum: { hiddenTokens: rest } });
}

function findCurated(network: EthereumNetwork, address: string): EthereumToken | undefined {
  return CURATED_TOKENS[network].find((token) => isSameHex(token.address, address.trim()));
}

interface TokenKey {
  network: string;
  address: string;
}

function isSameToken(one: TokenKey, other: TokenKey): boolean {
  return one.network === other.network && isSameHex(one.address, other.address);
}

function alreadyListed({ symbol }: EthereumToken): Error {
  return new Error(`${symbol} is already in the list`);
}
