// The server through which the holders of a wallet share notes. It stores what it gets without being able to
// read it.
import type { IncomingMessage, ServerResponse } from "node:http";
import { json } from "node:stream/consumers";
import { fail, type HttpFailure } from "../http-failure.js";
import { serve } from "../serve.js";

export interface NotesServerBehaviour {
  /** How every request fails. */
  fails?: HttpFailure;
  /** Stores what is pushed, but resets the connection instead of replying. */
  losesReplies?: boolean;
  /** Claims to have more records when there are none. */
  claimsMore?: boolean;
  /** Leaves the cursor out of its replies. */
  omitsCursor?: boolean;
  /** Corrupts the records with these sequence numbers before it returns them. */
  tampersWith?: number[];
}

interface StoredRecord {
  seq: number;
  recordId: string;
  blob: string;
}

/** A wallet's records, by their ids. */
interface Bucket {
  /** Set by the first client that writes here; later writes need the same one. */
  writeToken: string;
  cursor: number;
  records: Map<string, StoredRecord>;
}

const MAX_RECORDS_PER_PUSH = 15;
const MAX_RECORDS = 5000;
const MAX_BLOB_BYTES = 2048;
const ID = /^[0-9a-f]{64}$/;

type Answer = [status: number, body: object];
const refuse = (status: number, error: string): Answer => [status, { error }];

export function createNotesServer() {
  /** May be changed at any time. */
  const behaviour: NotesServerBehaviour = {};
  const buckets = new Map<string, Bucket>();
  const requests: string[] = [];

  function push(bucketId: string, writeToken: unknown, records: unknown): Answer {
    if (typeof writeToken !== "string") return refuse(403, "no write token");
    const bucket = buckets.get(bucketId) ?? { writeToken, cursor: 0, records: new Map() };
    if (bucket.writeToken !== writeToken) return refuse(403, "wrong write token");
    if (!isPush(records)) return refuse(400, "bad records");
    const ids = new Set([...bucket.records.keys(), ...records.map(({ recordId }) => recordId)]);
    if (ids.size > MAX_RECORDS) return refuse(409, "bucket is full");
    buckets.set(bucketId, bucket);
    for (const { recordId, blob } of records) {
      bucket.cursor += 1;
      bucket.records.set(recordId, { seq: bucket.cursor, recordId, blob });
    }
    return [200, { cursor: bucket.cursor }];
  }

  function pull(bucketId: string, since: number, limit: number): Answer {
    const stored = [...(buckets.get(bucketId)?.records.values() ?? [])];
    const later = stored.filter(({ seq }) => seq > since).sort((a, b) => a.seq - b.seq);
    const page = later.slice(0, limit);
    const records = page.map(({ seq, blob }) => ({
      seq,
      blob: behaviour.tampersWith?.includes(seq) ? tamper(blob) : blob,
    }));
    const hasMore = behaviour.claimsMore ?? later.length > page.length;
    return [200, { records, cursor: page.at(-1)?.seq ?? since, hasMore }];
  }

  /** Returns a function that restores this state, as from a backup. Later records are lost. */
  function backUp(): () => void {
    const saved = structuredClone([...buckets]);
    return () => {
      buckets.clear();
      for (const [bucketId, bucket] of structuredClone(saved)) buckets.set(bucketId, bucket);
    };
  }

  /** Handles every request under "/notes/". */
  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url!, "http://localhost");
    const bucketId = pathname.replace(/^\/notes\//, "");
    const isPush = request.method === "POST";
    const given = isPush ? ((await json(request)) as { records?: unknown }) : {};
    requests.push(`${request.method} ${request.url}`);
    if (behaviour.fails) return fail(response, behaviour.fails);
    if (!ID.test(bucketId)) return void response.writeHead(404).end("{}");
    const [status, body] = isPush
      ? push(bucketId, request.headers["x-notes-write-token"], given.records)
      : pull(bucketId, Number(searchParams.get("since")), Number(searchParams.get("limit")));
    if (isPush && behaviour.losesReplies) return void response.socket?.resetAndDestroy();
    const reply = behaviour.omitsCursor ? { ...body, cursor: undefined } : body;
    response.writeHead(status, { "Content-Type": "application/json" }).end(JSON.stringify(reply));
  }

  return {
    behaviour,
    buckets,
    /** The method and path of every request. */
    requests,
    backUp,
    answer,
  };
}

/** The same server, with an address of its own. */
export const startNotesServer = () => serve(createNotesServer());

function isPush(records: unknown): records is Omit<StoredRecord, "seq">[] {
  if (!Array.isArray(records) || !records.length || records.length > MAX_RECORDS_PER_PUSH) {
    return false;
  }
  return (records as StoredRecord[]).every(
    ({ recordId, blob }) =>
      ID.test(recordId) && Buffer.from(blob, "base64").length <= MAX_BLOB_BYTES,
  );
}

function tamper(blob: string): string {
  const bytes = Buffer.from(blob, "base64");
  bytes[100]! ^= 1;
  return bytes.toString("base64");
}
