import { handle } from "../../handle.js";
import { readPublicFeePerGasWei } from "../fee-per-gas.js";
import { GAS_FALLBACK_APPROVE, GAS_FALLBACK_DEPOSIT } from "./gas-budgets.js";

const BRIDGE_WORST_CASE_GAS = 2 * GAS_FALLBACK_APPROVE + GAS_FALLBACK_DEPOSIT;

handle("bridge:gasEstimate", async () => {
  const feePerGas = BigInt(Math.ceil(await readPublicFeePerGasWei().catch(() => 0)));
  return {
    ok: true,
    costWei: String(feePerGas * BigInt(BRIDGE_WORST_CASE_GAS)),
    gasLimit: String(BRIDGE_WORST_CASE_GAS),
  };
});
