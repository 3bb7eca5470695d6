// Finds out which servers answer, and how fast.
import type { ServerAddress } from "../../../contract/records/configuration.js";
import { OtherNetworkError } from "./network-check.js";
import { type VisitOptions, visitServer } from "./visit.js";

interface ProbeResult {
  server: ServerAddress;
  /** From the start of the connection to the answer to the handshake. */
  latencyMs: number;
  version: string[];
}

async function probeServer(server: ServerAddress, options: VisitOptions): Promise<ProbeResult> {
  const started = performance.now();
  return visitServer(
    server,
    async ({ serverVersion }) => ({
      server,
      latencyMs: performance.now() - started,
      version: serverVersion!,
    }),
    options,
  );
}

/** Returns the servers that answer, fastest first, and those of other networks. Waits for the slowest. */
export async function rankServers(
  servers: readonly ServerAddress[],
  options: VisitOptions,
): Promise<{ reached: ProbeResult[]; ofOtherNetworks: ServerAddress[] }> {
  const reached: ProbeResult[] = [];
  const ofOtherNetworks: ServerAddress[] = [];
  await Promise.all(
    servers.map(async (server) => {
      try {
        reached.push(await probeServer(server, options));
      } catch (error) {
        if (error instanceof OtherNetworkError) ofOtherNetworks.push(server);
      }
    }),
  );
  return { reached: sortByLatency(reached), ofOtherNetworks };
}

/** Returns the servers that answer first, fastest first. A dead one doesn't delay the others. */
export async function raceServers(
  servers: readonly ServerAddress[],
  { graceMs = 250, ...options }: VisitOptions & { graceMs?: number },
): Promise<ProbeResult[]> {
  const answered: ProbeResult[] = [];
  await new Promise<void>((resolve) => {
    let grace: NodeJS.Timeout | undefined;
    const probes = servers.map(async (server) => {
      answered.push(await probeServer(server, options));
      grace ??= setTimeout(resolve, graceMs);
    });
    void Promise.allSettled(probes).then(() => {
      clearTimeout(grace);
      resolve();
    });
  });
  return sortByLatency(answered);
}

function sortByLatency(results: readonly ProbeResult[]): ProbeResult[] {
  return results.toSorted((one, other) => one.latencyMs - other.latencyMs);
}
