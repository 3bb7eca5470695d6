import { type AnswerLimits, fetchWhole } from "../../../contract/fetch-whole.js";

export const JSON_TYPE = "application/json";

export interface Answer {
  status: number;
  type?: string;
  body?: string | Buffer;
}

/** A refusal in the form of a JSON-RPC reply. */
export function refuse(status: number, code: number, message: string): Answer {
  const error = { code, message };
  return { status, type: JSON_TYPE, body: JSON.stringify({ jsonrpc: "2.0", id: 0, error }) };
}

/** Sends the body byte for byte and returns the reply the same way. */
export async function forward(
  url: string,
  body: Buffer<ArrayBuffer>,
  headers: Record<string, string>,
  limits: AnswerLimits,
): Promise<Answer> {
  const response = await fetchWhole(url, limits, { method: "POST", headers, body });
  return {
    status: response.status,
    type: response.headers.get("content-type") ?? JSON_TYPE,
    body: Buffer.from(await response.arrayBuffer()),
  };
}
