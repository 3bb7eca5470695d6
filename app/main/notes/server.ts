// Sends a wallet's records to the notes server and fetches them from it.
import { describeFetchFailure, fetchWhole } from "../../contract/fetch-whole.js";
import type { NotesFailureCode, SharedNote } from "../../contract/records/notes.js";
import { getProxyBase } from "../proxy-base.js";
import { backoffRemainingMs, clearBackoff, growBackoff } from "./backoff.js";
import type { ContactPayload } from "./contact-payload.js";
import { NotesError } from "./error.js";
import { requireKeys } from "./keys.js";
import { decryptRecord, nameRecord, type NotesRecord } from "./records.js";

/** Where the next pull continues. */
interface Position {
  cursor: number;
  /** Identifies the record at the cursor, to tell whether the server still has it. "" at the start. */
  lastRecord: string;
}

interface PulledRecords extends Position {
  notes: SharedNote[];
  contacts: ContactPayload[];
}

const PULL_PAGE_LIMIT = 100;
/** Enough for everything that the server keeps for a wallet. */
const MAX_PULL_PAGES = 60;
const HTTP_TIMEOUT_MS = 10_000;
const MAX_REASON_CHARS = 200;

/** Failures that a retry can't change. */
const REFUSALS: Partial<Record<number, NotesFailureCode>> = {
  403: "bad_token",
  404: "unavailable",
  409: "bucket_full",
};

/** Returns the server's count of changes afterwards. A record replaces the one with the same id. */
export async function pushRecords(walletFile: string, records: NotesRecord[]): Promise<number> {
  const { cursor } = await ask(walletFile, { push: records });
  return cursor;
}

/** Returns everything after `before`. Throws if any page fails, or if the server has lost the last record. */
export async function pullRecords(walletFile: string, before: Position): Promise<PulledRecords> {
  const pulled: PulledRecords = { notes: [], contacts: [], ...before };
  let from = before.lastRecord ? before.cursor - 1 : before.cursor;
  for (let page = 0; page < MAX_PULL_PAGES; page++) {
    const { hasMore, ...answer } = await ask(walletFile, { since: from });
    const records = Array.isArray(answer.records) ? answer.records.map(readRecord) : [];
    // Without a cursor, the last record tells how far this page goes.
    const cursor = answer.cursor || (records.at(-1)?.seq ?? 0);
    if (page === 0 && before.lastRecord) requireLastRecord(records, before);
    for (const { seq, blob } of records) {
      if (before.lastRecord && seq === before.cursor) continue;
      pulled.lastRecord = nameRecord(blob);
      const payload = decryptRecord(walletFile, blob);
      if (payload && "kind" in payload) pulled.contacts.push(payload);
      else if (payload) pulled.notes.push({ ...payload, seq });
    }
    const hasMoved = cursor > from;
    if (hasMoved) pulled.cursor = from = cursor;
    // If a server promises more but doesn't advance, asking again would never end.
    if (hasMore !== true || !records.length || !hasMoved) break;
  }
  return pulled;
}

interface ServerRecord {
  seq: number;
  blob: string;
}

function readRecord(given: unknown): ServerRecord {
  const { seq, blob } = Object(given) as Record<string, unknown>;
  return { seq: Number(seq) || 0, blob: String(blob) };
}

/**
 * Throws if the server has lost the last record. A record keeps its count until a later version replaces it,
 * which has a higher one. The counts alone say little, since other holders may have refilled a server that
 * started over.
 */
function requireLastRecord(records: ServerRecord[], { cursor, lastRecord }: Position): void {
  const found = records.find(({ seq }) => seq === cursor);
  if (found ? nameRecord(found.blob) === lastRecord : records.length > 0) return;
  throw new NotesError("notes server has lost records", { code: "records_lost" });
}

interface ServerAnswer {
  /** 0 if the server doesn't say. */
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
    `${getProxyBase()}/notes/${bucketId}${query}`,
    { timeoutMs: HTTP_TIMEOUT_MS },
    {
      method: isPush ? "POST" : "GET",
      headers: {
        "Content-Type": "application/json",
        ...(isPush && { "x-notes-write-token": writeToken }),
      },
      ...(isPush && { body: JSON.stringify({ records: request.push }) }),
      // The token must reach no other server.
      redirect: "error",
    },
  ).catch((error: unknown) => {
    throw failAndWait(walletFile, `unreachable: ${describeFetchFailure(error)}`, "network");
  });
  const answer = await readAnswer(walletFile, response);
  clearBackoff(walletFile);
  // After a lock in the meantime, no record can be read any more, and all would count as read.
  requireKeys(walletFile);
  return answer;
}

async function readAnswer(walletFile: string, response: Response): Promise<ServerAnswer> {
  const { status, ok } = response;
  if (status === 429) throw failAndWait(walletFile, "429", "rate_limited");
  if (status >= 500) throw failAndWait(walletFile, String(status), "server_error");
  const given: unknown = await response.json().catch(() => null);
  const answer = Object(given) as Record<string, unknown>;
  if (!ok) {
    const reason = typeof answer.error === "string" ? answer.error : "request failed";
    const message = `notes server ${status}: ${reason.slice(0, MAX_REASON_CHARS)}`;
    throw new NotesError(message, { code: REFUSALS[status] ?? "bad_request" });
  }
  // The login page of a hotel network also has a success status, and would pass for records that were stored.
  if (answer !== given || Array.isArray(given)) {
    throw failAndWait(walletFile, "unreachable: something else answered", "network");
  }
  const cursor = Number(answer.cursor);
  return { ...answer, cursor: Number.isSafeInteger(cursor) ? cursor : 0 };
}

/** Returns the error for a failure that may be temporary, and leaves the server alone for a while. */
function failAndWait(walletFile: string, problem: string, code: NotesFailureCode): NotesError {
  growBackoff(walletFile);
  return new NotesError(`notes server ${problem}`, { code });
}
