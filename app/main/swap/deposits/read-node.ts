// Reads Ethereum for the bridge's deposits: through a public node of the main network, which never sees a
// signature. If it can't answer, the wallet's own endpoints are asked.
import { describeFetchFailure, fetchWhole } from "../../../contract/fetch-whole.js";
import { getConfig } from "../../config/config.js";
import { redactEndpoint } from "../../redact-endpoint.js";
import { withTimeLimit } from "../../time-limit.js";
import { readFeePerGasWei } from "../fee-per-gas.js";
import { asRecord, asText } from "../read-values.js";
import { readChainTime } from "./chain-time.js";
import type { BridgeTransaction } from "./signer.js";

const TIMEOUT_MS = 30_000;
/** The user is waiting, and other nodes report the time, too. */
const TIME_LIMIT_MS = 3_000;
/** JSON-RPC's code for a call that was executed and reverted. */
const EXECUTION_REVERTED = 3;

/** The Ethereum wallet's own endpoints on the main network. Its `RpcManager` has this shape. */
export interface OwnEndpoints {
  readonly endpoints: readonly string[];
  /** Tries one endpoint after the other. */
  request(method: string, params: readonly unknown[]): Promise<unknown>;
  requestTo(
    url: string,
    method: string,
    params: readonly unknown[],
    options: { timeoutMs: number },
  ): Promise<unknown>;
}

export interface ReadNodeOptions {
  /** Used when the read node can't answer. */
  ownEndpoints?: () => OwnEndpoints;
  fetchImpl?: typeof fetch;
}

export interface ReadNode {
  /** "" if none is configured. */
  getUrl(): string;
  /** Asks only the read node. */
  ethRpc(method: string, params: readonly unknown[]): Promise<unknown>;
  /** Falls back to the wallet's own endpoints, unless the call reverts. */
  ask(method: string, params: readonly unknown[]): Promise<unknown>;
  ethCall(call: Pick<BridgeTransaction, "to" | "data">): Promise<unknown>;
  /** Includes a margin for what changes until the transaction is mined. */
  estimateGas(transaction: BridgeTransaction): Promise<number>;
  /** 0 when it can't be read. */
  feePerGasWei(): Promise<number>;
  /** In epoch milliseconds, according to the latest block: the computer's clock can be wrong. */
  chainTime(): Promise<number>;
}

export function createReadNode({ ownEndpoints, fetchImpl }: ReadNodeOptions = {}): ReadNode {
  let lastId = 0;

  const getUrl = () => getConfig().ethRpcUrl.trim();

  const ethRpc: ReadNode["ethRpc"] = async (method, params) => {
    const url = getUrl();
    if (!url) throw new Error("No Ethereum RPC endpoint is configured.");
    const request: RequestInit = {
      method: "POST",
      headers: { Accept: "application/json", "Content-Type": "application/json" },
      body: JSON.stringify({ jsonrpc: "2.0", id: ++lastId, method, params }),
      redirect: "manual",
    };
    const limits = { timeoutMs: TIMEOUT_MS, fetchImpl };
    const response = await fetchWhole(url, limits, request).catch((error: unknown) => {
      const isTimeout = (error as Error).name === "TimeoutError";
      const reason = `Ethereum node unreachable: ${describeFetchFailure(error)}`;
      throw new Error(isTimeout ? "Ethereum node timed out." : reason);
    });
    const body = asRecord(await response.json().catch(() => null));
    const refusal = asText(asRecord(body.error).message) || asText(body.error);
    if (!response.ok) throw new Error(refusal || `Ethereum RPC error (HTTP ${response.status})`);
    if (body.error) {
      const { code: rpcCode, data } = asRecord(body.error);
      const error = new Error(refusal || "Ethereum RPC call failed");
      throw Object.assign(error, { code: "RPC_ERROR", rpcCode, data });
    }
    if (body.result === undefined) throw new Error("The Ethereum node's answer is not readable.");
    return body.result;
  };

  const ask: ReadNode["ask"] = async (method, params) => {
    try {
      return await ethRpc(method, params);
    } catch (error) {
      if (!ownEndpoints || isRevert(error)) throw error;
      return ownEndpoints()
        .request(method, params)
        .catch((other: unknown) => {
          throw isRevert(other) ? other : error;
        });
    }
  };

  return {
    getUrl,
    ethRpc,
    ask,
    ethCall: ({ to, data }) => ask("eth_call", [{ to, data }, "latest"]),
    async estimateGas({ from, to, data, value }) {
      const estimate = await ask("eth_estimateGas", [{ from, to, data, value }]);
      return Number((BigInt(estimate as string) * 125n) / 100n);
    },
    async feePerGasWei() {
      const [block, tip] = await Promise.all([
        ethRpc("eth_getBlockByNumber", ["latest", false]).catch(() => null),
        ethRpc("eth_maxPriorityFeePerGas", []).catch(() => null),
      ]);
      return readFeePerGasWei(block, tip);
    },
    async chainTime() {
      const latest = ["eth_getBlockByNumber", ["latest", false]] as const;
      const readNode = { url: getUrl(), answer: ethRpc(...latest) };
      const own = ownEndpoints?.();
      return readChainTime(await gatherAnswers(readNode, own, ...latest, TIME_LIMIT_MS));
    },
  };
}

export interface HostAnswer {
  /** Several endpoints on one host have only one vote. */
  host: string;
  answer: unknown;
}

/** The answer may still be pending. */
export interface NodeAnswer {
  url: string;
  answer: Promise<unknown>;
}

/** Sends the wallet's own endpoints the request that the read node got. Leaves out those that fail or take too long. */
export async function gatherAnswers(
  readNode: NodeAnswer,
  own: OwnEndpoints | undefined,
  method: string,
  params: readonly unknown[],
  timeoutMs: number,
): Promise<HostAnswer[]> {
  const ownAnswers = (own?.endpoints ?? []).map((url) => ({
    url,
    answer: own!.requestTo(url, method, params, { timeoutMs }),
  }));
  const answers = [readNode, ...ownAnswers].map(({ url, answer }) =>
    withTimeLimit(answer, timeoutMs).then(
      (answer) => [{ host: redactEndpoint(url), answer }],
      () => [],
    ),
  );
  return (await Promise.all(answers)).flat();
}

/**
 * Whether a node executed the call and it reverted, as it would on any other node. Other refusals, such as a
 * rate limit, don't count.
 */
export function isRevert(error: unknown): error is Error {
  const { code, rpcCode, message } = Object(error) as Record<string, unknown>;
  return (
    code === "RPC_ERROR" && (rpcCode === EXECUTION_REVERTED || /revert/i.test(String(message)))
  );
}
