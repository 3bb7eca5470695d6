// The connection from the wallet program to its node. The program reads the chain in passes. During a pass it
// answers no calls, and if it is ended then, it loses what it has read. Cutting this connection ends a pass at
// once and loses nothing.
import http from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { createFetchedHeight } from "./fetched-height.js";
import { createNodeRoute } from "./node-route.js";

export interface NodeLink {
  /** The address that the program is given for its node: host and port. */
  readonly address: string;
  /** Refuses every request, including pending ones. */
  cut(): void;
  /** Lets the program's requests through again. */
  join(): void;
  /** Holds back new blocks until the work is done, but lets everything else through. */
  holdBlocks<T>(work: () => Promise<T>): Promise<T>;
  /** Closes the connection for good. */
  close(): void;
  /** The height up to which the program has fetched blocks in this pass; null before the first ones. */
  readHeight(): number | null;
}

const BLOCKS_PATH = "/getblocks.bin";
/** A new or restored wallet first fetches the list of all blocks before its own, which takes a while, too. */
const READING_PATHS = [BLOCKS_PATH, "/gethashes.bin"];
/** After this long without a byte, the node is asked whether it is still there. */
const SILENCE_MS = 10_000;
/** After this many silences in a row, the reply counts as lost even if the node still answers that question. */
const MAX_SILENCES = 6;
/**
 * How long requests are refused once the node is dead. The program retries at once, and would wait for it four
 * times in a row.
 */
const REST_MS = 10_000;

/**
 * The program sends a request in two parts, the second only once the first is acknowledged. Operating systems
 * delay that by 40 ms, except on a new connection. With this header, the program opens a new one for each
 * request.
 */
const ONE_REQUEST = { connection: "close" };

/** Takes a node's address as the user enters it. */
export async function createNodeLink(
  daemonAddress: string,
  { silenceMs = SILENCE_MS } = {},
): Promise<NodeLink> {
  const route = createNodeRoute(daemonAddress);
  const underWay = new Set<() => void>();
  let isCut = false;
  /** How many callers are holding back new blocks. */
  let holds = 0;
  /** As `performance.now()` gives it, because the clock may be set back as soon as the computer is online again. */
  let restsUntil = 0;
  let height: number | null = null;

  const server = http.createServer({ requestTimeout: 0 }, (request, response) => {
    // Sends an answer, because a broken connection would make the program's next pass fail as well.
    const refuse = () => {
      if (response.writableEnded) return;
      if (response.headersSent) response.destroy();
      else response.writeHead(503, ONE_REQUEST).end();
    };
    if (isCut || performance.now() < restsUntil) return refuse();
    if (holds > 0 && READING_PATHS.includes(request.url!)) return refuse();
    underWay.add(refuse);
    response.once("close", () => underWay.delete(refuse));
    forward(request, response).catch(refuse);
  });
  // Disables the timeout of idle connections, for the same reason.
  server.keepAliveTimeout = 0;
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(0, "127.0.0.1", resolve);
  });

  async function forward(
    request: http.IncomingMessage,
    response: http.ServerResponse,
  ): Promise<void> {
    const { method, headers, url: path = "/" } = request;
    const forwarded = await route.request(path, { method, headers });
    if (response.writableEnded) return void forwarded.destroy();
    let silences = 0;
    async function noteSilence(): Promise<void> {
      // The program itself may be slow to read.
      if (!response.writableNeedDrain) silences += 1;
      const isAlive = silences < MAX_SILENCES && (await doesAnswer());
      // The reply may have continued meanwhile.
      if (isAlive || silences === 0 || response.writableEnded) silence.refresh();
      else rest();
    }
    // A request reports its own timeout only once.
    const silence = setTimeout(() => void noteSilence(), silenceMs);
    response.once("close", () => {
      clearTimeout(silence);
      forwarded.destroy();
    });
    const reply = await sendBody(request, forwarded);
    reply.on("data", () => {
      silences = 0;
      silence.refresh();
    });
    response.writeHead(reply.statusCode!, { ...reply.headers, ...ONE_REQUEST });
    if (path === BLOCKS_PATH) noteHeight(reply);
    await pipeline(reply, response);
  }

  async function doesAnswer(): Promise<boolean> {
    const question = await route.request("/get_height", { timeout: silenceMs });
    question.on("timeout", () => question.destroy());
    return sendBody(Readable.from([]), question).then(
      (reply) => Boolean(reply.resume()),
      () => false,
    );
  }

  function noteHeight(reply: http.IncomingMessage): void {
    const fetched = createFetchedHeight();
    reply.on("data", (chunk: Buffer) => fetched.pass(chunk));
    reply.once("end", () => {
      if (!isCut) height = fetched.read() ?? height;
    });
  }

  function refuseAll(): void {
    for (const refuse of underWay) refuse();
  }

  function rest(): void {
    restsUntil = performance.now() + REST_MS;
    refuseAll();
  }

  function cut(): void {
    isCut = true;
    height = null;
    refuseAll();
    route.disconnect();
  }

  return {
    address: `127.0.0.1:${(server.address() as AddressInfo).port}`,
    cut,
    join() {
      isCut = false;
      restsUntil = 0;
    },
    async holdBlocks(work) {
      holds += 1;
      try {
        return await work();
      } finally {
        holds -= 1;
      }
    },
    close() {
      cut();
      server.close();
      server.closeAllConnections();
    },
    readHeight: () => height,
  };
}

/** Resolves to the reply once its head has arrived, while the body is still on its way. */
function sendBody(body: Readable, request: http.ClientRequest): Promise<http.IncomingMessage> {
  return new Promise((resolve, reject) => {
    request.once("response", resolve).on("error", reject);
    body.pipe(request);
  });
}
