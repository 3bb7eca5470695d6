/*
 * Opens a separate connection for one caller's questions, asks them once the handshake for the
 * given network is through, and closes the connection whether they succeed or fail.
 */
import type { BitcoinNetwork } from "../../../contract/records/bitcoin.js";
import type { ServerAddress } from "../../../contract/records/configuration.js";
import { type CreateConnection, ElectrumClient } from "./client.js";

export interface VisitOptions {
  network: BitcoinNetwork;
  /** The limit for connecting, and then for each request. */
  timeoutMs?: number;
  createConnection?: CreateConnection;
}

/** Connects to a server for a few requests. */
export async function visitServer<T>(
  server: ServerAddress,
  ask: (client: ElectrumClient) => Promise<T>,
  { network, timeoutMs = 6_000, createConnection }: VisitOptions,
): Promise<T> {
  const limits = { connectTimeoutMs: timeoutMs, requestTimeoutMs: timeoutMs };
  const client = new ElectrumClient({ ...server, ...limits, createConnection });
  try {
    await client.connect();
    await client.handshake(network);
    // Without the await, the finally block would close the client while the questions still wait
    // for their answers.
    return await ask(client);
  } finally {
    client.close();
  }
}
