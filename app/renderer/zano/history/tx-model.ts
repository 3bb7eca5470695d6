// What the history shows of one transfer.
import { KNOWN_ASSETS, QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { getConfirmations } from "../../lib/amounts/confirmations.js";
import { atomicToDisplayString } from "../../lib/amounts/currency.js";
import { formatUsd } from "../../lib/amounts/dollars.js";
import { dateText } from "../../lib/amounts/time-text.js";
import { resolveSwapRef, type SwapRef } from "../../lib/swap/tx-swaps.js";
import { CONFIRMATION_THRESHOLD, EXPLORER_TX_URL, FEE_ATOMIC } from "../constants.js";
import { findContactByAddress } from "../contacts/contact-list.js";
import { getTxNote } from "../notes/own-notes.js";
import { getCoHolderNotes, type CoHolderNote } from "../notes/shared-notes.js";
import { state } from "../state.js";
import {
  getResultWalletHeight,
  getTransferKey,
  getTransferPaymentId,
  getTransferSubtransfers,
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

/** The wallet program's `tx_type` for a transaction that registers an alias. */
const ALIAS_REGISTRATION = 4;

export interface HistoryTxModel {
  /** The hash, or what stands for it in a transfer that has none yet. */
  key: string;
  type: keyof typeof TYPE_LABELS;
  typeLabel: string;
  amountText: string;
  /** Both empty but for a swap. */
  swapFromText: string;
  swapToText: string;
  feeText: string;
  /** With its time; "" where the wallet program knows none. */
  date: string;
  statusLabel: "Failed" | "Pending" | "Confirmed";
  statusText: string;
  counterparty: string;
  hasCounterparty: boolean;
  counterpartyAddress: string;
  txHash: string;
  explorerUrl: string;
  /** Of the order at a provider that the transfer pays, or is paid by; "" without one. */
  swapId: string;
  note: string;
  /** Of the wallet's other holders, newest first. */
  coHolderNotes: CoHolderNote[];
  /** The one that travelled with the payment. */
  message: string;
  /** The message was encrypted for another wallet. */
  messageUnreadable: boolean;
  assetIds: string[];
  /** In lower case, without the notes, which can change. */
  searchTextBase: string;
  searchText: string;
}

const formatLegs = (legs: Leg[]) => legs.map(formatLeg).join(" + ");

const isZano = ({ assetId }: Leg) => assetId === ZANO_ASSET_ID;

const toSearchText = (texts: (string | undefined)[]) =>
  texts.filter(Boolean).join(" ").toLowerCase();

/** The model with the transaction's notes as they now are. */
export function withCurrentNotes(
  model: Omit<HistoryTxModel, "note" | "coHolderNotes" | "searchText">,
): HistoryTxModel {
  const note = getTxNote(model.txHash);
  const coHolderNotes = getCoHolderNotes(model.txHash);
  const others = coHolderNotes.flatMap(({ author, note }) => [author, note]);
  const searchText = toSearchText([model.searchTextBase, note, ...others]);
  return { ...model, note, coHolderNotes, searchText };
}

/** `answer` is the one that listed the transfer. */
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
  return withCurrentNotes({
    key: getTransferKey(transfer),
    type,
    typeLabel: transfer.tx_type === ALIAS_REGISTRATION ? "Alias registration" : TYPE_LABELS[type],
    swapFromText: "",
    swapToText: "",
    ...describeAmounts(transfer, legs, chainType),
    ...payout,
    date: formatHistoryDate(transfer.timestamp),
    ...getStatus(transfer, answer),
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
    ]),
  });
}

function getType(transfer: Transfer, legs: Leg[]): HistoryTxModel["type"] {
  const has = (isIncome: boolean) => legs.some((leg) => leg.isIncome === isIncome);
  if (has(true) && has(false)) return "swap";
  if (isHighConfidenceStakeReward(transfer)) return "stake";
  return legs[0]?.isIncome ? "received" : "sent";
}

/** A transfer that was mined counts as a reward too. */
function isHighConfidenceStakeReward(transfer: Transfer): boolean {
  if (transfer.is_stake_reward || transfer.is_pos || transfer.is_mining) return true;
  const label = transfer.tx_type_label || transfer.type || transfer.category || "";
  return /stake|reward/i.test(label);
}

function getHistoryCounterparty(transfer: Transfer, isIncome: boolean) {
  // Of a payment between two wallets on this computer it would name the receiver to itself.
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
  const shortAddress = address && `${address.slice(0, 8)}…${address.slice(-8)}`;
  return {
    label: names || shortAddress,
    address,
    searchTexts: [address, alias, contact?.name, contact?.alias, contact?.address],
  };
}

function describeAmounts(transfer: Transfer, legs: Leg[], type: HistoryTxModel["type"]) {
  const outLegs = legs.filter(({ isIncome }) => isIncome === false);
  const isSwap = type === "swap";
  if (!isSwap && legs[0]?.isIncome) return { amountText: formatLegs(legs), feeText: "—" };

  const { principal, feeLegs } = splitPrincipalAndFee(isSwap ? outLegs : legs);
  // Not every program tells the fee.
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

/** The chain shows only the qUSD of a Direct Deposit. Null for any other payment. */
function describePayout(swap: SwapRef | null, qusdReceived: number) {
  // An order that was made in this wallet is paid out by the same provider, but tells nothing to show.
  if (swap?.provider !== "zavar" || swap.direction !== "in" || !swap.fromText) return null;
  const swapFromText = swap.fromText.trim().replace(/^(\d[\d.,]*)\s+(\S.*)$/, "$2 ($1)");
  const swapToText = qusdReceived > 0 ? `${formatUsd(qusdReceived)} qUSD` : swap.toText.trim();
  return { amountText: `${swapFromText} → ${swapToText}`, swapFromText, swapToText };
}

/** ZANO that leaves the wallet beside another asset is the fee. */
function splitPrincipalAndFee(legs: Leg[]): { principal: Leg[]; feeLegs: Leg[] } {
  if (legs.every(isZano)) return { principal: legs, feeLegs: [] };
  return { principal: legs.filter((leg) => !isZano(leg)), feeLegs: legs.filter(isZano) };
}

function formatLeg({ assetId, amount }: Leg): string {
  // Known assets first: a faulty node must never shift their amounts.
  const asset = KNOWN_ASSETS[assetId] ?? state.assetsById.get(assetId);
  // On none of the wallet's lists: nobody has told its decimals, and so no figure would be right.
  if (!asset) return `asset ${assetId.slice(0, 8)}`.trim();
  return `${atomicToDisplayString(amount, asset.decimalPoint)} ${asset.ticker}`;
}

/** A payment of ZANO leaves the wallet in one sum with its fee. */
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

function getStatus(transfer: Transfer, answer: RecentTxs) {
  // The node reports a chain size, one more than the height of the top block.
  const nodeHeight = state.daemonHeight ? state.daemonHeight - 1 : null;
  const height = getResultWalletHeight(answer) ?? state.walletHeight ?? nodeHeight;
  const confirmations = getConfirmations(transfer, height);
  if (transfer.is_failed || /fail/i.test(transfer.status || transfer.state || "")) {
    return { statusLabel: "Failed", statusText: "Failed" } as const;
  }
  if (confirmations >= CONFIRMATION_THRESHOLD) {
    return { statusLabel: "Confirmed", statusText: "Confirmed" } as const;
  }
  const statusText = `Pending (${confirmations}/${CONFIRMATION_THRESHOLD} confirmations)`;
  return { statusLabel: "Pending", statusText } as const;
}
