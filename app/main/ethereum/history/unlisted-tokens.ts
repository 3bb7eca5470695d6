// Finds the tokens that the account's transfers are about, but that aren't in the wallet's list. On a new computer
// these can be most of what the account holds.
import { validateAddress } from "../../../contract/ethereum-address.js";
import type {
  EthereumHistoryRow,
  EthereumToken,
  UnlistedToken,
} from "../../../contract/records/ethereum.js";

export function findUnlistedTokens(
  transfers: readonly EthereumHistoryRow[],
  tokens: readonly EthereumToken[],
): UnlistedToken[] {
  const listed = new Set(tokens.map(({ address }) => address.toLowerCase()));
  const found = new Map(transfers.map((row) => [row.contractAddress ?? "", row]));
  return [...found].flatMap(([contract, { symbol, decimals }]) => {
    const verdict = listed.has(contract) ? null : validateAddress(contract);
    return verdict?.ok ? [{ address: verdict.address, symbol, decimals }] : [];
  });
}
