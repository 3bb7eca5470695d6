// Finds out which endpoints answer for the right chain, and how fast.
import { redactEndpoint } from "../redact-endpoint.js";
import { type ClientOptions, type RequestOptions, RpcClient, TransportError } from "./client.js";
import { hexToBigInt } from "./quantities.js";

export interface ProbeResult {
  url: string;
  /** From the request to its accepted answer. */
  latencyMs: number;
  chainId: number;
}

interface ProbeOptions extends ClientOptions, RequestOptions {
  expectChainId?: number;
}

interface RaceOptions extends ProbeOptions {
  graceMs?: number;
  onFirstAnswer?: (result: ProbeResult) => void;
}

export async function probeEndpoint(
  url: string,
  { expectChainId, timeoutMs = 6_000, isPatient, fetchImpl }: ProbeOptions = {},
): Promise<ProbeResult> {
  const client = new RpcClient(url, { fetchImpl });
  const started = performance.now();
  const chainId = Number(
    hexToBigInt(await client.request("eth_chainId", [], { timeoutMs, isPatient })),
  );
  if (expectChainId !== undefined && chainId !== expectChainId) {
    const host = redactEndpoint(url);
    throw new TransportError(`${host} serves chain ${chainId}, expected ${expectChainId}`);
  }
  return { url, latencyMs: Math.round(performance.now() - started), chainId };
}

/** Returns the endpoints that answer first, fastest first. A dead one doesn't delay the others. */
export async function raceEndpoints(
  urls: readonly string[],
  { graceMs = 250, onFirstAnswer, ...options }: RaceOptions = {},
): Promise<ProbeResult[]> {
  const answered: ProbeResult[] = [];
  await new Promise<void>((resolve) => {
    let grace: NodeJS.Timeout | undefined;
    const probes = urls.map(async (url) => {
      const result = await probeEndpoint(url, options);
      answered.push(result);
      if (grace) return;
      grace = setTimeout(resolve, graceMs);
      onFirstAnswer?.(result);
    });
    void Promise.allSettled(probes).then(() => {
      clearTimeout(grace);
      resolve();
    });
  });
  return answered.toSorted((one, other) => one.latencyMs - other.latencyMs);
}
