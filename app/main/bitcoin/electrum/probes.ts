// Finds out which servers answer, and how fast.
import type { ServerAddress } from "../../../contract/records/configuration.js";
import { type VisitOptions, visitServer } from "./visit.js";

interface ProbeResult {
  server: ServerAddress;
  /** From the start of the connection to the answer to the handshake. */
  latencyMs: number;
  version: string[];
}

async function probeServer(server: ServerAddress, options?: VisitOptions): Promise<ProbeResult> {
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

/** Returns the servers that answer, fastest first. Waits for the slowest. */
export async function rankServers(
  servers: readonly ServerAddress[],
  options: VisitOptions = {},
): Promise<ProbeResult[]> {
  const probes = await Promise.allSettled(servers.map((server) => probeServer(server, options)));
  return sortByLatency(
    probes.flatMap((probe) => (probe.status === "fulfilled" ? [probe.value] : [])),
  );
}

/** Returns the servers that answer first, fastest first. A dead one doesn't delay the others. */
export async function raceServers(
  servers: readonly ServerAddress[],
  { graceMs = 250, ...options }: VisitOptions & { graceMs?: number } = {},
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
