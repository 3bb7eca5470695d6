// Takes a wallet's records to the notes server and back.
import { fetchWhole } from "../../bridge/fetch-whole.js";
import { getConfig } from "../config/config.js";
import { backoffRemainingMs, clearBackoff, growBackoff } from "./backoff.js";
import { NotesError } from "./error.js";
import { requireKeys } from "./keys.js";
import type { NotePayload } from "./note-payload.js";
import { decryptNoteRecord, type NotesRecord } from "./records.js";

export type PulledRecord = NotePayload & { seq: number };

/** What the server takes at once. */
export const MAX_RECORDS_PER_PUSH = 15;
const PULL_PAGE_LIMIT = 100;
/** Enough for all that the server keeps of a wallet. */
const MAX_PULL_PAGES = 60;
const HTTP_TIMEOUT_MS = 10_000;
const MAX_REASON_CHARS = 200;

/** What a retry can't change. */
const REFUSALS: Partial<Record<number, string>> = {
  403: "bad_token",
  404: "unavailable",
  409: "bucket_full",
};

/** Answers the server's count of changes afterwards. A record that it has under the same id is replaced. */
export async function pushRecords(walletFile: string, records: NotesRecord[]): Promise<number> {
  if (records.length < 1 || records.length > MAX_RECORDS_PER_PUSH) {
    throw new Error(`records must be an array of 1..${MAX_RECORDS_PER_PUSH}`);
  }
  const { cursor } = await ask(walletFile, { push: records });
  return cursor;
}

/** Everything after `since`, and from where to go on. When a page fails, the whole pull does. */
export async function pullRecords(
  walletFile: string,
  since: number,
): Promise<{ records: PulledRecord[]; cursor: number }> {
  let cursor = since;
  const pulled: PulledRecord[] = [];
  for (let page = 0; page < MAX_PULL_PAGES; page++) {
    const answer = await ask(walletFile, { since: cursor });
    const records = Array.isArray(answer.records) ? (answer.records as unknown[]) : [];
    for (const record of records) {
      const { seq, blob } = Object(record) as Record<string, unknown>;
      const payload = decryptNoteRecord(walletFile, blob);
      if (payload) pulled.push({ ...payload, seq: Number(seq) || 0 });
    }
    const hasMoved = answer.cursor > cursor;
    if (hasMoved) cursor = answer.cursor;
    if (answer.hasMore !== true || !records.length || !hasMoved) break;
  }
  return { records: pulled, cursor };
}

interface ServerAnswer {
  cursor: number;
  records?: unknown;
  hasMore?: unknown;
}

async function ask(
  walletFile: string,
  request: { push: NotesRecord[] } | { since: number },
): Promise<ServerAnswer> {
  const { bucketId, writeToken } = requireKeys(walletFile);
  if (backoffRemainingMs(walletFile) > 0) {
    const code = "backoff";
    throw new NotesError("notes sync is backing off after a server error", { code });
  }
  const isPush = "push" in request;
  const query = isPush ? "" : `?since=${request.since}&limit=${PULL_PAGE_LIMIT}`;
  const response = await fetchWhole(
    `${proxyBase()}/notes/${bucketId}${query}`,
    { timeoutMs: HTTP_TIMEOUT_MS },
    {
      method: isPush ? "POST" : "GET",
      headers: {
        "Content-Type": "application/json",
        ...(isPush && { "x-notes-write-token": writeToken }),
      },
      ...(isPush && { body: JSON.stringify({ records: request.push }) }),
      // The token is for this server only.
      redirect: "error",
    },
  ).catch((error: unknown) => {
    throw unreachable(walletFile, describeCause(error));
  });
  const { status, ok } = response;
  if (status === 429 || status >= 500) {
    growBackoff(walletFile);
    const code = status === 429 ? "rate_limited" : "server_error";
    throw new NotesError(`notes server ${status}`, { code });
  }
  const answer = Object(await response.json().catch(() => null)) as Record<string, unknown>;
  if (!ok) {
    const reason = typeof answer.error === "string" ? answer.error : "request failed";
    const message = `notes server ${status}: ${reason.slice(0, MAX_REASON_CHARS)}`;
    throw new NotesError(message, { code: REFUSALS[status] ?? "bad_request" });
  }
  // The login page of a hotel's network is a success too, and would pass for records that were stored.
  const cursor = Number(answer.cursor ?? NaN);
  if (!Number.isSafeInteger(cursor)) throw unreachable(walletFile, "something else answered");
  clearBackoff(walletFile);
  // After a lock meanwhile no record can be read any more, and all would count as read.
  requireKeys(walletFile);
  return { ...answer, cursor };
}

function proxyBase(): string {
  return getConfig().zavarPartnerProxyBase.trim().replace(/\/+$/, "");
}

function unreachable(walletFile: string, cause: string): NotesError {
  growBackoff(walletFile);
  return new NotesError(`notes server unreachable: ${cause}`, { code: "network" });
}

/** Without the address that was asked, which names the wallet's records. */
function describeCause(error: unknown): string {
  const { cause, message } = error as Error;
  return (cause as NodeJS.ErrnoException | undefined)?.code ?? message;
}
