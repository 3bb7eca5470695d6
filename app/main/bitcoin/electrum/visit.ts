import type { ServerAddress } from "../../../contract/records/configuration.js";
import { type CreateConnection, ElectrumClient } from "./client.js";

export interface VisitOptions {
  /** The limit for connecting, and then for each request. */
  timeoutMs?: number;
  createConnection?: CreateConnection;
}

/** Connects to a server for a few requests. */
export async function visitServer<T>(
  server: ServerAddress,
  ask: (client: ElectrumClient) => Promise<T>,
  { timeoutMs = 6_000, createConnection }: VisitOptions = {},
): Promise<T> {
  const limits = { connectTimeoutMs: timeoutMs, requestTimeoutMs: timeoutMs };
  const client = new ElectrumClient({ ...server, ...limits, createConnection });
  try {
    await client.connect();
    await client.handshake();
    return await ask(client);
  } finally {
    client.close();
  }
}
