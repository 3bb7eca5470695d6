// JSON-RPC over HTTP as Zano's programs speak it: their own layout of JSON, 64-bit integers, and HTTP status
// 404 for a malformed request or an unknown method.
import type { IncomingMessage, ServerResponse } from "node:http";

export interface Reply {
  status: number;
  type: string;
  body: string | Buffer;
}

export type RpcMethods = Record<string, (params: Record<string, unknown>) => unknown>;

/** A refusal that the caller gets as the reply's `error`. */
export class RpcError extends Error {
  constructor(
    readonly code: number,
    message: string,
  ) {
    super(message);
  }
}

export const invalidParams = () => new RpcError(-32602, "Invalid params");

/** Empty lists are left out, as the programs do. */
export function toEpeeJson(value: unknown, indent = ""): string {
  if (Array.isArray(value)) return `[${value.map((item) => toEpeeJson(item, indent)).join(",")}]`;
  if (typeof value === "bigint") return String(value);
  if (typeof value !== "object" || !value) return JSON.stringify(value).replaceAll("/", "\\/");
  const inner = `${indent}  `;
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined && !(Array.isArray(member) && !member.length))
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, member]) => `${inner}"${name}": ${toEpeeJson(member, inner)}`);
  return `{\r\n${members.join(",\r\n")}${members.length ? "\r\n" : ""}${indent}}`;
}

export async function answerRpc(body: string, methods: RpcMethods): Promise<Reply> {
  const request = parseJson(body);
  if (Array.isArray(request)) return refusal(404, -32700, "Parse error", { jsonrpc: "" });
  const { id = 0, method, params } = (request ?? {}) as Record<string, unknown>;
  if (typeof method !== "string") return refusal(404, -32600, "Invalid Request");
  if (!Object.hasOwn(methods, method)) {
    return refusal(404, -32601, "Method not found", { id, method });
  }
  try {
    const result = await methods[method]!((params ?? {}) as Record<string, unknown>);
    const reply = toEpeeJson({ id, jsonrpc: "2.0", result });
    return { status: 200, type: "application/json", body: reply };
  } catch (error) {
    if (!(error instanceof RpcError)) throw error;
    const named = error.code === invalidParams().code ? { id } : { id, method };
    return refusal(200, error.code, error.message, named);
  }
}

export async function readBody(request: IncomingMessage): Promise<Buffer> {
  return Buffer.concat((await request.toArray()) as Buffer[]);
}

/** With `breaksOff`, only the first half of the reply ever arrives. */
export function sendReply(
  response: ServerResponse,
  { status, type, body }: Reply,
  { breaksOff = false } = {},
): void {
  response.sendDate = false;
  response.writeHead(status, {
    Server: "Epee-based",
    "Content-Length": Buffer.byteLength(body),
    "Content-Type": type,
    "Last-Modified": new Date().toUTCString(),
    "Accept-Ranges": "bytes",
  });
  if (breaksOff) response.write(body.slice(0, body.length / 2));
  else response.end(body);
}

/** Integers too large for a number to hold exactly become strings. */
export function parseJson(text: string): unknown {
  const exact = text.replace(/"(?:[^"\\]|\\.)*"|\d{16,}/g, (part) =>
    part.startsWith('"') ? part : `"${part}"`,
  );
  try {
    return JSON.parse(exact);
  } catch {
    return undefined;
  }
}

function refusal(status: number, code: number, message: string, request: object = {}): Reply {
  const reply = { id: 0, jsonrpc: "2.0", method: "", ...request, error: { code, message } };
  return { status, type: "text/plain", body: toEpeeJson(reply) };
}
