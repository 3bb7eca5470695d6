// A rough figure for what a deposit on Ethereum costs on top of its amount. A node can't estimate the gas
// before the user holds the tokens and has approved the router, so the gas units come from measurement.
import { getConfig } from "../../../config/config.js";
import { createCachedAnswer } from "../../cached-answer.js";
import { readPublicFeePerGasWei } from "../../fee-per-gas.js";

const GAS_TTL_MS = 60_000;
const WEI_PER_ETH = 1e18;

/** In ETH; 0 when unknown. Never rejects. */
export function createDepositGas(now?: () => number): () => Promise<number> {
  const feePerGas = createCachedAnswer(async () => {
    const value = await readPublicFeePerGasWei();
    return { value, lifeMs: value > 0 ? GAS_TTL_MS : 0 };
  }, now);

  return async function depositGasEstimateEth() {
    const units = depositGasUnits();
    if (units === 0) return 0;
    return ((await feePerGas.get().catch(() => 0)) * units) / WEI_PER_ETH;
  };
}

function depositGasUnits(): number {
  const units = Number(process.env.QUSD_BRIDGE_GAS_UNITS || getConfig().qusdBridgeGasUnits);
  return Number.isFinite(units) && units > 0 ? units : 0;
}
