// The payment that the Send form describes, and the engine's plan for it. The confirmation shows that plan.
import type {
  EnsResolution,
  EthSendPreview,
  EthSendResult,
  TokenBalance,
} from "../../../contract/records/ethereum.js";
import { getFeeChoice, type FeeChoice } from "../../lib/send/fee-cards.js";
import { FormProblem } from "../../lib/send/form-problem.js";
import { readRecipient } from "../../lib/send/recipient.js";
import { toPayable, type TypedAmount } from "../../lib/send/typed-amount.js";
import { $ } from "../../lib/ui/dom.js";
import { state } from "../state.js";
import { describeAsset, loadAssetPrice } from "./asset.js";
import { readCustomFee, toCustomFees } from "./fees.js";

/** The form's content, not checked yet. */
interface TypedPayment {
  /** An address or an ENS name. */
  recipient: string;
  /** Null for ether. */
  token: TokenBalance | null;
  amount: TypedAmount;
  isSweep: boolean;
  tier: FeeChoice;
  /** In gwei. */
  customFee: string;
  note: string;
}

export interface PlannedPayment extends EthSendPreview {
  toAddress: string;
  /** Null if the user entered an address. */
  ens: EnsResolution | null;
  /** The token from the wallet's list. Null for ether. */
  asset: TokenBalance | null;
  /** A private note for the user. */
  note: string;
}

const UNRESOLVED_TEXT = "Could not resolve that ENS name.";

const readText = (id: string) => $<HTMLInputElement>(id).value.trim();

/** Throws a `FormProblem`, or the engine's reason for refusing the payment. */
export async function planPayment(): Promise<PlannedPayment> {
  const { recipient, token, amount, isSweep, tier, customFee, note } = readTypedPayment();
  const { toAddress, ens } = await findRecipient(recipient);
  if (amount.usdMode) await loadAssetPrice(token);
  const plan = await eth.prepareSend({
    toAddress,
    ...(token && { tokenAddress: token.address }),
    ...(isSweep
      ? { sweep: true }
      : { amountAtomic: String(toPayable(amount, describeAsset(token))) }),
    ...(tier === "custom" ? toCustomFees(customFee) : { tier }),
  });
  return { ...plan, toAddress: plan.to, ens, asset: token, note };
}

/** The user must have seen the plan's fee, and accepted it if it is unusual. If this throws, nothing was sent. */
export function sendPlan({ planId, feeReasons }: EthSendPreview): Promise<EthSendResult> {
  return eth.send({ planId, ...(feeReasons.length > 0 && { feeAcknowledged: true }) });
}

function readTypedPayment(): TypedPayment {
  return {
    recipient: readRecipient(),
    token: state.sendAsset,
    amount: { text: readText("sendAmount"), usdMode: state.sendAmountMode === "USD" },
    isSweep: state.sendSweep,
    tier: getFeeChoice(),
    customFee: readCustomFee(),
    note: readText("sendNote"),
  };
}

/** Looks up names again for each payment: the owner may have pointed them elsewhere since the last time. */
async function findRecipient(
  text: string,
): Promise<{ toAddress: string; ens: EnsResolution | null }> {
  const refuse = (message: string) => new FormProblem(message, "sendAddress");
  if (!text) throw refuse("Enter an Ethereum address or ENS name.");
  const check = await eth
    .validateAddress(text)
    .catch(() => ({ ok: false as const, reason: "Could not validate the address.", ens: false }));
  if (check.ok) return { toAddress: check.address, ens: null };
  if (!check.ens) throw refuse(check.reason || "Invalid Ethereum address");
  try {
    const ens = await eth.resolveEns(text);
    return { toAddress: ens.address, ens };
  } catch (error) {
    throw refuse(describeEnsFailure(error));
  }
}

export function describeEnsFailure(error: unknown): string {
  return (error as Error | undefined)?.message || UNRESOLVED_TEXT;
}
