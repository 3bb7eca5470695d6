// Applies a provider's reply about an order's status. It only adds progress: what has to be paid, and where the
// order pays out, stay as they were fixed.
import { plainDecimal } from "../amounts.js";
import { isProviderSwapDone, readUnpaidStatus } from "../provider-status.js";
import { readCode, readStatus, readText } from "../read-values.js";
import type { TypedSwapReply } from "../typed-reply.js";
import { findDifferences } from "./conflict.js";
import { payableAmount, recordedDeposit } from "./deposit.js";
import { isFollowed, isFollowTimeOver } from "./following.js";
import { fileLapsedSwapOrder, isOlderThan, unfileSwapOrder } from "./local-expiry.js";
import { UNPAID_ORDER_MAX_AGE_MS, type ConflictField, type SwapOrder } from "./order.js";
import { isPastPaying, isWaiting, usablePayTxId } from "./payment-state.js";
import { namedPayout } from "./payout.js";
import { findOrderId, MAX_CONFLICT_FIELDS } from "./saved-order.js";
import { validTxHash, withValidHashes } from "./tx-ids.js";

/** Once these are known, no later reply replaces them. */
const FIXED_FIELDS = [
  "id",
  "provider",
  "depositAddress",
  "depositExtraId",
  "amount",
  "depositUri",
  "depositAltAddress",
  "depositNotice",
] as const;
/** A reply that leaves these empty doesn't erase what an earlier one said. */
const KEPT_FIELDS = ["payoutAddress", "depositHash", "payoutHash", "amountTo", "rate"] as const;
/** Only a deposit leads to these. An order may also fail or expire because nothing was deposited. */
const WITH_DEPOSIT = ["confirming", "exchanging", "sending", "success", "refunded"];

/**
 * Updates the order. `reply` is null if there was none; a reply about another order counts as none. Returns whether
 * the provider has answered.
 */
export function applySwapStatusReply(
  order: SwapOrder,
  reply: TypedSwapReply | null,
  now = Date.now(),
): boolean {
  const isAnswered = reply !== null && isAbout(order, reply);
  if (!isAnswered) fileLapsedSwapOrder(order, { now });
  // An order that isn't followed is no longer polled, so a reply for one is stale.
  else if (isFollowed(order, now)) takeReply(order, reply, now);
  return isAnswered;
}

function isAbout(order: SwapOrder, reply: TypedSwapReply): boolean {
  const id = readText(reply.id);
  return id === "" || id === findOrderId(order);
}

function takeReply(order: SwapOrder, reply: TypedSwapReply, now: number): void {
  const differences = findDifferences(order, reply);

  const { networkFrom, networkTo } = recordedDeposit(order);
  const { status: word, ...news } = withValidHashes(reply, networkFrom, networkTo);
  // The card keeps what was promised, beside the warning.
  if (differences.some(({ field }) => field === "payoutAmount")) {
    delete news.amountTo;
    delete news.rate;
  }
  const said = readStatus(word);
  const saved = withValidHashes(order.envelope, networkFrom, networkTo);
  order.envelope = {
    ...mergeSwapEnvelope(saved, { ...news, ...(said && { status: said }) }),
    ...fixedFields(order),
  };

  const hasDeposit = Boolean(news.depositHash) && !isOwnHash(order, news.depositHash);
  const isPaid = hasDeposit || Boolean(order.depositSeenAt) || usablePayTxId(order) !== "";
  const status = isPaid ? said : readUnpaidStatus(said);
  takeStatus(order, status, hasDeposit, now);
  if (hasDeposit || WITH_DEPOSIT.includes(order.status)) order.depositSeenAt ??= now;
  if (status && isProviderSwapDone(order) && isFollowTimeOver(order, now)) order.isAskedLate = true;
  if (order.route === "bridge") takeReplacement(order, news);
  const amount = plainDecimal(news.amount);
  if (order.depositSeenAt && amount) order.arrivedAmount = payableAmount(order, amount);
  if (differences.length) addConflict(order, differences, now);
  sealPayout(order, reply);
  takePayoutAsset(order, readCode(news.payoutAsset));
  fileLapsedSwapOrder(order, { isAnswered: status !== "", now });
}

/** Exchanges don't know this wallet's transactions, but the bridge's replies also say what became of the deposit. */
function takeReplacement(order: SwapOrder, { isDepositReplaced }: TypedSwapReply): void {
  // The bridge has got it after all.
  if (!isWaiting(order) || isDepositReplaced === false) delete order.isDepositReplaced;
  else if (isDepositReplaced) order.isDepositReplaced = true;
}

/** The wallet names its own deposit when it asks for the status, and some providers just repeat that. */
function isOwnHash(order: SwapOrder, hash = ""): boolean {
  const { networkFrom } = recordedDeposit(order);
  const own = validTxHash(networkFrom, usablePayTxId(order));
  return own !== "" && own.toLowerCase() === hash.toLowerCase();
}

/** A fixed payout must hold exactly once a reply has named it, unless the deposit was made before that. */
function sealPayout(order: SwapOrder, reply: TypedSwapReply): void {
  const { deposit, asked, depositConflict } = order;
  if (!deposit || deposit.payoutAmount || asked?.rateType !== "fixed") return;
  if (depositConflict || isPastPaying(order)) return;
  const payoutAmount = namedPayout(order, reply);
  if (payoutAmount) deposit.payoutAmount = payoutAmount;
}

function mergeSwapEnvelope(saved: TypedSwapReply, reply: TypedSwapReply): TypedSwapReply {
  const kept = [
    ...FIXED_FIELDS.filter((field) => hasValue(saved[field])),
    ...KEPT_FIELDS.filter((field) => hasValue(saved[field]) && !hasValue(reply[field])),
  ];
  return { ...saved, ...reply, ...Object.fromEntries(kept.map((field) => [field, saved[field]])) };
}

function hasValue(value: string | number | undefined): boolean {
  return typeof value === "number" ? value > 0 : readText(value) !== "";
}

function fixedFields({ deposit }: SwapOrder): TypedSwapReply {
  if (!deposit) return {};
  const { payoutAddress } = deposit;
  return {
    depositAddress: deposit.address,
    depositExtraId: deposit.extraId,
    amount: Number(deposit.amount),
    depositUri: deposit.uri,
    depositAltAddress: deposit.altAddress,
    depositNotice: deposit.notice,
    ...(payoutAddress && { payoutAddress }),
  };
}

function takeStatus(order: SwapOrder, status: string, hasDeposit: boolean, now: number): void {
  const hasMoved = hasDeposit || (status !== "" && status !== "waiting");
  // The clock must have been wrong when this wallet gave the order up.
  const isGivenUpEarly =
    Boolean(order.expiredLocally) &&
    status !== "" &&
    !isOlderThan(UNPAID_ORDER_MAX_AGE_MS, order, now);
  // An ended order that waits again has no deposit, and mustn't be offered for payment a second time.
  if (isProviderSwapDone(order) && !hasMoved && !isGivenUpEarly) return;
  unfileSwapOrder(order);
  if (status) order.status = status;
}

/** Shows what is really paid out, whatever was chosen: the bridge may fall back to qUSD. */
function takePayoutAsset(order: SwapOrder, asset: string): void {
  if (!asset || asset === readCode(order.receiveTicker)) return;
  order.receiveTicker = asset === "QUSD" ? "qUSD" : asset;
}

/** Keeps the first difference of each detail. */
function addConflict(order: SwapOrder, differences: ConflictField[], now: number): void {
  const { at, fields } = order.depositConflict ?? { at: now, fields: [] };
  const known = new Set(fields.map(({ field }) => field));
  const added = differences.filter(({ field }) => !known.has(field));
  order.depositConflict = { at, fields: [...fields, ...added].slice(0, MAX_CONFLICT_FIELDS) };
}
