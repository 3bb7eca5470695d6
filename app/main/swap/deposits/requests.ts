/*
 * Prices a fixed gas total at the current public fee.
 */
import { handle } from "../../handle.js";
import { readPublicFeePerGasWei } from "../fee-per-gas.js";
import { GAS_USUAL_TOTAL } from "./gas-budgets.js";

handle("bridge:gasEstimate", async () => {
  // BigInt throws on fractions, hence the rounding up; a failed read gives a cost of "0".
  const feePerGas = BigInt(Math.ceil(await readPublicFeePerGasWei().catch(() => 0)));
  return {
    ok: true,
    costWei: String(feePerGas * BigInt(GAS_USUAL_TOTAL)),
    gasLimit: String(GAS_USUAL_TOTAL),
  };
});
