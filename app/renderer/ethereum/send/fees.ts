// The fees that the Send form offers. They only help the user choose: the engine reads them again for each
// payment.
import { validateAddress } from "../../../contract/ethereum-address.js";
import type { GasFees, GasTier } from "../../../contract/records/ethereum.js";
import { approxWorth } from "../../lib/amounts/dollars.js";
import { createListeners } from "../../lib/listeners.js";
import {
  DEFAULT_FEE_TIER,
  FEE_TIERS,
  showFeeRate,
  showFeeWorth,
} from "../../lib/send/fee-cards.js";
import { FormProblem } from "../../lib/send/form-problem.js";
import { readSendAmount } from "../../lib/send/send-amount.js";
import { isFinished } from "../../lib/send/typed-amount.js";
import { $, showLine } from "../../lib/ui/dom.js";
import { ETH_DECIMALS } from "../amounts.js";
import { getEthPriceUsd } from "../prices.js";
import { state } from "../state.js";

const GWEI_DECIMALS = 9;
export const WEI_PER_GWEI = 10n ** 9n;
/** The gas for a plain ether payment, until the network has reported its own figure. */
const ETH_TRANSFER_GAS = "21000";
/** The gas that a payment of USDT to a new address needs after the Glamsterdam upgrade. Most others need less. */
export const TOKEN_TRANSFER_GAS = 200_000n;
/** The gas that most token payments use. */
const USUAL_TOKEN_GAS = 65_000n;
/** Ether for such an address costs about ten times as much since the Glamsterdam upgrade. */
export const NEW_ACCOUNT_TEXT =
  "This address has never received ether. The network always charges more for the first payment to an address.";

/** What the payment in the form will probably use, or null while its recipient isn't known. */
let paymentGas: bigint | null = null;
/** Only the latest request's answer is shown. */
let gasRequests = 0;

const listeners = createListeners("fees");

/** Called whenever the network has reported its fees. */
export const onFeeTiers = listeners.add;

/** Never throws. Without an answer, the fees stay as they are. */
export async function refreshFeeTiers(): Promise<void> {
  const answer = await eth.estimateFee().catch(() => null);
  if (!answer) return;
  state.feeTiers = answer.tiers;
  for (const tier of FEE_TIERS) {
    showFeeRate(tier, `${formatGwei(answer.tiers[tier].maxFeePerGas)} gwei`);
  }
  paintFeeTierUsd();
  listeners.tell();
}

/**
 * Called when the recipient or the asset may have changed. Payments to new accounts take several times as much gas as
 * others. Never throws.
 */
export async function refreshPaymentGas(): Promise<void> {
  const request = ++gasRequests;
  const recipient = validateAddress($<HTMLInputElement>("sendAddress").value);
  const tokenAddress = state.sendAsset?.address;
  // Nodes refuse to estimate a payment of ether from an account that has none.
  const canEstimate = tokenAddress !== undefined || state.spendableWei !== 0n;
  // Until the answer comes, the cards keep their figures.
  const answer =
    recipient.ok && canEstimate
      ? await eth.estimateGas({ toAddress: recipient.address, tokenAddress }).catch(() => null)
      : null;
  if (request !== gasRequests) return;
  paymentGas = answer && BigInt(answer.expectedGas);
  showLine("sendNewAccountHint", answer?.createsAccount ? NEW_ACCOUNT_TEXT : "");
  paintFeeTierUsd();
}

/** Called when the price, the fees or the typed fee have changed. */
export function paintFeeTierUsd(): void {
  for (const tier of FEE_TIERS) showFeeWorth(tier, likelyWorth(state.feeTiers?.[tier]));
  const custom = readCustomFee();
  showFeeWorth("custom", parseGweiToWei(custom) ? likelyWorth(toCustomFees(custom)) : "");
}

/** The most that a payment can cost, or null while the fees aren't known. */
export function tierMaxFeeWei(tier: GasTier, gas: bigint): bigint | null {
  const fees = state.feeTiers?.[tier];
  return fees ? gas * BigInt(fees.maxFeePerGas) : null;
}

export function formatGwei(wei: string): string {
  const gwei = Number(wei) / Number(WEI_PER_GWEI);
  if (!(gwei > 0) || !Number.isFinite(gwei)) return "—";
  if (gwei >= 10) return String(Math.round(gwei));
  if (gwei >= 0.01) return gwei.toFixed(gwei >= 1 ? 1 : 2);
  // A low fee must not show as 0.
  return gwei.toLocaleString("en-US", { maximumSignificantDigits: 2 });
}

/** Returns null for anything but an amount above 0. */
export function parseGweiToWei(text: string): bigint | null {
  const reading = readSendAmount({ text, decimalPoint: GWEI_DECIMALS });
  return reading.ok && isFinished(text) ? reading.atomic : null;
}

export function readCustomFee(): string {
  return $<HTMLInputElement>("feeCustomRate").value;
}

/** Throws a `FormProblem`. Uses the tip of "Normal", capped at the typed maximum. */
export function toCustomFees(typedGwei: string): GasFees {
  const max = parseGweiToWei(typedGwei);
  if (!max) {
    throw new FormProblem("Enter a custom max fee in gwei (e.g. 2.5).", "feeCustomRate");
  }
  const usualTip =
    BigInt(state.feeTiers?.[DEFAULT_FEE_TIER].maxPriorityFeePerGas ?? 0) || WEI_PER_GWEI;
  const tip = usualTip < max ? usualTip : max;
  return { maxFeePerGas: String(max), maxPriorityFeePerGas: String(tip) };
}

function getUsualGas(): bigint {
  if (state.sendAsset) return USUAL_TOKEN_GAS;
  return BigInt(state.feeTiers?.gasLimitEthTransfer ?? ETH_TRANSFER_GAS);
}

/** A block charges its base fee and the tip. The max fee is higher, in case the base fee rises. */
function likelyWorth(fees?: GasFees): string {
  if (!fees) return "";
  const max = BigInt(fees.maxFeePerGas);
  const baseFee = state.feeTiers?.baseFeeWei;
  const current = baseFee ? BigInt(baseFee) + BigInt(fees.maxPriorityFeePerGas) : max;
  const feeWei = (paymentGas ?? getUsualGas()) * (current < max ? current : max);
  return approxWorth(feeWei, ETH_DECIMALS, getEthPriceUsd());
}
