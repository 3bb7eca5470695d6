// What the page and the stablecoin bridge are told about the fee before there is a transaction.
import { checksumAddress } from "../../../contract/ethereum-address.js";
import type { EthSendRequest, FeeLadderView, GasFees } from "../../../contract/records/ethereum.js";
import { toAtomic } from "../amounts.js";
import { expectedFeePerGas } from "../fees/expected.js";
import { assertFeeAllowed } from "../fees/policy.js";
import { feeTiersRaw } from "../fees/read.js";
import type { FeeTier } from "../model.js";
import { GAS_LIMIT_ETH_TRANSFER } from "../plan/gas.js";
import { requireSession } from "../session.js";
import { erc20TransferData } from "../tokens/erc20.js";
import { estimateEtherGas, estimateTokenGas, type PaymentGas } from "./plan-payment.js";

/** What contract calls would cost if they were signed now. The lists are in the order of the gas budgets. */
interface CallFeeQuote {
  maxFeePerGas: string;
  maxPriorityFeePerGas: string;
  maxCostWei: string[];
  expectedFeePerGas: string;
  expectedCostWei: string[];
}

/** Includes tiers above the limits, although planning with one is refused. */
export async function estimateFeeTiers(): Promise<FeeLadderView> {
  const { baseFeeWei, slow, normal, fast } = await feeTiersRaw(requireSession());
  return {
    baseFeeWei: baseFeeWei === null ? null : baseFeeWei.toString(),
    slow: toView(slow),
    normal: toView(normal),
    fast: toView(fast),
    gasLimitEthTransfer: GAS_LIMIT_ETH_TRANSFER.toString(),
  };
}

/** The gas of a payment to this address, whatever its amount. */
export async function estimatePaymentGas({
  toAddress,
  tokenAddress,
}: Pick<EthSendRequest, "toAddress" | "tokenAddress">): Promise<PaymentGas> {
  const { manager, address: from } = requireSession();
  const payee = checksumAddress(toAddress);
  if (!tokenAddress) return estimateEtherGas(manager, from, payee);
  const call = { from, to: checksumAddress(tokenAddress), data: erc20TransferData(payee, 1n) };
  return estimateTokenGas(manager, call);
}

export async function quoteCallFees(gasBudgets: readonly unknown[]): Promise<CallFeeQuote> {
  const budgets = gasBudgets.map(toAtomic);
  const { baseFeeWei, normal } = await feeTiersRaw(requireSession());
  assertFeeAllowed(normal);
  const expectedWei = expectedFeePerGas(normal, baseFeeWei);
  return {
    ...toView(normal),
    maxCostWei: budgets.map((gas) => (gas * normal.maxFeePerGas).toString()),
    expectedFeePerGas: expectedWei.toString(),
    expectedCostWei: budgets.map((gas) => (gas * expectedWei).toString()),
  };
}

function toView({ maxFeePerGas, maxPriorityFeePerGas }: FeeTier): GasFees {
  return {
    maxFeePerGas: maxFeePerGas.toString(),
    maxPriorityFeePerGas: maxPriorityFeePerGas.toString(),
  };
}
