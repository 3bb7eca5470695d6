// WalletConnect's own client, which keeps an encrypted connection to an outside wallet through a relay. It is
// large, so it only loads when the user pairs a wallet.
import { type EventEmitter, once } from "node:events";
import { rmSync } from "node:fs";
import { chmod, mkdir, readdir, readFile, rm } from "node:fs/promises";
import path from "node:path";
import type { SignClient } from "@walletconnect/sign-client";
import { STABLECOIN_SITE_URL } from "../../../contract/build-settings.js";
import { getConfig } from "../../config/config.js";
import { getUserDataPaths } from "../../config/folders.js";
import { runUnreported } from "../../crash-reporter/unreported.js";
import { INVALID_TRANSACTION, LACKS_ETHER, shortLine } from "../../node-refusals.js";
import { withTimeLimit } from "../../time-limit.js";

export type Client = InstanceType<typeof SignClient>;
export type Session = ReturnType<Client["session"]["get"]>;
type Namespaces = Parameters<Client["connect"]>[0]["optionalNamespaces"];

/** The part of the client's WebSocket that its types don't show. */
interface RelaySocket extends EventEmitter {
  ping: () => void;
  terminate: () => void;
}

const RELAY_LIMIT_MS = 15_000;
const PONG_LIMIT_MS = 5000;
const END_LIMIT_MS = 5000;
/**
 * The codes with which a wallet reports that it didn't do what it was asked: the user's refusal, no permission
 * and an unsupported method (EIP-1193), and the user's refusals in WalletConnect's own codes.
 */
const REFUSALS = [4001, 4100, 4200, 5000, 5001, 5002];
/**
 * The same as lower-case phrases, since many wallets use other codes: no node accepted the transaction, it only
 * failed in a dry run, or the user refused.
 */
const REFUSING_WORDS = [
  ...INVALID_TRANSACTION,
  "gas required exceeds allowance",
  "user rejected",
  "user denied",
  "user declined",
  "rejected by user",
];
const USER_DISCONNECTED = { code: 6000, message: "User disconnected" };

/** Runs only once, because an open client writes to the store. */
let checking: Promise<void> | undefined;

/** What the outside wallet shows when it asks the user. */
const METADATA = {
  name: "Zuderud Eviduv",
  description: "Deposit USDT or USDC and receive qUSD on Zano.",
  url: STABLECOIN_SITE_URL,
  icons: [`${STABLECOIN_SITE_URL}/favicon.ico`],
};

/** "" in a build that can't pair wallets. */
export function getProjectId(): string {
  return (
    (process.env.WALLETCONNECT_PROJECT_ID ?? "").trim() || getConfig().walletconnectProjectId.trim()
  );
}

/** A folder that contains the sessions' keys. */
const getDatabase = () => path.join(getUserDataPaths().userData, "walletconnect.db");

/** The client restores the sessions of earlier runs. */
export async function openClient(): Promise<Client> {
  const database = getDatabase();
  await (checking ??= removeTornStore(database));
  await mkdir(database, { recursive: true, mode: 0o700 });
  await chmod(database, 0o700);
  return callClient(async () => {
    const { SignClient } = await import("@walletconnect/sign-client");
    return SignClient.init({
      relayUrl: getConfig().walletconnectRelayUrl,
      projectId: getProjectId(),
      metadata: METADATA,
      telemetryEnabled: false,
      logger: "silent",
      storageOptions: { database },
    });
  });
}

/** Only while no client is open. */
export function forgetEarlierSessions(): void {
  rmSync(getDatabase(), { recursive: true, force: true });
}

/**
 * A crash can leave a file of the store empty or truncated. The client then never opens again, or never hears
 * from its wallets.
 */
async function removeTornStore(database: string): Promise<void> {
  const entries = await readdir(database, { recursive: true, withFileTypes: true }).catch(() => []);
  const files = entries.filter((entry) => entry.isFile());
  const texts = files.map(({ parentPath, name }) => readFile(path.join(parentPath, name), "utf8"));
  if (!(await Promise.all(texts)).every(isJson)) await rm(database, { recursive: true });
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

/**
 * Wraps every call to the client: each error that it reports to its caller is also rejected a second time, in a
 * promise that nothing handles.
 */
export const callClient = <T>(call: () => T): T => runUnreported("walletconnect", call);

/** Only for a client with a session. Without one there is nothing to listen for, and the client stays offline. */
export async function reachRelay({ core: { relayer } }: Client): Promise<boolean> {
  if (relayer.connected) await closeIfDead(relayer.provider.connection);
  if (!relayer.connected) {
    const opening = callClient(() => relayer.transportOpen());
    await withTimeLimit(opening, RELAY_LIMIT_MS).catch(() => {});
  }
  return relayer.connected;
}

/**
 * When the network goes, the connection still looks open for up to 35 seconds. The client would take a request, try to
 * deliver it for a minute, and leave open whether the wallet got it.
 */
async function closeIfDead(connection: object): Promise<void> {
  const { socket } = connection as { socket: RelaySocket };
  const answer = once(socket, "pong");
  socket.ping();
  await withTimeLimit(answer, PONG_LIMIT_MS).catch(() => socket.terminate());
}

/** Without the time limit, the client would look for the relay for more than a minute. */
export function offerSession(client: Client, optionalNamespaces: Namespaces) {
  return withTimeLimit(
    callClient(() => client.connect({ optionalNamespaces })),
    RELAY_LIMIT_MS,
  );
}

/** Also works without a relay, although the wallet then still believes that it is connected. */
export async function endSession(client: Client, topic: string): Promise<void> {
  // This needs the stored session, so the session can't be deleted first.
  const telling = callClient(() => client.disconnect({ topic, reason: USER_DISCONNECTED }));
  await withTimeLimit(telling, END_LIMIT_MS).catch(() => {});
  await forgetSession(client, topic);
}

/** Otherwise the next start would restore the session. */
export async function forgetSession(client: Client, topic: string): Promise<void> {
  if (findSession(client, topic)) await client.session.delete(topic, USER_DISCONNECTED);
}

export function findSession({ session }: Client, topic?: string): Session | undefined {
  return session.getAll().find((stored) => stored.topic === topic);
}

export async function closeClient({ core }: Client): Promise<void> {
  core.heartbeat.stop();
  await callClient(() => core.relayer.transportClose());
}

interface Failure {
  /** Anything but a clear refusal leaves open whether the wallet did what it was asked. */
  isRefusal: boolean;
  /** The account can't pay the network fee. */
  lacksEther: boolean;
  /** For the log only: the wallet may pass on what a stranger's node has written. */
  said: string;
}

export function readFailure(error: unknown): Failure {
  const { code, message } = Object(error) as { code?: unknown; message?: unknown };
  const text = typeof message === "string" ? message : "";
  // Expired requests and lost connections are errors; a wallet's answer is a plain object.
  const isAnswer = !(error instanceof Error);
  const saysOneOf = (phrases: readonly string[]) =>
    phrases.some((phrase) => text.toLowerCase().includes(phrase));
  const isClear = REFUSALS.includes(Number(code)) || saysOneOf(REFUSING_WORDS);
  return {
    isRefusal: isAnswer && isClear,
    lacksEther: saysOneOf(LACKS_ETHER),
    said: shortLine(text),
  };
}
