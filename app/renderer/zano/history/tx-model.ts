// Builds what the history shows of one transfer.
import { KNOWN_ASSETS, QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { shortenAddress } from "../../lib/addresses/shorten-address.js";
import { getConfirmations } from "../../lib/amounts/confirmations.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { formatUsd } from "../../lib/amounts/dollars.js";
import { dateText } from "../../lib/amounts/time-text.js";
import { countLockedBlocks, describeSenderLock } from "../../lib/history/sender-lock.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { resolveSwapRef, type SwapRef } from "../../lib/swap/tx-swaps.js";
import {
  CONFIRMATION_THRESHOLD,
  EXPLORER_TX_URL,
  FEE_ATOMIC,
  ZANO_BLOCK_SECONDS,
} from "../constants.js";
import { findContactByAddress } from "../contacts/contact-list.js";
import { getTxNote } from "../notes/own-notes.js";
import { getCoHolderNotes, type CoHolderNote } from "../notes/shared-notes.js";
import { state } from "../state.js";
import { describeAsset, sortUnknownLast } from "../wallet/balances/holdings.js";
import {
  getResultWalletHeight,
  getTransferKey,
  getTransferPaymentId,
  getTransferSubtransfers,
  isAliasRegistration,
  toAtomic,
  type Leg,
  type RecentTxs,
  type Transfer,
} from "./transfer.js";
import { cleanIncomingComment, isUnreadableComment } from "./tx-comment.js";
import { getSentRecipient } from "./tx-recipients.js";

const TYPE_LABELS = {
  sent: "Sent",
  received: "Received",
  swap: "Swap",
  stake: "Stake Reward",
};

const FAILED_PAYMENT_TEXT =
  "This payment never went through, and the money is back in your wallet. Send it again if it is still due.";

export interface HistoryTxModel {
  /** The transaction's hash, or a substitute while the transfer has none. */
  key: string;
  type: keyof typeof TYPE_LABELS;
  typeLabel: string;
  /** An incoming payment that is in no block yet. */
  isReceiving: boolean;
  amountText: string;
  /** Both are empty except for a swap. */
  swapFromText: string;
  swapToText: string;
  feeText: string;
  /** Date and time, or "" if the wallet program doesn't know them. */
  date: string;
  statusLabel: "Failed" | "Pending" | "Confirmed";
  statusText: string;
  /** Set if the user should know more about the status. */
  notice?: string;
  counterparty: string;
  hasCounterparty: boolean;
  counterpartyAddress: string;
  txHash: string;
  explorerUrl: string;
  /** The id of the provider's order that this transfer pays, or that pays it; "" without one. */
  swapId: string;
  note: string;
  /** Notes by the wallet's other holders, newest first. */
  coHolderNotes: CoHolderNote[];
  /** The message that travelled with the payment. */
  message: string;
  /** The message was encrypted for another wallet. */
  messageUnreadable: boolean;
  assetIds: string[];
  /** In lower case; leaves out the notes, because they can change. */
  searchTextBase: string;
  searchText: string;
}

const formatLegs = (legs: Leg[]) =>
  sortUnknownLast(legs, ({ assetId }) => assetId)
    .map(formatLeg)
    .join(" + ");

const isZano = ({ assetId }: Leg) => assetId === ZANO_ASSET_ID;

/** Dates contain narrow spaces, which nobody types, and amounts may be typed with or without separators. */
export const toSearchText = (texts: (string | undefined)[]) =>
  texts
    .filter(Boolean)
    .join(" ")
    .replace(/(?<=\d),/g, "")
    .replace(/\s+/g, " ")
    .trim()
    .toLowerCase();

/** Returns the model with the transaction's current notes. */
export function withCurrentNotes(
  model: Omit<HistoryTxModel, "note" | "coHolderNotes" | "searchText">,
): HistoryTxModel {
  const note = getTxNote(model.txHash);
  const coHolderNotes = getCoHolderNotes(model.txHash);
  const others = coHolderNotes.flatMap(({ author, note }) => [author, note]);
  const searchText = toSearchText([model.searchTextBase, note, ...others]);
  return { ...model, note, coHolderNotes, searchText };
}

/** `answer` is the one that lists the transfer. */
export function buildHistoryTxModel(transfer: Transfer, answer: RecentTxs): HistoryTxModel {
  const { tx_hash: txHash = "", comment, remote_addresses = [], remote_aliases = [] } = transfer;
  const legs = getTransferSubtransfers(transfer);
  const chainType = getType(transfer, legs);
  const qusdReceived = chainType === "received" ? getQusdReceived(legs) : 0;
  const swap = resolveSwapRef(txHash, qusdReceived, transfer.timestamp);
  const payout = chainType === "received" && describePayout(swap, qusdReceived);
  const type = payout ? "swap" : chainType;
  const { label, address, searchTexts } = getHistoryCounterparty(transfer, !!legs[0]?.isIncome);
  const message = cleanIncomingComment(comment);
  const amounts = { ...describeAmounts(transfer, legs, chainType), ...payout };
  const date = formatHistoryDate(transfer.timestamp);
  const status = getStatus(transfer, answer, chainType);
  return withCurrentNotes({
    key: getTransferKey(transfer),
    type,
    ...describeType(transfer, type, status),
    swapFromText: "",
    swapToText: "",
    ...amounts,
    date,
    ...status,
    counterparty: label || "Unknown",
    hasCounterparty: !!label,
    counterpartyAddress: address,
    txHash,
    explorerUrl: txHash && EXPLORER_TX_URL + txHash,
    swapId: swap?.swapId ?? "",
    message,
    messageUnreadable: isUnreadableComment(comment),
    assetIds: [...new Set(legs.map(({ assetId }) => assetId).filter(Boolean))],
    searchTextBase: toSearchText([
      txHash,
      swap?.swapId,
      ...searchTexts,
      getTransferPaymentId(transfer),
      ...remote_addresses,
      ...remote_aliases,
      message,
      amounts.amountText,
      date,
    ]),
  });
}

function getType(transfer: Transfer, legs: Leg[]): HistoryTxModel["type"] {
  const has = (isIncome: boolean) => legs.some((leg) => leg.isIncome === isIncome);
  if (has(true) && has(false)) return "swap";
  if (isHighConfidenceStakeReward(transfer)) return "stake";
  return legs[0]?.isIncome ? "received" : "sent";
}

function describeType(
  transfer: Transfer,
  type: HistoryTxModel["type"],
  { statusLabel }: Pick<HistoryTxModel, "statusLabel">,
): Pick<HistoryTxModel, "typeLabel" | "isReceiving"> {
  if (isAliasRegistration(transfer)) return { typeLabel: "Alias registration", isReceiving: false };
  if (type !== "received" || transfer.height) {
    return { typeLabel: TYPE_LABELS[type], isReceiving: false };
  }
  const isReceiving = statusLabel !== "Failed";
  return { typeLabel: isReceiving ? "Receiving" : "Not received", isReceiving };
}

/** A mined transfer counts as a reward too. */
function isHighConfidenceStakeReward(transfer: Transfer): boolean {
  if (transfer.is_stake_reward || transfer.is_pos || transfer.is_mining) return true;
  const label = transfer.tx_type_label || transfer.type || transfer.category || "";
  return /stake|reward/i.test(label);
}

function getHistoryCounterparty(transfer: Transfer, isIncome: boolean) {
  // For a payment between two wallets on this computer, this would name the receiver as its own
  // counterparty.
  const remembered = isIncome ? undefined : getSentRecipient(transfer.tx_hash ?? "");
  const listed = transfer.remote_addresses?.[0] ?? "";
  const address = remembered?.address || listed;
  const alias = (transfer.remote_aliases?.[0] || remembered?.alias || "").replace(/^@/, "");
  const contact =
    findContactByAddress(address) ||
    findContactByAddress(listed) ||
    (alias && state.contacts.find((entry) => entry.alias === alias)) ||
    undefined;

  const shownAlias = contact?.alias || alias;
  const names = [contact?.name, shownAlias && `@${shownAlias}`].filter(Boolean).join(" ");
  return {
    label: names || shortenAddress(address),
    address,
    searchTexts: [address, alias, contact?.name, contact?.alias, contact?.address],
  };
}

function describeAmounts(transfer: Transfer, legs: Leg[], type: HistoryTxModel["type"]) {
  const outLegs = legs.filter(({ isIncome }) => isIncome === false);
  const isSwap = type === "swap";
  if (!isSwap && legs[0]?.isIncome) return { amountText: formatLegs(legs), feeText: "—" };

  const { principal, feeLegs } = splitPrincipalAndFee(isSwap ? outLegs : legs);
  // Not every program reports the fee.
  const fee = toAtomic(transfer.fee) || FEE_ATOMIC;
  const ownFee = outLegs.length ? formatLeg({ assetId: ZANO_ASSET_ID, amount: fee }) : "—";
  const feeText = formatLegs(feeLegs) || ownFee;
  if (!isSwap) {
    const paid = typeof fee === "bigint" && transfer.fee ? takeOffFee(principal, fee) : principal;
    return { amountText: formatLegs(paid) || "—", feeText };
  }
  const swapFromText = formatLegs(principal);
  const swapToText = formatLegs(legs.filter(({ isIncome }) => isIncome));
  return { amountText: `${swapFromText} → ${swapToText}`, swapFromText, swapToText, feeText };
}

function getQusdReceived(legs: Leg[]): number {
  const leg = legs.find(({ assetId }) => assetId === QUSD_ASSET_ID);
  const { decimalPoint } = KNOWN_ASSETS[QUSD_ASSET_ID]!;
  return (leg && Number(atomicToDisplayString(leg.amount, decimalPoint))) || 0;
}

/** For a Direct Deposit, the chain shows only the qUSD. Returns null for any other payment. */
function describePayout(swap: SwapRef | null, qusdReceived: number) {
  // Orders made in this wallet are paid out by the same provider, but have no text to show.
  if (swap?.provider !== "zavar" || swap.direction !== "in" || !swap.fromText) return null;
  const swapFromText = swap.fromText.trim().replace(/^(\d[\d.,]*)\s+(\S.*)$/, "$2 ($1)");
  const swapToText = qusdReceived > 0 ? `${formatUsd(qusdReceived)} qUSD` : swap.toText.trim();
  return { amountText: `${swapFromText} → ${swapToText}`, swapFromText, swapToText };
}

/** When another asset leaves the wallet, the ZANO that leaves with it is the fee. */
function splitPrincipalAndFee(legs: Leg[]): { principal: Leg[]; feeLegs: Leg[] } {
  if (legs.every(isZano)) return { principal: legs, feeLegs: [] };
  return { principal: legs.filter((leg) => !isZano(leg)), feeLegs: legs.filter(isZano) };
}

function formatLeg({ assetId, amount }: Leg): string {
  const { ticker, decimalPoint } = describeAsset(assetId);
  // The asset is on none of the wallet's lists. Its decimals are unknown, so no figure would be right.
  if (decimalPoint === undefined) return ticker;
  return `${groupThousands(atomicToDisplayString(amount, decimalPoint))} ${ticker}`;
}

/** ZANO payments are listed as one sum with their fee. */
function takeOffFee(legs: Leg[], fee: bigint): Leg[] {
  const payer = legs.find(
    (leg) => isZano(leg) && typeof leg.amount === "bigint" && leg.amount >= fee,
  );
  return legs.map((leg) => (leg === payer ? { ...leg, amount: BigInt(leg.amount) - fee } : leg));
}

function formatHistoryDate(timestamp = 0): string {
  const moment = timestamp * 1000;
  return timestamp && !Number.isNaN(new Date(moment).getTime()) ? dateText(moment) : "";
}

function getStatus(transfer: Transfer, answer: RecentTxs, type: HistoryTxModel["type"]) {
  // The node reports a chain size, one more than the height of the top block.
  const nodeHeight = state.daemonHeight ? state.daemonHeight - 1 : null;
  const height = getResultWalletHeight(answer) ?? state.walletHeight ?? nodeHeight;
  const confirmations = getConfirmations(transfer, height);
  if (transfer.is_failed || /fail/i.test(transfer.status || transfer.state || "")) {
    const notice = type === "sent" ? FAILED_PAYMENT_TEXT : undefined;
    return { statusLabel: "Failed", statusText: "Failed", notice } as const;
  }
  const lock = {
    unlockTime: transfer.unlock_time,
    chainHeight: (height ?? 0) + 1,
    blockSeconds: ZANO_BLOCK_SECONDS,
  };
  const blocksToConfirm = Math.max(CONFIRMATION_THRESHOLD - confirmations, 0);
  if (type === "received" && countLockedBlocks(lock) > blocksToConfirm) {
    const { status: statusText, notice } = describeSenderLock(lock);
    return { statusLabel: "Pending", statusText, notice } as const;
  }
  if (confirmations >= CONFIRMATION_THRESHOLD) {
    return { statusLabel: "Confirmed", statusText: "Confirmed" } as const;
  }
  const statusText = `Pending (${confirmations}/${CONFIRMATION_THRESHOLD} confirmations)`;
  return { statusLabel: "Pending", statusText } as const;
}
