// Runs the stand-in for Zano's wallet program as the application does: from a folder of its own.
import { type ChildProcess, spawn } from "node:child_process";
import { createHash, createHmac, randomBytes } from "node:crypto";
import { once } from "node:events";
import { copyFileSync, mkdtempSync, rmSync } from "node:fs";
import { request as httpRequest, type IncomingMessage } from "node:http";
import { connect, createServer, type AddressInfo } from "node:net";
import os from "node:os";
import path from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { CreatedWallet, ZanoNetwork } from "../../peers/zano-network.js";

/**
 * The server gets this secret on its command line and `makeToken` signs with it by default, so the
 * two must agree.
 */
const SECRET = "ab".repeat(32);
const ORIGIN = "chrome-extension://akcgnllhhhkcpmlenfpicmcpgfpindlb";

/**
 * Programs stay in this set after they end. Killing an ended one does nothing.
 */
const programs = new Set<ChildProcess>();

/** Holds a copy of the program and, in `wallets`, the wallets. Removing it ends the programs that still run there. */
export function makeFolder(network: ZanoNetwork) {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zano-peers-"));
  copyFileSync(network.program, path.join(folder, "simplewallet"));
  function remove(): void {
    // The programs run from this folder and may still write to it, so they are killed before it is
    // deleted. The path of the executable tells which ones belong here.
    for (const program of programs) {
      if (program.spawnfile.startsWith(folder)) program.kill("SIGKILL");
    }
    rmSync(folder, { recursive: true, force: true });
  }
  return { folder, remove };
}

/**
 * Starts the program and hands it all of its input at once. `stdout()` reads what was printed so
 * far, which helps with a server that keeps running, while `ended` resolves with the whole output.
 */
export function run(network: ZanoNetwork, folder: string, args: string[], stdin = "") {
  const env = { ...process.env, ...network.env };
  // The folder is also the working directory, so relative paths in `args` lead into it.
  const child = spawn(path.join(folder, "simplewallet"), args, { cwd: folder, env });
  programs.add(child);
  const chunks = { stdout: "", stderr: "" };
  child.stdout.on("data", (data: Buffer) => (chunks.stdout += data.toString()));
  child.stderr.on("data", (data: Buffer) => (chunks.stderr += data.toString()));
  // A program that ends at once leaves its input unread.
  child.stdin.on("error", () => undefined);
  child.stdin.end(stdin);
  // "close" comes after the output streams have ended, unlike "exit", so no output is missing from
  // the copy made here.
  const ended = once(child, "close").then(([exitCode, signal]) => ({
    ...chunks,
    exitCode: exitCode as number | null,
    signal: signal as NodeJS.Signals | null,
  }));
  return { child, stdout: () => chunks.stdout, ended };
}

export async function findFreePort(): Promise<number> {
  // Port 0 lets the system choose a free port.
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  // The port must be released before its number is returned, or the program couldn't bind to it.
  await once(server.close(), "close");
  return port;
}

/** Even a busy program accepts connections. */
async function isOpen(port: number): Promise<boolean> {
  const socket = connect(port, "127.0.0.1");
  // `once` rejects when the socket reports an error, so a refused connection gives false instead
  // of throwing.
  const opened = await once(socket, "connect").then(
    () => true,
    () => false,
  );
  socket.destroy();
  return opened;
}

const encode = (data: string | Buffer) => Buffer.from(data as string).toString("base64");

/**
 * Builds an HS256 token that is bound to one body by its hash. `claims` come last and override the
 * defaults; one that is undefined disappears in the JSON, so `{ exp: undefined }` gives a token
 * without expiry. The random salt makes each token different, which matters because the server
 * refuses a salt that it has seen.
 */
export function makeToken(body: string, claims: object = {}, secret = SECRET): string {
  const payload = {
    body_hash: createHash("sha256").update(body).digest("hex"),
    user: "zano_extension",
    salt: randomBytes(32).toString("hex"),
    exp: Math.floor(Date.now() / 1000) + 60,
    ...claims,
  };
  const parts = [{ alg: "HS256", typ: "JWT" }, payload].map((part) => encode(JSON.stringify(part)));
  // The padding is removed before signing, because the signature must cover exactly the text that
  // is sent.
  const signed = parts.join(".").replaceAll("=", "");
  const signature = encode(createHmac("sha256", secret).update(signed).digest());
  return `${signed}.${signature.replaceAll("=", "")}`;
}

export interface Answer {
  status: number;
  type: string | undefined;
  text: string;
}

/** Sends one request with exactly these headers. Throws when the connection breaks or after `timeoutMs`. */
export async function post(
  port: number,
  body: string,
  headers: Record<string, string>,
  timeoutMs = 10_000,
): Promise<Answer> {
  const signal = AbortSignal.timeout(timeoutMs);
  // Without an agent, each request gets a connection of its own, so none depends on the state that
  // an earlier one left behind.
  const options = { port, path: "/json_rpc", method: "POST", headers, signal, agent: false };
  const request = httpRequest({ host: "127.0.0.1", ...options });
  request.end(body);
  // The signal is given here as well, so that the wait ends with the request's time limit.
  const [response] = (await once(request, "response", { signal })) as [IncomingMessage];
  const chunks = (await response.toArray()) as Buffer[];
  const { statusCode, headers: answered } = response;
  return {
    status: statusCode!,
    type: answered["content-type"],
    text: Buffer.concat(chunks).toString(),
  };
}

/**
 * The headers fit only this body and only one request, so make new ones for each.
 */
export const allowedHeaders = (body: string) => ({
  Origin: ORIGIN,
  "Zano-Access-Token": makeToken(body),
});

/** Starts the program as a server, as the application does, and waits until its port is open. */
export async function serve(
  network: ZanoNetwork,
  folder: string,
  wallet: CreatedWallet,
  options: string[] = [],
) {
  const port = await findFreePort();
  const args = [
    `--wallet-file=${wallet.file}`,
    "--rpc-bind-ip=127.0.0.1",
    `--rpc-bind-port=${port}`,
    `--daemon-address=${network.nodeAddress}`,
    "--set-timeout=30000",
    "--log-level=2",
    `--jwt-secret=${SECRET}`,
    ...options,
  ];
  // The program reads the wallet's password from its input, so it doesn't appear among the
  // arguments.
  const program = run(network, folder, args, `${wallet.password}\n`);

  async function send(body: string, timeoutMs?: number) {
    return post(port, body, allowedHeaders(body), timeoutMs);
  }

  /** Returns the call's result, or throws with the program's message. */
  async function call<T = Record<string, unknown>>(
    method: string,
    params: object = {},
    timeoutMs?: number,
  ): Promise<T> {
    const body = JSON.stringify({ jsonrpc: "2.0", id: 0, method, params });
    const { text } = await send(body, timeoutMs);
    const reply = JSON.parse(text) as { result: T; error?: { message: string } };
    // A refusal is part of the reply's body, so it has to be turned into an exception here. Use
    // `send` to look at the refusal itself.
    if (reply.error) throw new Error(reply.error.message);
    return reply.result;
  }

  /** Resolves when the wallet has read every block. */
  async function synced(): Promise<void> {
    for (;;) {
      const { current_height } = await call("get_wallet_info");
      // Heights start at 0, so with 31 blocks the newest one has height 30. The network's height
      // is read anew each time, which also covers blocks that are added during the wait.
      if (current_height === network.height() - 1) return;
      await sleep(10);
    }
  }

  // The wait also stops when the program has exited, for instance over a bad option, as its port
  // would never open.
  while (program.child.exitCode === null && !(await isOpen(port))) await sleep(10);
  return { ...program, port, send, call, synced };
}
