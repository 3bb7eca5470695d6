// The tokens that wallets know besides ether: the curated ones and those that the user added. The ones that the
// user has hidden are marked.
import { validateAddress } from "../../../contract/ethereum-address.js";
import { CURATED_TOKENS } from "../../../contract/ethereum-tokens.js";
import type { EthereumSettings } from "../../../contract/records/configuration.js";
import type { EthereumNetwork, EthereumToken } from "../../../contract/records/ethereum.js";
import { getConfig } from "../../config/config.js";
import { isDecimals } from "../amounts.js";
import { isSameHex } from "../same-hex.js";
import { MAX_NAME_LENGTH, MAX_SYMBOL_LENGTH } from "./token-metadata.js";

export function ethereumTokensFor(network: EthereumNetwork): EthereumToken[] {
  const { customTokens, hiddenTokens } = getConfig().ethereum;
  const hidden = hiddenTokens.filter((row) => row.network === network);
  const tokens = [...CURATED_TOKENS[network], ...customTokensFromConfig(customTokens, network)];
  return tokens.map((token) =>
    hidden.some(({ address }) => isSameHex(address, token.address))
      ? { ...token, hidden: true }
      : token,
  );
}

/**
 * One entry per contract, and none for the curated tokens, so that nothing in the settings file can change what
 * those are or break the reading of all balances.
 */
function customTokensFromConfig(
  customTokens: EthereumSettings["customTokens"],
  network: EthereumNetwork,
): EthereumToken[] {
  const taken = new Set(CURATED_TOKENS[network].map(({ address }) => address));
  return customTokens.flatMap((row) => {
    const verdict = validateAddress(row.address);
    const symbol = row.symbol.trim().slice(0, MAX_SYMBOL_LENGTH);
    if (row.network !== network || !verdict.ok || !symbol || !isDecimals(row.decimals)) return [];
    const { address } = verdict;
    if (taken.has(address)) return [];
    taken.add(address);
    const name = row.name.trim().slice(0, MAX_NAME_LENGTH) || symbol;
    return [{ address, symbol, name, decimals: row.decimals, custom: true as const }];
  });
}
