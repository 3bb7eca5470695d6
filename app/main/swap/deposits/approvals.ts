import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { callForNumber, token as tokenContract } from "./contracts.js";
import type { PreparedDeposit } from "./prepare-deposit.js";

/** How much of the token the router may take from the account. */
export async function readAllowance(
  request: RpcRequest,
  { token, account, routerContract }: PreparedDeposit,
): Promise<bigint> {
  const input = tokenContract.allowance.encodeInput({ owner: account, spender: routerContract });
  const allowance = await callForNumber(request, token.address, input);
  if (allowance !== null) return allowance;
  throw new Error(`The ${token.symbol} allowance can't be read from the Ethereum network.`);
}

/** The allowances to set, in order. The last one is exactly the amount, never more. */
export function approvalPlan(
  allowance: bigint,
  { amountUnits, token }: Pick<PreparedDeposit, "amountUnits" | "token">,
): bigint[] {
  if (allowance >= amountUnits) return [];
  return allowance > 0n && token.needsZeroReset ? [0n, amountUnits] : [amountUnits];
}
