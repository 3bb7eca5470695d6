// A failed token payment logs no transfer, so the indexer only reports a transaction without ether. What it was
// meant to pay is in its call data.
import type { EthereumHistoryRow, EthereumToken } from "../../../contract/records/ethereum.js";

/** `transfer(address,uint256)` with its recipient and its amount. */
const TRANSFER_CALL = /^0xa9059cbb0{24}([0-9a-f]{40})([0-9a-f]{64})$/i;

/** Returns any other row unchanged. */
export function tellFailedTransfer(
  row: EthereumHistoryRow,
  raw: unknown,
  tokens: readonly EthereumToken[],
): EthereumHistoryRow {
  if (row.status !== "failed" || row.direction !== "out") return row;
  const { input } = raw as { input?: unknown };
  const [, recipient, amount] = TRANSFER_CALL.exec(typeof input === "string" ? input : "") ?? [];
  if (!recipient || !amount) return row;
  const token = tokens.find(({ address }) => address.toLowerCase() === row.to);
  if (!token) return row;
  const to = `0x${recipient.toLowerCase()}`;
  return {
    ...row,
    kind: "token",
    direction: to === row.from ? "self" : "out",
    to,
    amountAtomic: BigInt(`0x${amount}`).toString(),
    symbol: token.symbol,
    decimals: token.decimals,
    contractAddress: row.to,
  };
}
