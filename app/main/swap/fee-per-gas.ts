import { getConfig } from "../config/config.js";
import { RpcClient, type RpcRequest } from "../ethereum-rpc/client.js";
import { asRecord } from "./read-values.js";

/** Quotes wait for the public node's answer. */
const TIMEOUT_MS = 8_000;

/** The latest block's base fee and the suggested tip, in wei. 0 if the base fee can't be read. */
export async function readFeePerGasWei(endpoint: { request: RpcRequest }): Promise<number> {
  const [baseFee, tip] = await Promise.all([
    readBaseFeeWei(endpoint),
    endpoint.request("eth_maxPriorityFeePerGas").catch(() => null),
  ]);
  return baseFee > 0 ? baseFee + readHex(tip) : 0;
}

/** The least that the latest block charged per gas, or 0 if it can't be read. */
export async function readBaseFeeWei(endpoint: { request: RpcRequest }): Promise<number> {
  const block = await endpoint.request("eth_getBlockByNumber", ["latest", false]).catch(() => null);
  return readHex(asRecord(block).baseFeePerGas);
}

/** The same from the bridge's public node alone, for figures that are shown before any wallet is chosen. */
export async function readPublicFeePerGasWei(): Promise<number> {
  return readFeePerGasWei(new RpcClient(getConfig().ethRpcUrl.trim(), { timeoutMs: TIMEOUT_MS }));
}

function readHex(value: unknown): number {
  return typeof value === "string" && /^0x[0-9a-f]+$/i.test(value) ? Number(value) : 0;
}
