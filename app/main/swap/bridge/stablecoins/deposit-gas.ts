// A rough figure for what a deposit on Ethereum costs on top of its amount. A node can't estimate the gas
// before the user holds the tokens and has approved the router, so the gas units come from measurement.
import { fetchWhole } from "../../../../contract/fetch-whole.js";
import { getConfig } from "../../../config/config.js";
import { readFeePerGasWei } from "../../fee-per-gas.js";
import { createHeldAnswer } from "../../held-answer.js";
import { asRecord } from "../../read-values.js";

const GAS_TTL_MS = 60_000;
const GAS_TIMEOUT_MS = 8_000;
const WEI_PER_ETH = 1e18;

const REQUESTS = [
  { jsonrpc: "2.0", id: 1, method: "eth_getBlockByNumber", params: ["latest", false] },
  { jsonrpc: "2.0", id: 2, method: "eth_maxPriorityFeePerGas", params: [] },
];

interface GasOptions {
  fetchImpl?: typeof fetch;
  now?: () => number;
}

/** In ETH; 0 when unknown. Never rejects. */
export function createDepositGas({ fetchImpl, now }: GasOptions = {}): () => Promise<number> {
  const feePerGas = createHeldAnswer(async () => {
    const request = {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(REQUESTS),
    };
    const limits = { timeoutMs: GAS_TIMEOUT_MS, fetchImpl };
    const answer = await fetchWhole(getConfig().ethRpcUrl.trim(), limits, request);
    return { value: readAnswers(await answer.json()), lifeMs: GAS_TTL_MS };
  }, now);

  return async function depositGasEstimateEth() {
    const units = depositGasUnits();
    if (units === 0 || !getConfig().ethRpcUrl.trim()) return 0;
    return ((await feePerGas.get().catch(() => 0)) * units) / WEI_PER_ETH;
  };
}

function depositGasUnits(): number {
  const units = Number(process.env.QUSD_BRIDGE_GAS_UNITS || getConfig().qusdBridgeGasUnits);
  return Number.isFinite(units) && units > 0 ? units : 0;
}

function readAnswers(answers: unknown): number {
  const resultOf = (wanted: number) =>
    Array.isArray(answers)
      ? answers.map(asRecord).find(({ id }) => Number(id) === wanted)?.result
      : undefined;
  return readFeePerGasWei(resultOf(1), resultOf(2));
}
