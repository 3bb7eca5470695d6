// Describes one transaction for the history.
import { NETWORKS } from "../../../contract/networks.js";
import type {
  EthereumHistoryRow,
  TokenBalance,
  UnlistedToken,
} from "../../../contract/records/ethereum.js";
import { dateText } from "../../lib/amounts/time-text.js";
import { describeConfirmations, signAmount } from "../../lib/history/row-texts.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { formatEth, formatUnitsAtomic } from "../amounts.js";
import { isLookalike, tokenName, tokenSymbol } from "../token-name.js";

interface RowWords {
  title: string;
  status: string;
  tone?: "warning" | "bad";
  /** "" if nothing was paid, or the amount isn't known yet. */
  amount: string;
  time: string;
  /** The role of the other address in this transaction. */
  counterpartyLabel: "From" | "To" | "Contract";
  counterparty: string;
  /** "" if this account paid no fee. */
  fee: string;
  /** What the user should know about the transaction, or "". */
  notice: string;
}

const CONFIRMATION_THRESHOLD = NETWORKS.ethereum.settledAfterConfirmations;

const UNCONFIRMED_TEXT =
  "No Ethereum endpoint has confirmed receiving this yet. The wallet keeps sending it while it is open and unlocked. Do not send it again.";

/** Transactions of an account can only go through in their order. */
const WAITS_LONG_TEXT =
  "This has waited for more than a day, probably because its network fee, or that of an earlier transaction from this account, is too low now. Do not send it again: it can still go through. To speed it up, raise the fee of your earliest pending transaction in another Ethereum wallet with the same recovery phrase.";

const REPLACED_TEXT =
  "Another transaction from this account took its place. It may have been the same one with another network fee.";
const REPEATED_TEXT =
  "Another wallet with the same recovery phrase changed this payment's network fee.";

const ENDED = {
  replaced: { status: "Replaced", tone: "warning" },
  unsent: { status: "Not sent", tone: "warning" },
  stopped: { status: "Sending stopped", tone: "warning" },
  failed: { status: "Failed", tone: "bad" },
} as const;

/** `tokens` are those that the wallet knows, and `unlistedTokens` the others. */
export function describeRow(
  row: EthereumHistoryRow,
  tokens: readonly TokenBalance[],
  unlistedTokens: readonly UnlistedToken[] = [],
): RowWords {
  const { direction, from, to, feeWei } = row;
  const callLabel = findCallLabel(row, tokens);
  const isIncoming = direction === "in";
  const words =
    callLabel === null
      ? (describeUnlisted(row, unlistedTokens) ?? describePayment(row))
      : describeCall(row, callLabel);
  return {
    ...words,
    ...confirmationLabel(row),
    time: historyWhenText(row),
    counterpartyLabel: callLabel !== null ? "Contract" : isIncoming ? "From" : "To",
    counterparty: isIncoming ? from : to,
    fee: !isIncoming && BigInt(feeWei ?? 0) > 0n ? `${formatEth(feeWei!)} ETH` : "",
    notice: describeTrouble(row),
  };
}

function describeTrouble({
  broadcastUnconfirmed,
  waitsLong,
  status,
  sentAs,
}: EthereumHistoryRow): string {
  if (broadcastUnconfirmed) return UNCONFIRMED_TEXT;
  if (waitsLong) return WAITS_LONG_TEXT;
  if (status === "replaced") return REPLACED_TEXT;
  return status === "confirmed" && sentAs ? REPEATED_TEXT : "";
}

/** As far as the wallet knows, the transaction paid nothing. */
function isGivenUpRow({ status }: EthereumHistoryRow): boolean {
  return status === "unsent" || status === "stopped" || status === "replaced";
}

/** Returns null for a payment. */
function findCallLabel(
  { kind, label, to }: EthereumHistoryRow,
  tokens: readonly TokenBalance[],
): string | null {
  if (kind !== "call") return null;
  if (label) return label;
  const token = findToken(to, tokens);
  return token ? `Contract call (${tokenName(token)})` : "Contract call";
}

function describeCall(row: EthereumHistoryRow, title: string): Pick<RowWords, "title" | "amount"> {
  const hasFailed = row.status === "failed";
  if (row.contractAddress && !hasFailed) return { title, amount: describePayment(row).amount };
  // A failed call returned everything but the fee.
  const valueWei = hasFailed ? 0n : BigInt(row.amountAtomic);
  const paidWei = isGivenUpRow(row) ? 0n : valueWei + BigInt(row.feeWei ?? 0);
  return { title, amount: paidWei > 0n ? signAmount("out", `${formatEth(paidWei)} ETH`) : "" };
}

function describePayment(row: EthereumHistoryRow): Pick<RowWords, "title" | "amount"> {
  const { direction, symbol, contractAddress = "" } = row;
  const token = { symbol, address: contractAddress };
  const isToken = contractAddress !== "";
  const name = isToken ? tokenName(token) : symbol;
  const figure = groupThousands(formatUnitsAtomic(row.amountAtomic, row.decimals));
  // Anyone can send tokens that call themselves "USDC": a thousand of them must not look like money.
  const amount = isToken && isLookalike(token) ? figure : `${figure} ${name}`;
  if (isGivenUpRow(row) || row.status === "failed") return { title: `${name} payment`, amount };
  if (direction === "self") return { title: `Sent ${name} to yourself`, amount };
  const title = direction === "in" ? `Received ${name}` : `Sent ${name}`;
  return { title, amount: signAmount(direction, amount) };
}

/** A token's author chooses its name, and can list payments that its alleged sender never made. */
function describeUnlisted(
  { contractAddress = "", status, direction, amountAtomic, decimals }: EthereumHistoryRow,
  tokens: readonly UnlistedToken[],
): Pick<RowWords, "title" | "amount"> | null {
  const token = findToken(contractAddress, tokens);
  if (!token || status !== "confirmed") return null;
  const figure = groupThousands(formatUnitsAtomic(amountAtomic, decimals));
  const amount = direction === "self" ? figure : signAmount(direction, figure);
  return { title: `Unknown token ${tokenSymbol(token)}`, amount };
}

function findToken<Token extends Pick<TokenBalance, "address">>(
  address: string,
  tokens: readonly Token[],
): Token | undefined {
  return tokens.find((token) => token.address.toLowerCase() === address.toLowerCase());
}

function confirmationLabel({
  status,
  broadcastUnconfirmed,
  confirmations,
}: EthereumHistoryRow): Pick<RowWords, "status" | "tone"> {
  if (broadcastUnconfirmed) return { status: "Not confirmed by the network", tone: "warning" };
  if (status === "pending") return describeConfirmations(0, CONFIRMATION_THRESHOLD);
  if (status !== "confirmed") return ENDED[status];
  // The payment is in a block, but the top block wasn't known yet.
  if (confirmations <= 0) return { status: "Confirmed" };
  return describeConfirmations(confirmations, CONFIRMATION_THRESHOLD);
}

function historyWhenText({ status, timestamp, blockNumber }: EthereumHistoryRow): string {
  if (status === "pending") return "Pending";
  if (timestamp) return dateText(timestamp * 1000);
  return blockNumber > 0 ? `Block ${blockNumber.toLocaleString("en-US")}` : "—";
}
