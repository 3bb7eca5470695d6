// The payment that the Send form describes. The confirmation and the transfer both use it, so they can't
// differ.
import { VIEW_ONLY_TEXT } from "../../../contract/error-marks.js";
import { decodeMoneroAddress } from "../../../contract/monero-address.js";
import { describeMissedUpgrade } from "../../../contract/newest-version.js";
import { describeMistake } from "../../lib/amounts/currency.js";
import { describeForeignAddress, parsePaymentRequest } from "../../lib/payment-request/index.js";
import type { SendAsset } from "../../lib/send/amount-controls.js";
import { FormProblem } from "../../lib/send/form-problem.js";
import { describeManyCoins, roundDown } from "../../lib/send/many-coins.js";
import { readRecipient } from "../../lib/send/recipient.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import {
  earlierSendsWarning,
  hasLostSends,
  repeatSendWarning,
  type SendAttempt,
  type WaitingSend,
} from "../../lib/send/send-attempts.js";
import { isFinished, toAtomic } from "../../lib/send/typed-amount.js";
import { $ } from "../../lib/ui/dom.js";
import { formatXmrExact } from "../amounts.js";
import { XMR } from "../constants.js";
import { mayStillArrive } from "../history/row-words.js";
import { getRecentXmrPriceUsd, getXmrPriceUsd, isXmrPriceDoubted } from "../price.js";
import { getBalance, type MoneroTransfer, state } from "../state.js";
import { getLargestPayment } from "../wallet/largest-payment.js";
import { describeUnlockTime, sumLockedBySenders } from "../wallet/locked-funds.js";

export interface Payment {
  /** The wallet and the account that pay. */
  walletFile: string;
  accountIndex: number;
  address: string;
  amountAtomic: bigint;
  /** A private note for the user. */
  note: string;
  /** What the confirmation says about earlier payments to this address, or "". */
  repeatWarning: string;
}

const SCANNING_TEXT =
  "The wallet is still reading the chain and can't pay yet. Send the payment when it has caught up.";
const EMPTY_TEXT = "This account has no XMR to send.";
const LOCKED_TEXT = "All XMR in this account is still locked after a recent payment.";
const LOCKED_BY_SENDER_TEXT =
  "All XMR in this account is locked by its sender. The history shows when you can send it.";
const INVALID_ADDRESS_TEXT = "Invalid Monero address.";

const readText = (id: string) => $<HTMLInputElement>(id).value.trim();

/** Null while unknown. A view-only wallet never knows what is left to send. */
function getMaxSendableAtomic(): bigint | null {
  const largest = getLargestPayment();
  return largest && !state.program.isViewOnly ? BigInt(largest.atomic) : null;
}

/** Warns that an amount may need more coins than one payment can combine, or returns "". */
export function warnOfManyCoins(amountAtomic: bigint): string {
  const largest = getLargestPayment();
  if (!largest?.leavesCoins || amountAtomic < BigInt(largest.atomic)) return "";
  return describeManyCoins(roundDown(BigInt(largest.atomic)), XMR.decimalPoint, XMR.ticker);
}

export function getSendAsset(): SendAsset {
  const maxSendable = getMaxSendableAtomic();
  return {
    name: XMR.fullName,
    ticker: XMR.ticker,
    decimalPoint: XMR.decimalPoint,
    priceUsd: getXmrPriceUsd(),
    recentPriceUsd: getRecentXmrPriceUsd(),
    isPriceDoubted: isXmrPriceDoubted(),
    balanceText: maxSendable === null ? "" : formatXmrExact(maxSendable),
  };
}

/** Throws a `FormProblem`. */
export function readSendForm(): Payment {
  return describePayment({
    address: readAddress(),
    amountAtomic: readAmount(),
    note: readText("sendNote"),
  });
}

/** Pays from the active account. Throws a `FormProblem` if that account can't pay now. */
export function describePayment(
  wanted: Pick<Payment, "address" | "amountAtomic" | "note">,
): Payment {
  const { isScanning, scanConfident, isViewOnly, missesUpgrade, chainProblem } = state.program;
  if (isViewOnly) throw new FormProblem(VIEW_ONLY_TEXT, "btnSend");
  if (chainProblem) throw new FormProblem(chainProblem, "btnSend");
  // The wallet program would keep the user waiting, and then refuse.
  if (isScanning && scanConfident) {
    const reason = missesUpgrade ? describeMissedUpgrade("monero") : SCANNING_TEXT;
    throw new FormProblem(reason, "btnSend");
  }
  const { currentWalletFile: walletFile, activeAccountIndex: accountIndex } = state;
  const payment = { ...wanted, walletFile, accountIndex, repeatWarning: "" };
  payment.repeatWarning = repeatWarningFor(payment);
  // If a payment with a lost answer went out after all, that may be why the wallet lacks the money, so its warning
  // comes first.
  if (!hasLostSends(toAttempt(payment))) checkFunds(payment);
  return payment;
}

/** Throws a `FormProblem`. If the balance isn't known, the wallet decides. */
export function checkFunds({ amountAtomic }: Payment): void {
  const balance = getBalance();
  if (!balance || amountAtomic <= balance.unlockedAtomic) return;
  checkAnyFunds();
  const available = groupThousands(formatXmrExact(balance.unlockedAtomic));
  throw new FormProblem(`Not enough unlocked XMR. Available: ${available} XMR.`, "sendAmount");
}

/** Throws a `FormProblem` if the account can't pay any amount now. */
function checkAnyFunds(): void {
  const balance = getBalance();
  if (!balance || balance.unlockedAtomic) return;
  if (!balance.balanceAtomic) throw new FormProblem(EMPTY_TEXT, "btnSend");
  if (sumLockedBySenders() >= balance.balanceAtomic) {
    throw new FormProblem(LOCKED_BY_SENDER_TEXT, "btnSend");
  }
  const time = describeUnlockTime() || "once it unlocks";
  throw new FormProblem(`${LOCKED_TEXT} You can send it ${time}.`, "btnSend");
}

/** The full amount, as every confirmation shows it. */
export function confirmAmountText(amountAtomic: bigint): string {
  return `${groupThousands(formatXmrExact(amountAtomic))} XMR`;
}

export function toAttempt({ walletFile, address, amountAtomic, note }: Payment): SendAttempt {
  const amount = confirmAmountText(amountAtomic);
  return { wallet: walletFile, recipient: address, assetId: XMR.ticker, amount, note };
}

/** Returns a warning about earlier payments to the same address that may have gone out or are pending, or "". */
export function repeatWarningFor(payment: Payment): string {
  const { address: recipient } = payment;
  const amounts = listSends(recipient, mayStillArrive).map(({ amount }) => amount);
  const waiting = listSends(recipient, ({ bucket }) => bucket === "pending");
  const warnings = [
    amounts.length ? repeatSendWarning({ amounts, recipient }) : "",
    earlierSendsWarning(toAttempt(payment), waiting),
  ];
  return warnings.filter(Boolean).join(" ");
}

/** The wallet program lists each address as it was paid, integrated ones included. */
function listSends(address: string, isWanted: (transfer: MoneroTransfer) => boolean) {
  return state.transfers
    .filter(isWanted)
    .flatMap(({ txid: txId = "", destinations = [] }) =>
      destinations
        .filter((destination) => destination.address === address)
        .map(({ amount }): WaitingSend => ({ txId, amount: confirmAmountText(BigInt(amount)) })),
    );
}

function readAddress(): string {
  const address = readRecipient();
  const refuse = (message: string) => new FormProblem(message, "sendAddress");
  if (!address) throw refuse("Enter a Monero destination address.");
  if (decodeMoneroAddress(address)) return address;
  const foreign = describeForeignAddress(parsePaymentRequest(address), XMR.ticker);
  throw refuse(foreign || INVALID_ADDRESS_TEXT);
}

function readAmount(): bigint {
  const text = readText("sendAmount");
  const reading = toAtomic({ text, usdMode: state.sendAmountMode === "USD" }, getSendAsset());
  if (reading.ok && isFinished(text)) return reading.atomic;
  // In that case, "Max" has written 0, and asking for a higher amount would be no help.
  checkAnyFunds();
  throw new FormProblem(reading.ok ? describeMistake(text) : reading.message, "sendAmount");
}
