// Reads what a payment depends on from the chain, and plans it.
import { hexToBigInt } from "../amounts.js";
import { fetchBalances } from "../balances.js";
import type { EthTxPlan } from "../model.js";
import type { TransactionFields } from "../plan/checks.js";
import { planEthSend } from "../plan/eth-send.js";
import { GAS_LIMIT_ETH_TRANSFER, gasLimitFromEstimateError, padGasLimit } from "../plan/gas.js";
import { chooseTokenAmount, planTokenSend } from "../plan/token-send.js";
import type { RpcManager } from "../rpc/manager.js";
import { erc20TransferData } from "../tokens/erc20.js";
import { explainReservation, minusReserved, type Reservations } from "./reservations.js";
import type { EthereumSession } from "./session.js";
import { findToken } from "./token-list.js";

/** For want of an estimate. */
const GAS_FALLBACK_ETH_TO_CONTRACT = 100_000n;
const GAS_FALLBACK_TOKEN_TRANSFER = 120_000n;

export interface Payment {
  from: string;
  fields: Omit<TransactionFields, "gasLimit">;
  reserved: Reservations;
  /** Null for all there is. */
  amountAtomic: bigint | null;
}

export type PaymentPlan = Exclude<EthTxPlan, { type: "call" }>;

export async function planEther(
  { manager }: EthereumSession,
  { from, fields, reserved, amountAtomic }: Payment,
): Promise<PaymentPlan> {
  const [balance, gasLimit] = await Promise.all([
    manager.request("eth_getBalance", [from, "latest"]),
    chooseEtherGas(manager, from, fields.to),
  ]);
  const balanceWei = minusReserved(hexToBigInt(balance), reserved.ethWei);
  const sweep = amountAtomic === null;
  try {
    return planEthSend({ ...fields, gasLimit, balanceWei, amountWei: amountAtomic ?? 0n, sweep });
  } catch (error) {
    throw explainReservation(error, { reservedWei: reserved.ethWei });
  }
}

/** A contract may do something with what it gets. */
async function chooseEtherGas(manager: RpcManager, from: string, to: string): Promise<bigint> {
  const code = await manager.request("eth_getCode", [to, "latest"]).catch(() => "0x");
  if (typeof code !== "string" || code === "0x" || code === "0x0") return GAS_LIMIT_ETH_TRANSFER;
  // With so little, a refusal can't be for want of funds.
  const call = { from, to, value: "0x1" };
  return estimateGas(manager, call, GAS_FALLBACK_ETH_TO_CONTRACT);
}

export async function planToken(
  session: EthereumSession,
  { from, fields, reserved, amountAtomic: wanted }: Payment,
  tokenAddress: string,
): Promise<PaymentPlan> {
  const { manager } = session;
  const token = findToken(session, tokenAddress);
  const key = token.address.toLowerCase();
  const { ethWei, tokens } = await fetchBalances(manager.request, {
    owner: from,
    tokenAddresses: [token.address],
  });
  const balance = tokens.get(key) ?? null;
  if (balance === null) {
    throw new Error(`Could not read the ${token.symbol} balance — the contract did not answer`);
  }

  const reservedTokenAtomic = reserved.tokens.get(key) ?? 0n;
  try {
    const balanceAtomic = minusReserved(balance, reservedTokenAtomic);
    const amountAtomic = chooseTokenAmount({ token, amountAtomic: wanted, balanceAtomic });
    const data = erc20TransferData(fields.to, amountAtomic);
    const call = { from, to: token.address, data };
    return planTokenSend({
      ...fields,
      token,
      amountAtomic,
      gasLimit: await estimateGas(manager, call, GAS_FALLBACK_TOKEN_TRANSFER),
      ethBalanceWei: minusReserved(ethWei, reserved.ethWei),
      sweep: wanted === null,
    });
  } catch (error) {
    throw explainReservation(error, { reservedWei: reserved.ethWei, reservedTokenAtomic, token });
  }
}

async function estimateGas(
  manager: RpcManager,
  call: { from: string; to: string; value?: string; data?: string },
  fallback: bigint,
): Promise<bigint> {
  try {
    return padGasLimit(hexToBigInt(await manager.request("eth_estimateGas", [call])));
  } catch (error) {
    return gasLimitFromEstimateError(error, fallback);
  }
}
