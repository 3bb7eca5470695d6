// Notes and the contact book, shared with the other holders of a Zano wallet. Any script in a page may send
// these requests, so everything that guards the data is checked here. A note's author is never taken from the
// page, and contacts never pass through it.
import { randomBytes } from "node:crypto";
import {
  MAX_AUTHOR_LENGTH,
  MAX_NOTE_LENGTH,
  MAX_RECORDS_PER_PUSH,
} from "../../../contract/limits.js";
import type { NotesSyncEntry } from "../../../contract/records/configuration.js";
import type { NotesFailure, OwnNote } from "../../../contract/records/notes.js";
import { getConfig } from "../../config/config.js";
import {
  ackDirtyBatch,
  applyRemoteContacts,
  clearWalletSync,
  dirtyCount,
  seedAllDirty,
  takeDirtyBatch,
} from "../../contacts/store.js";
import { handle } from "../../handle.js";
import { getDeviceId } from "../../notes/device-id.js";
import { NotesError } from "../../notes/error.js";
import { hasKeys, storeKeys, watchForWipes, wipeKeys } from "../../notes/keys.js";
import { isHex } from "../../notes/note-payload.js";
import { ensureNotesSecret } from "../../notes/note-proof.js";
import { encryptContactRecord, encryptNoteRecord } from "../../notes/records.js";
import { pullRecords, pushRecords } from "../../notes/server.js";
import { notesConfigEntry, saveEntry } from "../../notes/sharing-entry.js";
import { normalizeWalletPath, walletKeyHash } from "../../wallet-path.js";
import { validatePasswordForSimplewallet } from "../../wallets/validators.js";
import { findOpenWallet, hasProvenPassword, verify } from "../../wallets/wallet-session.js";
import {
  parseSimplewalletKeyPair,
  runExclusiveOneShot,
  runSimplewalletCommand,
} from "../one-shot.js";

const NOTES_PULL_MIN_INTERVAL_MS = 5_000;
const NO_SESSION = "wallet is not the active session";

/** When each wallet's notes were last pulled. */
const pulledAt = new Map<string, number>();

handle("notes:status", async ({ walletFile: given }) => {
  const walletFile = toText(given);
  if (!walletFile) return { ok: false, error: "missing walletFile" };
  const deviceId = await getDeviceId(walletFile);
  const { enabled, author, contactsSync } = notesConfigEntry(walletFile);
  return {
    ok: true,
    enabled,
    author,
    deviceId,
    keysReady: hasKeys(walletFile),
    walletKey: walletKeyHash(walletFile),
    contactsSync: contactsSync === true,
    contactsPrompt: enabled && contactsSync === undefined,
  };
});

handle(
  "notes:enable",
  answering(async ({ walletFile: given, password, author: givenAuthor }) => {
    const walletFile = requireSession(given);
    validatePasswordForSimplewallet(password);
    const author = cleanAuthor(givenAuthor);
    if (!author) throw new Error("author name is required");
    requirePassword(walletFile, password);
    await deriveNotesKeys(walletFile, password);
    const deviceId = notesConfigEntry(walletFile).deviceId || randomBytes(8).toString("hex");
    const walletKey = walletKeyHash(walletFile);
    const isBookQueued = tryContacts(() => seedAllDirty(walletKey)) !== undefined;
    // When the book isn't available now, the user is asked about sharing it later.
    const contactsSync = isBookQueued || undefined;
    saveEntry(walletFile, { enabled: true, author, deviceId, contactsSync });
    return { ok: true, author, deviceId: await getDeviceId(walletFile), walletKey };
  }),
);

handle(
  "notes:disable",
  answering(async ({ walletFile: given }) => {
    const walletFile = requireSession(given);
    saveEntry(walletFile, { enabled: false });
    wipeKeys(walletFile);
    tryContacts(() => clearWalletSync(walletKeyHash(walletFile)));
    return { ok: true };
  }),
);

handle(
  "notes:setContactsSync",
  answering(async ({ walletFile: given, enabled }) => {
    const walletFile = requireSession(given);
    requireEnabled(walletFile);
    const walletKey = walletKeyHash(walletFile);
    const contactsSync = enabled === true;
    if (contactsSync) seedAllDirty(walletKey);
    saveEntry(walletFile, { contactsSync });
    if (!contactsSync) tryContacts(() => clearWalletSync(walletKey));
    return { ok: true, contactsSync };
  }),
);

handle(
  "notes:unlockDerive",
  answering(async ({ walletFile: given, password }) => {
    const walletFile = requireSession(given);
    requireEnabled(walletFile);
    validatePasswordForSimplewallet(password);
    requirePassword(walletFile, password);
    if (!hasKeys(walletFile)) await deriveNotesKeys(walletFile, password);
    return { ok: true };
  }),
);

handle(
  "notes:push",
  answering(async ({ walletFile: given, notes }) => {
    const deviceId = await getDeviceId(toText(given));
    const { walletFile, author } = requireSharing(given);
    if (!Array.isArray(notes) || notes.length < 1 || notes.length > MAX_RECORDS_PER_PUSH) {
      throw new Error(`notes must be an array of 1..${MAX_RECORDS_PER_PUSH}`);
    }
    const records = notes
      .map(readOwnNote)
      .map((note) => encryptNoteRecord(walletFile, { ...note, author, deviceId }));
    return { ok: true, cursor: await pushRecords(walletFile, records) };
  }),
);

/** One batch; the page asks again while something remains. */
handle(
  "notes:pushContacts",
  answering(async ({ walletFile: given }) => {
    const { walletFile, contactsSync } = requireSharing(given);
    if (!contactsSync) throw new Error("contact sync is not enabled for this wallet");
    const walletKey = walletKeyHash(walletFile);
    const batch = takeDirtyBatch(walletKey);
    if (batch.length > 0) {
      const records = batch.map((contact) => encryptContactRecord(walletFile, contact));
      await pushRecords(walletFile, records);
      ackDirtyBatch(walletKey, batch);
    }
    return { ok: true, pushed: batch.length, remaining: dirtyCount(walletKey) };
  }),
);

handle(
  "notes:pull",
  answering(async ({ walletFile: given, since, lastRecord }) => {
    const { walletFile } = requireSharing(given);
    const wallet = normalizeWalletPath(walletFile);
    if (performance.now() - (pulledAt.get(wallet) ?? -Infinity) < NOTES_PULL_MIN_INTERVAL_MS) {
      throw new NotesError("throttled", { code: "throttled" });
    }
    const from = Number(since) > 0 && isFinite(since) ? Number(since) : 0;
    const before = { cursor: from, lastRecord: from ? toText(lastRecord) : "" };
    const { notes, contacts, ...after } = await pullRecords(walletFile, before);
    pulledAt.set(wallet, performance.now());
    // Contacts that arrive while the book isn't shared are read again from the start once the user shares it.
    const isShared = contacts.length > 0 && notesConfigEntry(walletFile).contactsSync;
    const contactsChanged = isShared
      ? tryContacts(() => applyRemoteContacts(contacts, walletKeyHash(walletFile)))
      : 0;
    return {
      ok: true,
      records: notes,
      // Contacts that couldn't be merged have to be pulled again.
      ...(contactsChanged === undefined ? before : after),
      contactsChanged: contactsChanged ?? 0,
    };
  }),
);

/** Needs no session: every lock calls it, even one that has already ended the session. */
handle("notes:lock", (request) => {
  wipeKeys(toText(request?.walletFile));
  return { ok: true };
});

/** Returns errors instead of throwing them, for the page's sync loop, which works in the background. */
function answering<Request, Answer>(task: (request: Request) => Promise<Answer>) {
  return async (request: Request): Promise<Answer | NotesFailure> => {
    try {
      return await task(request);
    } catch (error) {
      const { message } = error as Error;
      return { ok: false, error: message, ...(error instanceof NotesError && error.marks) };
    }
  };
}

function toText(given: unknown): string {
  return typeof given === "string" ? given.trim() : "";
}

/** Returns the path of a wallet that is open, with its password proven; throws for any other. */
function requireSession(given: unknown): string {
  const walletFile = toText(given);
  if (hasProvenPassword({ chain: "zano", walletFile })) return walletFile;
  const started = walletFile && findOpenWallet("zano")?.walletFile;
  const isStarting = started && normalizeWalletPath(started) === normalizeWalletPath(walletFile);
  throw new NotesError(NO_SESSION, isStarting ? { starting: true } : {});
}

function requireEnabled(walletFile: string): NotesSyncEntry {
  const entry = notesConfigEntry(walletFile);
  if (!entry.enabled) throw new Error("notes sync is not enabled for this wallet");
  return entry;
}

function requireSharing(given: string): NotesSyncEntry & { walletFile: string } {
  const walletFile = requireSession(given);
  const entry = requireEnabled(walletFile);
  if (!hasKeys(walletFile)) throw new Error("notes keys are not derived (unlock first)");
  return { ...entry, walletFile };
}

/** Reports a wrong password at once, instead of after a run of the wallet program. */
function requirePassword(walletFile: string, password: string): void {
  const verdict = verify({ walletFile, password });
  if (!verdict.ok) throw new Error("reason" in verdict ? verdict.reason : verdict.error);
}

async function deriveNotesKeys(walletFile: string, password: string): Promise<void> {
  const wasWiped = watchForWipes();
  function requireSameSession(): void {
    requireSession(walletFile);
    // A lock that keeps the wallet program running keeps the session too. After the next unlock the page
    // may still be waiting for this answer.
    if (wasWiped()) throw new NotesError(NO_SESSION, { starting: true });
  }
  await runExclusiveOneShot(async () => {
    requireSameSession();
    const output = await runSimplewalletCommand({
      walletFile,
      daemonAddress: getConfig().daemonAddress,
      command: "viewkey",
      stdinLines: [password, password],
    });
    const { secret } = parseSimplewalletKeyPair(output);
    if (!secret) throw new Error("could not parse the view key from simplewallet output");
    requireSameSession();
    storeKeys(walletFile, secret);
    ensureNotesSecret();
  });
}

/** A contact book that can't be read or saved must not hold up the notes. */
function tryContacts<Result>(task: () => Result): Result | undefined {
  try {
    return task();
  } catch (error) {
    console.warn("[contacts-sync]", (error as Error).message);
    return undefined;
  }
}

function cleanAuthor(author: unknown): string {
  return toText(author)
    .replace(/\p{Cc}/gu, "")
    .trim()
    .slice(0, MAX_AUTHOR_LENGTH);
}

function readOwnNote(given: OwnNote): OwnNote {
  const txHash = String(given?.txHash).toLowerCase();
  if (!isHex(txHash, 64)) throw new Error("bad txHash");
  const deleted = given.deleted === true;
  const note = deleted ? "" : String(given.note ?? "");
  if (note.length > MAX_NOTE_LENGTH) throw new Error("note too long");
  if (!deleted && !note.trim()) throw new Error("empty note");
  return { txHash, note, deleted, updatedAt: Number(given.updatedAt) || Date.now() };
}
