// Whether this wallet may pay an order's deposit now, and what the order's card says about it.
import { currentChain } from "../../page/current-chain.js";
import { isSameWalletFile } from "../../page/same-wallet-file.js";
import { walletNameFromPath } from "../../page/wallet-name.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../send/send-outcome.js";
import { isProviderSwapDone } from "../provider-status.js";
import { conflictText, STILL_FOLLOWED_TEXT, supportText } from "./conflict.js";
import { depositInstructions, recordedDeposit, type PayAsset } from "./deposit.js";
import { UNPAID_ORDER_MAX_AGE_MS, type SwapOrder } from "./order.js";
import { depositPaymentState, isPastPaying, isWaiting } from "./payment-state.js";

export type PayabilityCode =
  | "payable"
  | "no-order"
  | "not-outbound"
  | "no-address"
  | "paid"
  | "paying"
  | "unknown"
  | "conflict"
  | "unsealed"
  | "not-waiting"
  | "clock"
  | "expired"
  | "other-wallet"
  | "replaced-wallet"
  | "wallet-pending"
  | "asset-pending"
  | "asset"
  | "memo"
  | "no-amount";

export interface Payability {
  payable: boolean;
  code: PayabilityCode;
  /** The text for the card, or "". */
  message: string;
  /**
   * Whether the card puts the address first, because the user has to pay by hand or check whether they already
   * have.
   */
  showAddress: boolean;
}

/** The wallet that is open on the page. */
export interface PayingWallet {
  walletFile: string;
  /** An address that the wallet always keeps. "" until it is known. */
  firstAddress: string;
  assets: readonly PayAsset[];
  /** True while the page doesn't know everything yet that its wallet can pay in. */
  assetsPending?: boolean;
}

export interface PayabilityOptions extends PayingWallet {
  now?: number;
}

/** An order's age is measured from the clock's time at its creation. If that clock was ahead, the age is unknown. */
const ORDER_CLOCK_AHEAD_LIMIT_MS = 5 * 60 * 1000;

const UNSEALED_OUT_TEXT =
  "This order was created by an earlier version of the wallet, which did not lock its deposit details, so the wallet won't pay it. Start a new swap.";
const UNSEALED_TEXT =
  "This order was created by an earlier version of the wallet, which did not lock its deposit details. If you haven't paid it yet, start a new swap.";
const PAYS_OTHER_WALLET_TEXT = "This order pays out to another wallet. Start a new swap.";
const OTHER_WALLETS_ORDER_TEXT = "This order was made in another wallet. Start a new swap.";
const WINDOW_ENDED_TEXT = "This order's deposit window has ended.";
const TOO_OLD_TEXT = `This order is more than ${UNPAID_ORDER_MAX_AGE_MS / 3_600_000} hours old by this computer's clock.`;
const TOO_LATE_TEXT = `Don't pay it now; start a new swap instead. ${STILL_FOLLOWED_TEXT}`;
const TOO_LATE_TO_REPEAT_TEXT =
  "The wallet did not confirm this payment, so it may have been sent. Check History. It is too late to send it again, but the wallet keeps following this order.";
const CLOCK_AHEAD_TEXT =
  "This order's creation time is ahead of this computer's clock, so the wallet can't tell how old the order is and won't pay it. Check the clock, or start a new swap.";

export function depositPayability(
  order: SwapOrder,
  { walletFile, firstAddress, assets, assetsPending = false, now = Date.now() }: PayabilityOptions,
): Payability {
  const deposit = depositInstructions(order, assets);
  const waits = isWaiting(order);

  if (!order.txId?.trim()) return refuse("no-order");
  const late = isPayTimeOver(order, now);
  const strange = refuseForReplacedWallet(order, walletFile, firstAddress);
  if (order.direction !== "out") {
    if (late) return refuse("expired", describeLate(order));
    return (order.direction === "in" && strange) || refuse("not-outbound");
  }
  if (!deposit.address) return refuse("no-address");

  const payment = depositPaymentState(order);
  if (payment === "sent") return refuse("paid");
  if (payment === "started") return refuse("paying");
  if (payment === "unknown") {
    if (late) return refuse("expired", `${TOO_LATE_TO_REPEAT_TEXT} ${supportText(order)}`);
    return refuse("unknown", waits ? SEND_OUTCOME_UNKNOWN_TEXT : "", waits);
  }

  if (order.depositConflict) return refuse("conflict", conflictText(order));
  if (!deposit.sealed) return refuse("unsealed", waits ? UNSEALED_OUT_TEXT : "");
  if (!waits) return refuse("not-waiting");
  if (late) return refuse("expired", describeLate(order));
  if ((order.startedAt ?? 0) - now > ORDER_CLOCK_AHEAD_LIMIT_MS) {
    return refuse("clock", CLOCK_AHEAD_TEXT);
  }
  const otherWallet = findOtherWallet(order, walletFile, firstAddress);
  if (otherWallet) {
    const message = `This order was made in the wallet "${otherWallet}". Open that wallet to pay it.`;
    return refuse("other-wallet", message);
  }
  if (strange) return strange;

  if (!deposit.asset) {
    if (assetsPending) return refuse("asset-pending");
    const asset = `${deposit.coinFrom || "this asset"} on ${deposit.networkFrom || "this network"}`;
    return payByHand("asset", `This wallet can't send ${asset}`);
  }
  if (deposit.extraId) {
    return payByHand("memo", "This deposit needs a memo/tag this wallet can't attach");
  }
  if (deposit.amountAtomic === null) {
    return payByHand("no-amount", "The provider's deposit amount looks invalid");
  }
  return { payable: true, code: "payable", message: "", showAddress: false };
}

/** Null unless the order was made in another wallet whose file had the open one's name, or that isn't known yet. */
function refuseForReplacedWallet(
  order: SwapOrder,
  openFile: string,
  firstAddress: string,
): Payability | null {
  const { walletAddress, direction } = order;
  if (!walletAddress || walletAddress === firstAddress) return null;
  if (openFile && findOtherWallet(order, openFile)) return null;
  if (!firstAddress) return refuse("wallet-pending");
  const message = direction === "in" ? PAYS_OTHER_WALLET_TEXT : OTHER_WALLETS_ORDER_TEXT;
  return refuse("replaced-wallet", message);
}

/** The last moment to pay the deposit, from this wallet or another. 0 if the order's age is unknown. */
export function payDeadline(order: SwapOrder): number {
  const { startedAt = 0 } = order;
  if (startedAt <= 0) return 0;
  return Math.min(
    startedAt + UNPAID_ORDER_MAX_AGE_MS,
    recordedDeposit(order).expiresAt || Infinity,
  );
}

/** Whether the order still waits for its deposit although it is too late to pay one. */
export function isPayTimeOver(order: SwapOrder, now = Date.now()): boolean {
  return isWaiting(order) && recordedDeposit(order).address !== "" && now > payDeadline(order);
}

/**
 * The name of the wallet that made a swap, or "" if that is the open one or isn't known. With `firstAddress`, the open
 * wallet is also recognised if its file has been renamed or moved.
 */
export function findOtherWallet(
  { walletFile, walletAddress }: Pick<SwapOrder, "walletFile" | "walletAddress">,
  openFile: string,
  firstAddress = "",
): string {
  const isMoved = firstAddress !== "" && walletAddress === firstAddress;
  const isOther = walletFile && !isMoved && !isSameWalletFile(walletFile, openFile);
  return isOther ? walletNameFromPath(walletFile, currentChain()) : "";
}

/** The line under an order's status, or "". */
export function depositCardNotice(order: SwapOrder, options: PayabilityOptions): string {
  if (isProviderSwapDone(order)) return "";
  // Until the order has an id, its status line says the same.
  if (order.route === "bridge") return (order.txId && isWaiting(order) && order.signError) || "";
  const conflict = order.depositConflict ? conflictText(order) : "";
  if (conflict && !isPastPaying(order)) return conflict;
  return [describeWaiting(order, options), conflict].filter(Boolean).join(" ");
}

function describeWaiting(order: SwapOrder, options: PayabilityOptions): string {
  const { address, sealed } = recordedDeposit(order);
  if (!isWaiting(order) || !address) return "";
  const { code, message } = depositPayability(order, options);
  if (code !== "not-outbound") return message;
  return sealed ? describePayoutWallet(order, options) : UNSEALED_TEXT;
}

function describePayoutWallet(
  order: SwapOrder,
  { walletFile, firstAddress }: PayabilityOptions,
): string {
  const otherWallet = order.direction === "in" && findOtherWallet(order, walletFile, firstAddress);
  return otherWallet
    ? `This order was made in the wallet "${otherWallet}", and pays out there.`
    : "";
}

function describeLate(order: SwapOrder): string {
  const deadline = payDeadline(order);
  const isWindowOver = deadline > 0 && deadline === recordedDeposit(order).expiresAt;
  const reason = isWindowOver ? WINDOW_ENDED_TEXT : TOO_OLD_TEXT;
  return `${reason} ${TOO_LATE_TEXT} ${supportText(order)}`;
}

function refuse(code: PayabilityCode, message = "", showAddress = false): Payability {
  return { payable: false, code, message, showAddress };
}

function payByHand(code: PayabilityCode, reason: string): Payability {
  return refuse(code, `${reason} — send it manually using the address block.`, true);
}
