/*
 * Runs the page's notes sync against a simulated main process and checks what is sent, read, shown
 * and kept on disk. The object `main` holds the server's records and the wallet's history, and
 * logs the calls that arrive through the functions put on `zano`. It is built anew before each
 * test, along with the kept items. A test typically writes notes, changes `main` and calls
 * `syncNotes` once per round, then compares the logs with what the notes modules return. The blank
 * document is imported first because imports are evaluated in order, so it exists before the
 * page's modules load.
 */
import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import type { OwnNote, SharedNote } from "../../../../app/contract/records/notes.js";
import { MAX_ITEM_CHARS } from "../../../../app/main/kept-items.js";
import type { WalletRpcRequest } from "../../../../app/contract/records/wallet-program.js";
import { contactStore } from "../../../../app/renderer/zano/contacts/contact-list.js";
import {
  getTxNote,
  getUnsentNotes,
  setTxNote,
} from "../../../../app/renderer/zano/notes/own-notes.js";
import {
  describeServer,
  onServerStateChanged,
} from "../../../../app/renderer/zano/notes/server-state.js";
import { getCoHolderNotes } from "../../../../app/renderer/zano/notes/shared-notes.js";
import {
  chooseContactsSync,
  endSharing,
  startSharing,
} from "../../../../app/renderer/zano/notes/sharing.js";
import { initNotesStatus } from "../../../../app/renderer/zano/notes/status.js";
import { syncNotes } from "../../../../app/renderer/zano/notes/sync.js";
import { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import { keptOnDisk, startWithKeptItems } from "../../../support/kept-items.js";

const WALLET = "/wallets/family.zan";
const OTHER_WALLET = "/wallets/own.zan";
const DEVICE = "d0".repeat(8);
const ANNS_DEVICE = "a1".repeat(8);
/**
 * Takes a single digit: `hash(1)` is 64 ones, while 10 would give 128 characters.
 */
const hash = (digit: number) => String(digit).repeat(64);

/**
 * What the simulated main process and notes server know. A push is only logged and never becomes a
 * record, so a test that wants to read notes back has to fill `records` itself.
 */
interface MainProcess {
  shared: Set<string>;
  deviceId: string;
  keysReady: boolean;
  contactsSync: boolean;
  /** Error results by method, in place of the normal answers. */
  refusals: Record<string, object>;
  /** Callbacks by method, run before it answers. */
  meanwhile: Record<string, () => unknown>;
  /** Every method called, except for reads of the status. */
  calls: string[];
  /** The notes of each push. */
  pushed: OwnNote[][];
  records: SharedNote[];
  /**
   * Isn't derived from `records`, so a test sets both. It is the position that the page is given
   * after a pull.
   */
  cursor: number;
  /**
   * Stands for the identity of the server's data. Changing it makes the next pull that doesn't
   * start at 0 fail with `records_lost`.
   */
  lastRecord: string;
  /** The cursor at which each pull began. */
  pulledFrom: number[];
  /**
   * Hashes of the wallet's transactions, as `walletRpc` reports them.
   */
  history: string[];
}

let main: MainProcess;

const methods: Record<string, (request: never) => unknown> = {
  notesStatus: ({ walletFile }: { walletFile: string }) => ({
    ok: true,
    enabled: main.shared.has(walletFile),
    author: "Ben",
    deviceId: main.deviceId,
    keysReady: main.keysReady,
    walletKey: walletFile,
    contactsSync: main.contactsSync,
    contactsPrompt: false,
  }),
  notesEnable({ walletFile }: { walletFile: string }) {
    main.shared.add(walletFile);
    return { ok: true };
  },
  notesDisable({ walletFile }: { walletFile: string }) {
    main.shared.delete(walletFile);
    return { ok: true };
  },
  notesUnlockDerive() {
    main.keysReady = true;
    return { ok: true };
  },
  notesPull({ since, lastRecord }: { since: number; lastRecord: string }) {
    main.pulledFrom.push(since);
    // A pull from 0 can't fail this way, which lets the page start over after a loss. With `since`
    // 3 and "first" against a server at "second" the pull is refused, and the next one from 0 gets
    // everything.
    if (since && lastRecord !== main.lastRecord) {
      return { ok: false, error: "notes server has lost records", code: "records_lost" };
    }
    const records = main.records.filter(({ seq }) => seq > since);
    const position = { cursor: main.cursor, lastRecord: main.lastRecord };
    return { ok: true, records, ...position, contactsChanged: 0 };
  },
  notesPush({ notes }: { notes: OwnNote[] }) {
    main.pushed.push(notes);
    // The cursor is the same for every push. It doesn't move the page's reading position: in the
    // test of the copied profile, the pull after the first push still starts at 0.
    return { ok: true, cursor: 1 };
  },
  notesSetContactsSync: () => ({ ok: true, contactsSync: true }),
  notesPushContacts: () => ({ ok: true, pushed: 0, remaining: 0 }),
  simplewalletState: () => ({ status: "running", walletHeight: 100 }),
  walletRpc({ method, params }: WalletRpcRequest) {
    assert.equal(method, "get_recent_txs_and_info3");
    const { offset = 0 } = params as { offset?: number };
    const transfers = main.history.slice(offset).map((tx_hash) => ({ tx_hash, height: 1 }));
    const result = { transfers, total_transfers: main.history.length };
    return { ok: true, data: { result } };
  },
};

/**
 * The answer is worked out before the `meanwhile` callback runs, so whatever the callback changes
 * comes too late for this request, as if it had happened while the request was under way. A
 * refusal replaces the method altogether: a refused push appears in `calls`, but not in `pushed`.
 */
function respond(method: string) {
  return async (request: never) => {
    if (method !== "notesStatus") main.calls.push(method);
    const answer = main.refusals[method] ?? methods[method]!(request);
    await main.meanwhile[method]?.();
    return answer;
  };
}

initNotesStatus();

/** Opens the page on an unlocked, shared wallet. */
beforeEach(async () => {
  main = {
    shared: new Set([WALLET]),
    deviceId: DEVICE,
    keysReady: true,
    contactsSync: false,
    refusals: {},
    meanwhile: {},
    calls: [],
    pushed: [],
    records: [],
    cursor: 0,
    lastRecord: "first",
    pulledFrom: [],
    history: [],
  };
  await startWithKeptItems();
  Object.assign(
    zano,
    Object.fromEntries(Object.keys(methods).map((name) => [name, respond(name)])),
  );
  await open(WALLET);
});

/**
 * Tests also call this midway, to leave for another wallet or to open the same one afresh.
 */
async function open(walletFile: string): Promise<void> {
  state.currentWalletFile = walletFile;
  setSessionPassword("secret");
}

/**
 * All pushed notes in the order of sending, with null for a deletion.
 */
const pushedTexts = () => main.pushed.flat().map(({ note, deleted }) => (deleted ? null : note));
/**
 * The sequence number doubles as the time of the change, so a record with a higher `seq` is also
 * the newer one unless `change` says otherwise.
 */
const fromAnn = (seq: number, change: Partial<SharedNote> = {}): SharedNote => ({
  txHash: hash(1),
  deviceId: ANNS_DEVICE,
  author: "Ann",
  note: `Note ${seq}`,
  updatedAt: seq,
  deleted: false,
  isProven: false,
  seq,
  ...change,
});

test("shares only notes written in this wallet on its own transactions", async () => {
  main.shared.clear();
  await setTxNote(hash(1), "Shared");
  await setTxNote(hash(2), "Of a wallet that had this file before");
  await setTxNote(hash(3), "Of my own wallet, which has paid this one", OTHER_WALLET);
  await setTxNote("pending", "Of no hash yet");
  await setTxNote(hash(5), "Deleted before anybody had it");
  await setTxNote(hash(5), "");
  // A bare text, without the file of the wallet it was written in.
  const texts = { ...keptOnDisk.read("zuderud_eviduv_tx_notes"), [hash(4)]: "Of no known wallet" };
  await startWithKeptItems({ zuderud_eviduv_tx_notes: JSON.stringify(texts) });
  // Only the first note passes every condition. The second isn't in this history, the third
  // belongs to another wallet, the fourth names no wallet, and the fifth was deleted before it was
  // ever sent.
  main.history = [1, 3, 4, 5].map(hash);

  assert.equal(await startSharing("Ben"), "");
  assert.deepEqual(pushedTexts(), ["Shared"]);
  await syncNotes();
  assert.equal(main.pushed.length, 1);
  // The payment was still being sent when the page moved on to another wallet.
  await open(OTHER_WALLET);
  // The third argument ties the note to the wallet that paid, not to the one now open. It goes out
  // once that wallet is open again, even though its hash isn't in `main.history`: that check
  // concerns notes from before the sharing began.
  await setTxNote(hash(6), "Rent", WALLET);
  await syncNotes();
  assert.equal(main.pushed.length, 1);
  await open(WALLET);
  await syncNotes();
  assert.deepEqual(pushedTexts(), ["Shared", "Rent"]);
});

test("a wallet that replaces a deleted one doesn't share its predecessor's notes, and keeps them", async () => {
  // Keeps both notes unsent, so that they are still waiting when the new wallet takes over the
  // file.
  main.refusals.notesPush = { ok: false, error: "notes server 500", code: "server_error" };
  await setTxNote(hash(1), "Of the deleted wallet");
  await setTxNote(hash(2), "On a payment that both have made");
  await syncNotes();
  main.refusals = {};
  // The new wallet at the same path isn't shared yet, and its history has just the second payment.
  main.shared.clear();
  main.history = [hash(2)];
  await startSharing("Ben");
  assert.deepEqual(pushedTexts(), ["On a payment that both have made"]);
  assert.equal(getTxNote(hash(1)), "Of the deleted wallet");
});

test("sends each change once, including one made during a push", async () => {
  await setTxNote(hash(1), "First");
  main.refusals.notesPush = { ok: false, error: "notes server 500", code: "server_error" };
  await syncNotes();
  main.refusals = {};
  // The push already carries "First" when the note changes. If its success marked the note as sent
  // without comparing versions, "Second" would never go out. The callback removes itself first, or
  // the next push would write the note again.
  main.meanwhile.notesPush = async () => {
    main.meanwhile = {};
    await setTxNote(hash(1), "Second");
  };
  await syncNotes();
  await syncNotes();
  assert.deepEqual(pushedTexts(), ["First", "Second"]);

  // A deletion counts even while the wallet isn't shared, since the others still have the note.
  assert.equal(await endSharing(), "");
  await setTxNote(hash(1), "");
  assert.equal(getTxNote(hash(1)), "");
  await syncNotes();
  assert.equal(main.pushed.length, 2);
  main.history = [hash(1)];
  await startSharing("Ben");
  assert.deepEqual(pushedTexts(), ["First", "Second", null]);
  const stamps = main.pushed.flat().map(({ updatedAt }) => updatedAt);
  // Changes within one millisecond must still get different, rising stamps, since the set would
  // drop a duplicate. `sort` compares as text here, which is fine for times with equally many
  // digits.
  assert.deepEqual(stamps, [...new Set(stamps)].sort());
  assert.deepEqual(getUnsentNotes(WALLET), []);
});

test("each co-holder's latest note counts, whatever the order of the records", async () => {
  const other = "b2".repeat(8);
  // The newer of Ann's two notes comes first, so taking the last record read would show the wrong
  // one. The proven record under this computer's own id mustn't be shown as a co-holder's.
  main.records = [
    fromAnn(3, { note: `<b>Rent</b>\u202E${"x".repeat(300)}` }),
    fromAnn(2),
    fromAnn(4, { deviceId: other, author: " ", note: "No name" }),
    fromAnn(5, { deviceId: DEVICE, author: "Ben", note: "My own", isProven: true }),
    fromAnn(6, { txHash: hash(2) }),
  ];
  main.cursor = 6;
  await syncNotes();
  const read = (digit = 1) =>
    getCoHolderNotes(hash(digit)).map(({ author, note }) => [author, note]);
  // Newest first. A blank name becomes "Co-holder", and the character that reverses the text
  // direction is removed. The markup stays as plain text: its 11 characters, 188 of the x's and
  // the ellipsis make 200.
  assert.deepEqual(read(), [
    ["Co-holder", "No name"],
    ["Ann", `<b>Rent</b>${"x".repeat(188)}…`],
  ]);
  // Ann has deleted the note on her other computer since.
  main.records = [fromAnn(7, { deviceId: "c3".repeat(8), note: "", deleted: true }), fromAnn(1)];
  main.cursor = 7;
  await syncNotes();
  // The deletion came under another device id but the same author name, and still removes Ann's
  // note.
  assert.deepEqual(read(), [["Co-holder", "No name"]]);
  assert.deepEqual(read(2), [["Ann", "Note 6"]]);

  await endSharing();
  assert.deepEqual(read(2), []);
  assert.deepEqual(keptOnDisk.read("zuderud_eviduv_shared_notes"), {});
});

test("a profile copied from another computer reads the notes written there, and sends its own", async () => {
  await setTxNote(hash(1), "Rent");
  await syncNotes();
  const [own] = main.pushed.flat();
  main.records = [
    { ...own!, deviceId: DEVICE, author: "Ben", isProven: true, seq: 1 },
    fromAnn(2, { txHash: hash(3) }),
  ];
  main.cursor = 2;
  await syncNotes();
  const read = () => [1, 2, 3].map((digit) => getCoHolderNotes(hash(digit))[0]?.note);
  assert.deepEqual(read(), [undefined, undefined, "Note 2"]);

  // The kept items still come from the old device id, as in a copied profile. From here on, notes
  // under the old id count as another computer's.
  main.deviceId = "e0".repeat(8);
  main.records.push(fromAnn(3, { txHash: hash(2), deviceId: DEVICE, author: "Ben" }));
  main.cursor = 3;
  main.history = [hash(1)];
  await syncNotes();
  await syncNotes();
  assert.deepEqual(read(), [undefined, "Note 3", "Note 2"]);
  assert.deepEqual(main.pushed, [[own], [own]]);
  // Two rounds before the copy, then one from 0 because the device id has changed, and the last
  // from the cursor 3.
  assert.deepEqual(main.pulledFrom, [0, 0, 0, 3]);
});

const TX_NOTES = "zuderud_eviduv_tx_notes";
const SHARED_NOTES = "zuderud_eviduv_shared_notes";
/**
 * A record this user sent from this computer, with proof. An empty note makes it a deletion.
 */
const sentFromHere = (digit: number, note: string, updatedAt: number): SharedNote =>
  fromAnn(digit, {
    txHash: hash(digit),
    deviceId: DEVICE,
    author: "Ben",
    note,
    deleted: !note,
    updatedAt,
    isProven: true,
  });
const ownTexts = (digits: number[]) => digits.map((digit) => getTxNote(hash(digit)));

test("after a backup was restored, the user's notes are again as they were last", async (t) => {
  // Lies in the past so that the server's versions, one millisecond later, are still older than
  // the notes changed during the test.
  const writtenAt = Date.now() - 10_000;
  const write = (note: string, change = {}) => ({
    note,
    walletFile: WALLET,
    updatedAt: writtenAt,
    isUnsent: false,
    ...change,
  });
  // The fourth transaction is left out: its note was written after the backup and has to come back
  // from the server.
  const restored = {
    [hash(1)]: write("Changed later"),
    [hash(2)]: write("Sent, then changed later", { isUnsent: true }),
    [hash(3)]: write("Deleted later"),
    [hash(5)]: write("Never shared before", { updatedAt: undefined }),
    [hash(6)]: write("Deleted now"),
    [hash(7)]: write("Changed now"),
    [hash(8)]: write("Written in another wallet", { walletFile: OTHER_WALLET }),
    [hash(9)]: write("Same"),
  };
  const position = { cursor: 1, lastRecord: "first", deviceId: DEVICE, hasContacts: false };
  // The latest own stamp matches the newest restored note, so reading goes on from 1 rather than
  // from the start.
  const read = { ...position, latestOwnStamp: writtenAt, notes: {} };
  await startWithKeptItems({
    [TX_NOTES]: JSON.stringify(restored),
    [SHARED_NOTES]: JSON.stringify({ [WALLET]: read }),
  });
  main.records = [1, 2, 3, 4, 5, 6, 7, 8].map((digit) =>
    sentFromHere(digit, digit === 3 ? "" : `Sent ${digit}`, writtenAt + 1),
  );
  main.records.push(sentFromHere(9, "Same", writtenAt));
  // Another holder has sent an earlier version again.
  main.records.push({ ...sentFromHere(1, "Sent earlier", writtenAt + 0.5), seq: 9 });
  // The restored position is 1, and a pull returns only records above it. Without the shift the
  // first record would be skipped.
  main.records = main.records.map((record) => ({ ...record, seq: record.seq + 1 }));
  main.cursor = 10;
  await setTxNote(hash(6), "");
  // Changed after the pull's answer was fixed, so the record just read is already out of date when
  // it arrives.
  main.meanwhile.notesPull = () => setTxNote(hash(7), "New");
  await syncNotes();
  await syncNotes();
  // The later version wins in each case: the server's for the first five, the user's for 6 and 7.
  // The note of another wallet isn't touched by this one's records, and the server's text for it
  // is shown beside it instead.
  assert.deepEqual(ownTexts([1, 2, 3, 4, 5, 6, 7, 8, 9]), [
    "Sent 1",
    "Sent 2",
    "",
    "Sent 4",
    "Sent 5",
    "",
    "New",
    "Written in another wallet",
    "Same",
  ]);
  const shown = [1, 2, 3, 4, 5, 6, 7, 8, 9].flatMap((digit) => getCoHolderNotes(hash(digit)));
  assert.deepEqual(
    shown.map(({ author, note }) => [author, note]),
    [["Ben", "Sent 8"]],
  );
  // The second note was marked unsent, but the server has a later version, so it isn't sent.
  assert.deepEqual(pushedTexts(), [null, "New"]);
  assert.deepEqual(main.pulledFrom, [1, 10]);

  // The other holders would ignore a change that looks older than what they have.
  t.mock.method(Date, "now", () => writtenAt - 5000);
  await setTxNote(hash(4), "Changed after the clock was set back");
  await syncNotes();
  // The record for this transaction is stamped `writtenAt + 1`, so the change gets one more than
  // that, although the clock now reads less.
  assert.equal(main.pushed.at(-1)![0]!.updatedAt, writtenAt + 2);
});

test("another holder can't change the user's notes by writing under this computer's id", async () => {
  await setTxNote(hash(1), "Rent");
  await setTxNote(hash(2), "Food");
  await setTxNote(hash(3), "Deleted");
  await setTxNote(hash(3), "");
  await setTxNote(hash(4), "Savings", OTHER_WALLET);
  const own = ownTexts([1, 2, 3, 4, 5]);
  // Stamped a second ahead, so that it would win by age. Only the missing proof keeps it from
  // replacing the user's note.
  const forge = (digit: number, note: string) => ({
    ...sentFromHere(digit, note, Date.now() + 1000),
    isProven: false,
  });
  main.records = [
    forge(1, "Forged"),
    forge(2, ""),
    forge(3, "Forged"),
    forge(4, "Forged"),
    forge(5, "Forged"),
  ];
  main.cursor = 5;
  await syncNotes();
  assert.deepEqual(ownTexts([1, 2, 3, 4, 5]), own);
  const read = () =>
    [1, 2, 3, 4, 5].map((digit) => getCoHolderNotes(hash(digit)).map(({ note }) => note));
  // The forged texts appear as notes of someone else. The forged deletion has no text to show.
  assert.deepEqual(read(), [["Forged"], [], ["Forged"], ["Forged"], ["Forged"]]);
});

test("a note from before notes had proofs is shown after a backup was restored, until the user changes theirs", async (t) => {
  await setTxNote(hash(1), "Rent for May");
  const sentAt = Date.now() + 1000;
  main.records = [{ ...sentFromHere(1, "Rent for June", sentAt), isProven: false }];
  main.cursor = 1;
  await syncNotes();
  const read = () => getCoHolderNotes(hash(1)).map(({ author, note }) => [author, note]);
  assert.deepEqual(read(), [["Ben", "Rent for June"]]);
  t.mock.method(Date, "now", () => sentAt + 1000);
  await setTxNote(hash(1), "Rent for July");
  // No sync has run since, so the comparison with the user's newer note takes effect as soon as
  // that is written.
  assert.deepEqual(read(), []);
});

test("reads everything again if the notes are older than what was read, and only once", async () => {
  main.history = [hash(1)];
  await setTxNote(hash(1), "Rent");
  const backup = keptOnDisk.items.get(TX_NOTES)!;
  await setTxNote(hash(1), "Rent for May");
  await setTxNote(hash(2), "Food");
  await syncNotes();
  main.records = main.pushed.flat().map((note, at) => ({
    ...note,
    author: "Ben",
    deviceId: DEVICE,
    isProven: true,
    seq: at + 1,
  }));
  main.cursor = 2;
  await syncNotes();

  // Says that reading has reached 2, while the notes put back beside it are older or gone. That
  // mismatch has to trigger one pull from 0, and the round after it goes on from 2.
  const read = keptOnDisk.items.get(SHARED_NOTES)!;
  for (const notes of [backup, "{}"]) {
    await startWithKeptItems({ [TX_NOTES]: notes, [SHARED_NOTES]: read });
    main.pulledFrom = [];
    main.pushed = [];
    await syncNotes();
    await syncNotes();
    assert.deepEqual(ownTexts([1, 2]), ["Rent for May", "Food"]);
    assert.deepEqual(main.pulledFrom, [0, 2]);
    assert.deepEqual(main.pushed, []);
  }
});

test("an old note from a backup never replaces the later one on the server, even if that can't be saved", async () => {
  await setTxNote(hash(1), "Old");
  main.records = [sentFromHere(1, "New", Date.now() + 1000)];
  main.cursor = 1;
  // The disk fills up between the server's answer and the saving of what it brought. The old text
  // then stays, but mustn't be sent either.
  main.meanwhile.notesPull = () => (keptOnDisk.isFull = true);
  await syncNotes();
  assert.equal(getTxNote(hash(1)), "Old");
  main.meanwhile = {};
  keptOnDisk.isFull = false;
  await syncNotes();
  assert.equal(getTxNote(hash(1)), "New");
  assert.deepEqual(main.pushed, []);
});

test("sends all of the user's notes again to a server that has lost records, and forgets none here", async () => {
  main.contactsSync = true;
  main.history = [hash(1), hash(2)];
  await setTxNote(hash(1), "Rent");
  await setTxNote(hash(2), "Deleted");
  await setTxNote(hash(2), "");
  main.records = [fromAnn(1)];
  main.cursor = 3;
  await syncNotes();
  main.calls = [];
  await syncNotes();
  assert.ok(!main.calls.includes("notesPush"));

  // Other holders have since filled the server up to the same count.
  main.records = [fromAnn(3, { txHash: hash(2) })];
  main.lastRecord = "second";
  main.calls = [];
  await syncNotes();
  await syncNotes();
  // The first round finds the loss, sends the contacts setting again, reads from 0, and pushes
  // notes and contacts. The second is an ordinary one with no notes left to push.
  assert.deepEqual(
    main.calls.filter((name) => name.startsWith("notes")),
    [
      "notesPull",
      "notesSetContactsSync",
      "notesPull",
      "notesPush",
      "notesPushContacts",
      "notesPull",
      "notesPushContacts",
    ],
  );
  assert.deepEqual(main.pushed[1], main.pushed[0]);
  // "Note 1" is no longer on the server, but what was read earlier is kept.
  assert.deepEqual(
    [1, 2].map((digit) => getCoHolderNotes(hash(digit))[0]?.note),
    ["Note 1", "Note 3"],
  );
});

test("tells the user about a server that is silent, refuses or has lost data, until it works again", async () => {
  const silent = { ok: false, error: "notes server 500", code: "server_error" };
  const full = { ok: false, error: "notes server 409", code: "bucket_full" };
  const cases: [refusals: MainProcess["refusals"], text: RegExp][] = [
    [{}, /^$/],
    [{ notesPull: silent, notesPush: silent }, /can’t be reached/],
    [{ notesPull: { ok: false, error: "throttled", code: "throttled" } }, /can’t be reached/],
    [{}, /^$/],
    [{ notesPush: full }, /isn't accepting changes/],
    [{}, /^$/],
  ];
  for (const [refusals, text] of cases) {
    // Each round needs a fresh change, or there would be nothing to push and a refused push would
    // go unnoticed.
    await setTxNote(hash(1), `${getTxNote(hash(1))}.`);
    main.refusals = refusals;
    await syncNotes();
    assert.match(describeServer(), text);
  }
  // Moves the position past 0, since a pull from 0 can't reveal a loss.
  main.records = [fromAnn(1)];
  main.cursor = 1;
  await syncNotes();
  main.lastRecord = "second";
  const said: string[] = [];
  onServerStateChanged(() => said.push(describeServer()));
  await syncNotes();
  // Both changes come from one round: the loss is reported, then cleared once reading and sending
  // have worked again.
  assert.equal(said.length, 2);
  assert.match(said[0]!, /has lost data/);
  assert.equal(said[1], "");
});

test("nothing counts as read before it is saved, or after the page has left the wallet", async () => {
  await syncNotes();
  main.records = [fromAnn(1)];
  main.cursor = 1;
  keptOnDisk.isFull = true;
  await syncNotes();
  keptOnDisk.isFull = false;
  main.meanwhile.notesPull = () => {
    main.meanwhile = {};
    return open(OTHER_WALLET);
  };
  await syncNotes();
  await open(WALLET);
  await syncNotes();
  await syncNotes();
  // Contacts that arrived before the user turned their sync on still have to be read.
  main.contactsSync = true;
  await syncNotes();
  await syncNotes();
  // One pull before there is a record, one that couldn't be saved, one whose answer came after the
  // page had left, and one that finally counts. The next goes on from 1. Turning on the contacts
  // sync causes another pull from 0, and then it's 1 again.
  assert.deepEqual(main.pulledFrom, [0, 0, 0, 0, 1, 0, 1]);
  assert.equal(getCoHolderNotes(hash(1))[0]!.note, "Note 1");
});

test("a flood of notes neither displaces new ones nor keeps the user's own from being sent", async () => {
  // Built to be as costly as possible: the stamps claim to be the newest there can be, and the
  // characters grow when written as JSON, a quote to two characters and a lone surrogate to six.
  const flood = Array.from({ length: 6000 }, (_, at) =>
    fromAnn(at + 1, {
      txHash: at.toString(16).padStart(64, "0"),
      note: (at % 2 ? '"' : "\ud800").repeat(200),
      author: '"'.repeat(24),
      updatedAt: Number.MAX_VALUE,
    }),
  );
  main.records = flood;
  main.cursor = flood.length;
  await syncNotes();
  main.records = [fromAnn(6001)];
  main.cursor = 6001;
  await syncNotes();
  const isKept = ({ txHash }: SharedNote) => getCoHolderNotes(txHash).length > 0;
  // About 5000 notes stay, and those that arrived first are dropped. Going by the stamps instead
  // would drop the new note, whose 6001 is far below the flood's.
  assert.deepEqual([flood[999]!, flood[1003]!, fromAnn(6001)].map(isKept), [false, true, true]);
  assert.ok(keptOnDisk.items.get("zuderud_eviduv_shared_notes")!.length < MAX_ITEM_CHARS * 0.6);

  await setTxNote(hash(1), "Rent");
  main.records = [fromAnn(6002)];
  main.cursor = 6002;
  main.meanwhile = {
    // Saving what was read fails, yet the user's own note must still go out. There is room again
    // by the time the push has to be recorded.
    notesPull: () => (keptOnDisk.isFull = true),
    notesPush: () => (keptOnDisk.isFull = false),
  };
  await syncNotes();
  assert.deepEqual(pushedTexts(), ["Rent"]);
});

test("leaves an unreachable wallet alone, and sends no requests for one that isn't shared", async () => {
  const callsOf = async (rounds: number) => {
    main.calls = [];
    for (let round = 0; round < rounds; round++) await syncNotes();
    return main.calls.filter((name) => name !== "simplewalletState");
  };
  main.keysReady = false;
  // A wallet program that is still starting is worth asking again each round. Without `starting`
  // the failure is final, and the next attempt waits until the wallet is opened again, even if it
  // would succeed now.
  main.refusals.notesUnlockDerive = { ok: false, error: "not yet", starting: true };
  assert.deepEqual(await callsOf(2), ["notesUnlockDerive", "notesUnlockDerive"]);
  main.refusals.notesUnlockDerive = { ok: false, error: "the program is missing" };
  assert.deepEqual(await callsOf(2), ["notesUnlockDerive"]);
  main.refusals = {};
  assert.deepEqual(await callsOf(1), []);
  await open(WALLET);
  assert.deepEqual(await callsOf(1), ["notesUnlockDerive", "notesPull"]);

  main.refusals.simplewalletState = { status: "starting" };
  assert.deepEqual(await callsOf(1), []);
  main.refusals = {};
  main.shared.clear();
  await open(WALLET);
  assert.deepEqual(await callsOf(2), []);
  // Without the password nothing is sent, even though the wallet is shared again.
  setSessionPassword(null);
  main.shared.add(WALLET);
  assert.deepEqual(await callsOf(1), []);
});

test("sends contacts only after reading those of the others", async () => {
  main.contactsSync = true;
  main.refusals.notesPull = { ok: false, error: "throttled", code: "throttled" };
  await syncNotes();
  // The round stops at the failed pull, so contacts aren't sent before the others' have been read.
  assert.ok(!main.calls.includes("notesPushContacts"));
  main.refusals = {};
  await syncNotes();
  assert.deepEqual(main.calls.slice(-2), ["notesPull", "notesPushContacts"]);
});

test("the contact book knows at once that others see it from now on", async () => {
  const isShared = () => main.calls.includes("notesSetContactsSync");
  const book = { contacts: [], deleted: [], isDamaged: false, damagedCopy: "" };
  // Reports the book as shared once the setting has been sent. No sync round runs in this test, so
  // the store has to learn of it within `chooseContactsSync`.
  Object.assign(zano, { contactsList: async () => ({ ...book, isShared: isShared() }) });
  assert.equal(contactStore.isShared!(), false);
  assert.equal(await chooseContactsSync(true), "");
  assert.equal(contactStore.isShared!(), true);
});
