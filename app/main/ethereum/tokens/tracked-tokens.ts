// The tokens that wallets show besides ether: the curated ones that the user hasn't hidden, and those that the
// user added.
import { CURATED_TOKENS } from "../../../contract/ethereum-tokens.js";
import type { EthereumSettings } from "../../../contract/records/configuration.js";
import type { EthereumNetwork, EthereumToken } from "../../../contract/records/ethereum.js";
import { validateAddress } from "../../addresses/ethereum-address.js";
import { getConfig } from "../../config/config.js";
import { isDecimals } from "../amounts.js";
import { isSameHex } from "../same-hex.js";
import { MAX_NAME_LENGTH, MAX_SYMBOL_LENGTH } from "./token-metadata.js";

export function ethereumTokensFor(network: EthereumNetwork): EthereumToken[] {
  const { customTokens, hiddenTokens } = getConfig().ethereum;
  return [
    ...applyHiddenTokens(CURATED_TOKENS[network], hiddenTokens, network),
    ...customTokensFromConfig(customTokens, network),
  ];
}

function applyHiddenTokens(
  tokens: readonly EthereumToken[],
  hiddenTokens: EthereumSettings["hiddenTokens"],
  network: EthereumNetwork,
): EthereumToken[] {
  const hidden = hiddenTokens.filter((row) => row.network === network);
  return tokens.filter(({ address }) => !hidden.some((row) => isSameHex(row.address, address)));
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
