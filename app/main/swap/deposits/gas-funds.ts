// Checks whether the signing account can pay for all transactions of its deposit. The wallet checks them one at
// a time, and would refuse the deposit after the approval is already paid for.
import type { RpcRequest } from "../../ethereum-rpc/client.js";
import { readBaseFeeWei, readFeePerGasWei } from "../fee-per-gas.js";
import { DepositError } from "./deposit-error.js";
import { GAS_FALLBACK_APPROVE, GAS_FALLBACK_DEPOSIT } from "./gas-budgets.js";

const WEI_PER_ETH = 1e18;
/** No approval takes less. */
const LEAST_APPROVAL_GAS = 26_000;
/** The smallest figure to show: anything less would read as zero. */
const MIN_SHOWN_ETH = 0.0001;

/** Passes when the balance or the fee can't be read. */
export async function assertGasFunds(
  manager: { request: RpcRequest },
  account: string,
  approvals: number,
): Promise<void> {
  const [balance, feePerGas, baseFee] = await Promise.all([
    manager.request("eth_getBalance", [account, "latest"]).catch(() => null),
    readFeePerGasWei(manager),
    readBaseFeeWei(manager),
  ]);
  if (typeof balance !== "string" || !/^0x[0-9a-f]+$/i.test(balance)) return;
  const gas = approvals * GAS_FALLBACK_APPROVE + GAS_FALLBACK_DEPOSIT;
  const costWei = BigInt(Math.ceil(feePerGas)) * BigInt(gas);
  if (BigInt(balance) >= costWei) return;
  // Some outside wallets take the fee in tokens. Any other wallet refuses an approval that its ether can't pay for, so
  // nothing is lost.
  if (Number(balance) <= baseFee * LEAST_APPROVAL_GAS) return;
  throw new DepositError("ETH_INSUFFICIENT_GAS", describeGasShortage(costWei));
}

export function describeGasShortage(mostWei: bigint): string {
  const most = Math.max(Number(mostWei) / WEI_PER_ETH, MIN_SHOWN_ETH).toFixed(4);
  return `Not enough ETH to pay gas for the deposit — it can take up to ~${most} ETH across its transactions.`;
}
