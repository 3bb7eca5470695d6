// The connection from a wallet program to its node. The program reads the chain in passes. During a pass it
// answers no calls, and if it is ended then, it loses what it has read. Putting off its requests ends a pass and loses
// nothing.
import http from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { type BlocksReply, createReplyReader, reachedHeight } from "./blocks-reply.js";

/** The way to the node, which may use TLS. */
export interface NodeRoute {
  /** Starts a request, which the caller has to end. */
  request(path: string, options: http.RequestOptions): Promise<http.ClientRequest>;
  /** Closes all connections; a new request opens new ones. */
  disconnect(): void;
}

/** How a network's wallet program and nodes talk to each other. */
export interface LinkManners {
  /** The replies to this path bring new blocks. */
  blocksPath: string;
  /** Requests to these paths are put off while the application has a call to make. */
  readingPaths: readonly string[];
  /** A small request that shows whether a silent node is still there. */
  livenessPath: string;
  /** The reply that makes the program ask again later; its body is binary. */
  putOff(path: string): { status: number; body?: Buffer };
  /** Whether the program does better with one connection for all its requests than with a new one for each. */
  keepsConnection: boolean;
  /**
   * If present, each reply is fetched to its end before the program sees any of it. Until then its request can still be put
   * off: because this returns false, because the application has a call to make, or because the node breaks off. Throws if
   * the reply can't be the node's.
   */
  mayPass?(path: string, request: Buffer, reply: WholeReply): boolean;
}

export interface WholeReply {
  body: Buffer;
  /** Empty unless the request's path is one of `readingPaths`. */
  fields: BlocksReply;
}

export interface NodeLink {
  /** The address that the program is given for its node: host and port. */
  readonly address: string;
  /** Puts off every request, including pending ones. */
  cut(): void;
  /** Lets the program's requests through again. */
  join(): void;
  /** Holds back new blocks until the work is done, but lets everything else through. */
  holdBlocks<T>(work: () => Promise<T>): Promise<T>;
  /** Closes the connection for good. */
  close(): void;
  /** The height up to which the program has fetched blocks since the last cut; null before the first ones. */
  readHeight(): number | null;
  /** Whether the node has left the last requests unanswered. */
  isNodeSilent(): boolean;
}

interface FetchedReply extends WholeReply {
  status: number;
  headers: http.OutgoingHttpHeaders;
}

/** After this long without a byte, the node is asked whether it is still there. */
const SILENCE_MS = 10_000;
/** After this many silences in a row, the reply counts as lost even if the node still answers that question. */
const MAX_SILENCES = 6;
/**
 * How long requests are put off once the node is dead. The program retries at once, and would wait for it four
 * times in a row.
 */
const REST_MS = 10_000;
/** A single request can fail on a good node. */
const SILENT_FAILURES = 2;
/** Several times as much as the largest replies have. */
const MAX_REPLY_BYTES = 256 * 1024 * 1024;
/** These headers describe one connection, and the program has another one than the node. */
const CONNECTION_HEADERS = ["connection", "keep-alive", "transfer-encoding"];

export async function createNodeLink(
  route: NodeRoute,
  manners: LinkManners,
  { silenceMs = SILENCE_MS, maxReplyBytes = MAX_REPLY_BYTES } = {},
): Promise<NodeLink> {
  /** The pending requests: how to put each off, and its path. */
  const underWay = new Map<() => void, string>();
  let isCut = false;
  /** How many callers are holding back new blocks. */
  let holds = 0;
  /** As `performance.now()` gives it, because the clock may be set back as soon as the computer is online again. */
  let restsUntil = 0;
  let height: number | null = null;
  /** How many requests in a row have failed. */
  let failures = 0;
  /**
   * The last reply that brings blocks. It goes on arriving if its request is put off for a call, until the program asks the
   * same again: on a slow connection, frequent calls would keep the wallet from ever reading on.
   */
  let kept: { question: Buffer; reply: Promise<FetchedReply> } | null = null;
  const ownHeaders = manners.keepsConnection ? {} : { connection: "close" };

  const server = http.createServer({ requestTimeout: 0 }, (request, response) => {
    const path = request.url!;
    // Sends an answer, because a broken connection would make the program's next pass fail as well.
    const putOff = () => {
      if (response.writableEnded) return;
      if (response.headersSent) return void response.destroy();
      const { status, body } = manners.putOff(path);
      const type = body && { "content-type": "application/octet-stream" };
      const length = { "content-length": body?.length ?? 0 };
      response.writeHead(status, { ...ownHeaders, ...type, ...length }).end(body);
    };
    if (isCut || performance.now() < restsUntil) return putOff();
    if (holds > 0 && manners.readingPaths.includes(path)) return putOff();
    underWay.set(putOff, path);
    response.once("close", () => underWay.delete(putOff));
    forward(request, response).then(
      (hasPassed) => hasPassed || putOff(),
      () => {
        if (!isOver(response)) failures += 1;
        putOff();
      },
    );
  });
  // Disables the timeout of idle connections, for the same reason.
  server.keepAliveTimeout = 0;
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject).listen(0, "127.0.0.1", resolve);
  });

  /** Resolves to false if the program may not see the reply. */
  async function forward(
    request: http.IncomingMessage,
    response: http.ServerResponse,
  ): Promise<boolean> {
    const path = request.url!;
    const question = await buffer(request);
    if (!manners.mayPass) {
      const reply = await ask(request, response, question);
      const reader = readFields(path, reply);
      reply.once("end", () => noteHeight(path, reader.read()));
      response.writeHead(reply.statusCode!, { ...reply.headers, ...ownHeaders });
      await pipeline(reply, response);
      failures = 0;
      return true;
    }

    const isBlocks = path === manners.blocksPath;
    const reply = await (isBlocks ? fetchBlocks : fetchWhole)(request, response, question);
    if (isOver(response)) return true;
    if (isBlocks) kept = null;
    const mayPass = manners.mayPass(path, question, reply);
    failures = 0;
    if (!mayPass) return false;
    noteHeight(path, reply.fields);
    response.writeHead(reply.status, reply.headers).end(reply.body);
    return true;
  }

  function fetchBlocks(...asked: Parameters<typeof fetchWhole>): Promise<FetchedReply> {
    const question = asked[2];
    if (kept?.question.equals(question)) return kept.reply;
    const reply = fetchWhole(...asked);
    reply.catch(() => (kept = null));
    kept = { question, reply };
    return reply;
  }

  async function fetchWhole(
    request: http.IncomingMessage,
    response: http.ServerResponse,
    question: Buffer,
  ): Promise<FetchedReply> {
    const reply = await ask(request, response, question);
    const reader = readFields(request.url!, reply);
    const body = await readWhole(reply, maxReplyBytes);
    const headers: http.OutgoingHttpHeaders = { ...reply.headers, "content-length": body.length };
    for (const name of CONNECTION_HEADERS) delete headers[name];
    return { status: reply.statusCode!, headers, body, fields: reader.read() };
  }

  /** Resolves to the reply once its head has arrived, and breaks it off if the node dies meanwhile. */
  async function ask(
    { method, headers, url }: http.IncomingMessage,
    response: http.ServerResponse,
    question: Buffer,
  ): Promise<http.IncomingMessage> {
    const path = url!;
    const forwarded = await route.request(path, { method, headers });
    const outlivesResponse = manners.mayPass && path === manners.blocksPath;
    if (isOver(response) && !outlivesResponse) forwarded.destroy();
    let silences = 0;
    async function noteSilence(): Promise<void> {
      // The program itself may be slow to read.
      if (!response.writableNeedDrain) silences += 1;
      const isAlive = silences < MAX_SILENCES && (await doesAnswer());
      if (forwarded.closed) return;
      // On a connection that has died, the reply never comes. The program asks again on a new one.
      const isLost = forwarded.reusedSocket || failures >= SILENT_FAILURES;
      const mayAskAgain = manners.keepsConnection && manners.readingPaths.includes(path);
      if (isAlive && silences > 0 && isLost && mayAskAgain) {
        failures = 0;
        forwarded.destroy(new Error("The node has been away."));
        return;
      }
      // The reply may have continued meanwhile.
      if (isAlive || silences === 0) silence.refresh();
      else rest();
    }
    // A request reports its own timeout only once.
    const silence = setTimeout(() => void noteSilence(), silenceMs);
    forwarded.once("close", () => clearTimeout(silence));
    if (!outlivesResponse) response.once("close", () => forwarded.destroy());
    const reply = await send(forwarded, question);
    return reply.on("data", () => {
      silences = 0;
      silence.refresh();
    });
  }

  function readFields(path: string, reply: http.IncomingMessage) {
    const reader = createReplyReader();
    if (manners.readingPaths.includes(path)) {
      reply.on("data", (chunk: Buffer) => reader.pass(chunk));
    }
    return reader;
  }

  function noteHeight(path: string, fields: BlocksReply): void {
    if (path === manners.blocksPath && !isCut) height = reachedHeight(fields) ?? height;
  }

  async function doesAnswer(): Promise<boolean> {
    const question = await route.request(manners.livenessPath, { timeout: silenceMs });
    question.on("timeout", () => question.destroy());
    return send(question).then(
      (reply) => Boolean(reply.resume()),
      () => false,
    );
  }

  function putOffPending(paths?: readonly string[]): void {
    for (const [putOff, path] of underWay) if (!paths || paths.includes(path)) putOff();
  }

  function rest(): void {
    restsUntil = performance.now() + REST_MS;
    failures = SILENT_FAILURES;
    putOffPending();
    route.disconnect();
  }

  function cut(): void {
    isCut = true;
    height = null;
    kept = null;
    putOffPending();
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
      if (manners.mayPass) putOffPending(manners.readingPaths);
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
    isNodeSilent: () => failures >= SILENT_FAILURES,
  };
}

/** Whether the program has its reply, or waits for none any more. */
const isOver = (response: http.ServerResponse) => response.writableEnded || response.destroyed;

/** Resolves to the reply once its head has arrived, while the body is still on its way. */
function send(request: http.ClientRequest, body?: Buffer): Promise<http.IncomingMessage> {
  return new Promise((resolve, reject) => {
    request.once("response", resolve).on("error", reject).end(body);
  });
}

async function readWhole(reply: http.IncomingMessage, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of reply as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > maxBytes) throw new Error("The node's reply is too large.");
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
