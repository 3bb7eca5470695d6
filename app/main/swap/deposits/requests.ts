import { handle } from "../../handle.js";
import { GAS_FALLBACK_APPROVE, GAS_FALLBACK_DEPOSIT } from "./gas-budgets.js";
import { createReadNode } from "./read-node.js";

const BRIDGE_WORST_CASE_GAS = 2 * GAS_FALLBACK_APPROVE + GAS_FALLBACK_DEPOSIT;

const node = createReadNode();

handle("bridge:gasEstimate", async () => {
  const feePerGas = BigInt(Math.ceil(await node.feePerGasWei().catch(() => 0)));
  return {
    ok: true,
    costWei: String(feePerGas * BigInt(BRIDGE_WORST_CASE_GAS)),
    gasLimit: String(BRIDGE_WORST_CASE_GAS),
  };
});
