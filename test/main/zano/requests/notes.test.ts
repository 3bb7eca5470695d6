import { prepareNotesPage } from "../../../support/notes-page.js";
import assert from "node:assert/strict";
import { mkdirSync, readFileSync, rmdirSync, rmSync } from "node:fs";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import type { Failure } from "../../../../app/contract/records/application.js";
import type { OwnNote } from "../../../../app/contract/records/notes.js";
import { getConfig, setConfig } from "../../../../app/main/config/config.js";
import { getUserDataPaths } from "../../../../app/main/config/folders.js";
import { backoffRemainingMs } from "../../../../app/main/notes/backoff.js";
import { runExclusiveOneShot } from "../../../../app/main/zano/one-shot.js";
import { listCopies, readOrigin } from "../../../../app/main/zano/program/copies.js";
import { getSimplewalletState } from "../../../../app/main/zano/program/index.js";
import type { HttpFailure } from "../../../../peers/http-failure.js";
import type { startNotesServer } from "../../../../peers/notes-server/index.js";
import { request } from "../../../support/request.js";
import { until } from "../../../support/until.js";
import { describe, listContacts, openBook } from "../../contacts/book.js";

const hash = (digit: number) => String(digit).repeat(64);
const note = (digit: number, text: string) => ({
  txHash: hash(digit),
  note: text,
  updatedAt: 1_000 + digit,
  deleted: false,
});

/** Everything that the server has, with the records decoded from Base64. */
function whatServerKnows({ buckets, requests }: Awaited<ReturnType<typeof startNotesServer>>) {
  const stored = [...buckets].flatMap(([bucketId, { writeToken, records }]) => [
    bucketId,
    writeToken,
    ...[...records.values()].flatMap(({ recordId, blob }) => [
      recordId,
      Buffer.from(blob, "base64").toString("latin1"),
    ]),
  ]);
  return [...stored, ...requests].join("\n");
}

test("the holders of a wallet see each other's notes, and the server can't read them", async (t) => {
  const page = await prepareNotesPage(t);
  const { wallet, server } = page;
  const { walletFile } = wallet;
  // The first scan is saved on its own.
  await until("the scan is saved", () => getSimplewalletState().isRestartDue === true);
  const saved = readFileSync(walletFile);
  const { secret } = await request("wallet:showKeys", { ...wallet, power: "view" });
  const ann = await page.enable(" An\nn ");
  assert.ok(ann.ok && ann.author === "Ann");
  const { deviceId, walletKey } = ann;
  assert.ok(getConfig().notesSecret, "a backup made now can't prove the first note");
  // A text that takes the most bytes makes the longer of the two kinds of record.
  const notes = [note(1, "Rent for May"), note(2, "x"), note(3, "\x07".repeat(200))];
  assert.deepEqual(await request("notes:push", { walletFile, notes }), { ok: true, cursor: 3 });
  assert.ok(readFileSync(walletFile).equals(saved), "the wallet's file was changed");

  const other = await page.openAsOther();
  const bob = await page.enable("Bob", other);
  assert.ok(bob.ok && bob.deviceId !== deviceId && bob.walletKey !== walletKey);
  const own = { ...note(1, "Paid by Ann"), note: "gone", deleted: true };
  await request("notes:push", { walletFile: other, notes: [own] });
  await request("notes:push", { walletFile: other, notes: [own] });
  const pulled = await request("notes:pull", { walletFile: other, since: 0, lastRecord: "" });
  assert.ok(pulled.ok && pulled.lastRecord);
  assert.deepEqual(pulled, {
    ok: true,
    records: [
      ...notes.map((sent, at) => ({
        ...sent,
        author: "Ann",
        deviceId,
        isProven: true,
        seq: at + 1,
      })),
      { ...own, note: "", author: "Bob", deviceId: bob.deviceId, isProven: true, seq: 5 },
    ],
    cursor: 5,
    lastRecord: pulled.lastRecord,
    contactsChanged: 0,
  });

  assert.equal(server.buckets.size, 1);
  const [bucket] = server.buckets.values();
  const sizes = [...bucket!.records.values()].map(({ blob }) => Buffer.from(blob, "base64").length);
  assert.deepEqual(sizes, [1052, 1052, 2044, 1052]);
  const known = whatServerKnows(server);
  for (const word of ["Rent", "author", hash(1), deviceId, walletKey, secret]) {
    assert.ok(!known.includes(word), word);
  }
});

test("contacts are shared the same way, and none is lost when the book can't be read or written", async (t) => {
  const page = await prepareNotesPage(t);
  const { server, wallet } = page;
  const { walletFile } = wallet;
  await request("contacts:add", { name: "Grocer", address: wallet.address });
  await request("contacts:add", { name: "Smith", alias: "smith" });
  await page.enable("Ann");
  const push = () => request("notes:pushContacts", { walletFile });
  const pull = async () => {
    page.pass(5_000);
    const answer = await request("notes:pull", { walletFile, since: 0, lastRecord: "" });
    assert.ok(answer.ok, JSON.stringify(answer));
    return [answer.records.length, answer.cursor, answer.contactsChanged];
  };
  const share = (enabled: boolean) => request("notes:setContactsSync", { walletFile, enabled });

  server.behaviour.fails = { status: 403 };
  assert.ok(!(await push()).ok);
  delete server.behaviour.fails;
  assert.deepEqual(await push(), { ok: true, pushed: 2, remaining: 0 });
  assert.deepEqual(await push(), { ok: true, pushed: 0, remaining: 0 });
  await request("notes:push", { walletFile, notes: [note(1, "Rent")] });
  assert.doesNotMatch(whatServerKnows(server), /Grocer|smith|alias/);

  // From here on, this is the other holder, whose book is empty.
  const { notesSync, zavarPartnerProxyBase } = getConfig();
  const { userData } = getUserDataPaths();
  const book = openBook();
  t.after(() => openBook(userData));
  setConfig({ notesSync, zavarPartnerProxyBase });
  t.mock.method(console, "warn", () => {});
  mkdirSync(book);
  assert.ok((await share(false)).ok);
  assert.ok(!(await share(true)).ok);
  rmdirSync(book);
  assert.deepEqual(await pull(), [1, 3, 0]);
  assert.ok(!(await push()).ok);
  assert.deepEqual(await share(true), { ok: true, contactsSync: true });

  // Blocks the name under which the book's new file is written first.
  const blocker = `${book}.${process.pid}.tmp`;
  mkdirSync(blocker);
  assert.deepEqual(await pull(), [1, 0, 0]);
  rmdirSync(blocker);
  assert.deepEqual(await pull(), [1, 3, 2]);
  assert.deepEqual(await listContacts(), [
    describe("Grocer", "", wallet.address),
    describe("Smith", "smith"),
  ]);
  assert.deepEqual(await pull(), [1, 3, 0]);
});

test("leaves a failing server alone for longer and longer, unless it only refuses", async (t) => {
  const { wallet, server, enable, pass } = await prepareNotesPage(t);
  const { walletFile } = wallet;
  await enable("Ann");
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  t.mock.method(AbortSignal, "timeout", (ms: number) => {
    const isSilent = ["hangs", "stalls"].includes(server.behaviour.fails as string);
    return timeout(isSilent ? ms / 50 : ms);
  });
  const push = () => request("notes:push", { walletFile, notes: [note(1, "Rent")] });
  const fail = async (fails?: HttpFailure) => {
    server.behaviour.fails = fails;
    const answer = await push();
    return answer.ok ? "" : `${answer.code}: ${answer.error}`;
  };

  const cases: [HttpFailure, RegExp, number][] = [
    [{ status: 403 }, /^bad_token: notes server 403: request failed$/, 0],
    [{ status: 404 }, /^unavailable: /, 0],
    [{ status: 409 }, /^bucket_full: /, 0],
    [{ status: 400 }, /^bad_request: /, 0],
    [{ status: 429 }, /^rate_limited: notes server 429$/, 15_000],
    [{ status: 500 }, /^server_error: notes server 500$/, 15_000],
    ["hangs", /^network: notes server unreachable: .*timeout/, 15_000],
    ["stalls", /^network: /, 15_000],
    ["resets", /^network: notes server unreachable: (ECONNRESET|UND_ERR_SOCKET)$/, 15_000],
    [{ body: "<html>Welcome to our hotel</html>" }, /^network: /, 15_000],
    [{ body: "[]" }, /^network: /, 15_000],
  ];
  for (const [failure, answer, backoffMs] of cases) {
    assert.match(await fail(failure), answer);
    const remaining = backoffRemainingMs(walletFile);
    assert.ok(remaining <= backoffMs && remaining >= backoffMs * 0.9, `${remaining} ms`);
    pass(backoffMs);
    assert.equal(await fail(), "");
  }

  for (const backoffMs of [15_000, 30_000, 60_000, 120_000, 120_000]) {
    assert.match(await fail({ status: 502 }), /^server_error: /);
    const asked = server.requests.length;
    pass(backoffMs - 10_000);
    assert.match(await fail(), /^backoff: /);
    assert.equal(server.requests.length, asked);
    pass(10_000);
  }
  await request("notes:lock");
  assert.equal(backoffRemainingMs(walletFile), 0);
});

test("whatever a server loses, changes or makes up affects no other note", async (t) => {
  const { wallet, server, enable, pass } = await prepareNotesPage(t);
  const { walletFile } = wallet;
  await enable("Ann");
  const push = () =>
    request("notes:push", { walletFile, notes: [1, 2, 3].map((digit) => note(digit, "Rent")) });
  const pull = (since: number) => request("notes:pull", { walletFile, since, lastRecord: "" });

  server.behaviour.losesReplies = true;
  assert.ok(!(await push()).ok);
  delete server.behaviour.losesReplies;
  pass(15_000);
  assert.deepEqual(await push(), { ok: true, cursor: 6 });

  Object.assign(server.behaviour, { claimsMore: true, tampersWith: [5] });
  const answer = await pull(-1);
  assert.ok(answer.ok, JSON.stringify(answer));
  assert.deepEqual([answer.cursor, ...answer.records.map(({ seq }) => seq)], [6, 4, 6]);
  assert.equal(server.requests.filter((asked) => asked.startsWith("GET")).length, 2);

  const throttled = { ok: false, error: "throttled", code: "throttled" };
  assert.deepEqual(await pull(6), throttled);
  pass(5_000);
  server.behaviour.fails = { status: 404 };
  assert.ok(!(await pull(6)).ok);
  delete server.behaviour.fails;

  // Without its keys, the wallet would read nothing and believe that it had read everything.
  const pulling = pull(0);
  await request("notes:lock");
  assert.deepEqual(await pulling, {
    ok: false,
    error: "notes keys are not derived for this wallet",
  });
});

test("recognises by the last record a server that has lost some, even when others filled it again", async (t) => {
  const { wallet, server, enable, pass } = await prepareNotesPage(t);
  const { walletFile } = wallet;
  await enable("Ann");
  const push = async (...digits: number[]) => {
    const notes = digits.map((digit) => note(digit, "Rent"));
    assert.ok((await request("notes:push", { walletFile, notes })).ok);
  };
  let position = { since: 0, lastRecord: "" };
  const pull = async () => {
    pass(5_000);
    const answer = await request("notes:pull", { walletFile, ...position });
    if (!answer.ok) return answer.code;
    position = { since: answer.cursor, lastRecord: answer.lastRecord };
    return answer.records.map(({ seq }) => seq);
  };
  await push(1, 2);
  const restore = server.backUp();
  await push(3, 4);
  assert.deepEqual([await pull(), await pull()], [[1, 2, 3, 4], []]);

  const losses: [loss: string, () => unknown][] = [
    ["everything", () => server.buckets.clear()],
    ["the last hour", restore],
    ["everything, and has as much again", () => (server.buckets.clear(), push(1, 2, 3, 4))],
    ["the last hour, and has more again", () => (restore(), push(5, 6, 7))],
  ];
  for (const [loss, lose] of losses) {
    await lose();
    assert.equal(await pull(), "records_lost", loss);
  }

  position = { since: 0, lastRecord: "" };
  assert.deepEqual(await pull(), [1, 2, 3, 4, 5]);
  // A newer version replaces the last record.
  await push(7);
  assert.deepEqual([await pull(), await pull()], [[6], []]);
});

test("a server that names no cursor still sends every record only once", async (t) => {
  const { wallet, server, enable, pass } = await prepareNotesPage(t);
  const { walletFile } = wallet;
  await enable("Ann");
  Object.assign(server.behaviour, { omitsCursor: true, claimsMore: true });
  const notes = [1, 2, 3].map((digit) => note(digit, "Rent"));
  assert.deepEqual(await request("notes:push", { walletFile, notes }), { ok: true, cursor: 0 });

  let position = { since: 0, lastRecord: "" };
  for (const expected of [[1, 2, 3], [], []]) {
    const answer = await request("notes:pull", { walletFile, ...position });
    assert.ok(answer.ok, JSON.stringify(answer));
    assert.deepEqual([answer.cursor, ...answer.records.map(({ seq }) => seq)], [3, ...expected]);
    position = { since: answer.cursor, lastRecord: answer.lastRecord };
    pass(5_000);
  }
});

test("a wallet that is closed while its keys are derived gets none", async (t) => {
  const page = await prepareNotesPage(t);
  const { walletFile, password } = page.wallet;
  const isRunning = () => listCopies().some((copy) => readOrigin(copy) === null);
  const status = async () => {
    const answer = await request("notes:status", { walletFile });
    return answer.ok && [answer.enabled, answer.keysReady];
  };
  const refusal = { ok: false, error: "wallet is not the active session" };
  const ways = [
    // The page is locked, and the wallet program keeps running.
    { leave: () => request("notes:lock"), answer: { ...refusal, starting: true } },
    { leave: () => request("simplewallet:stop"), answer: refusal },
  ];
  for (const { leave, answer } of ways) {
    const enabling = page.enable("Ann");
    while (!isRunning()) await sleep(5);
    await leave();
    assert.deepEqual(await enabling, answer);
    assert.deepEqual(await status(), [false, false]);
  }
  assert.ok(!isRunning());

  page.network.misbehave(page.wallet.address, { answerAfterMs: 500 });
  const start = request("simplewallet:start", page.wallet);
  while (!("starting" in (await page.confirm()))) await sleep(5);
  const derive = () => request("notes:unlockDerive", { walletFile, password });
  assert.deepEqual(await derive(), { ...refusal, starting: true });
  await start;
  page.network.misbehave(page.wallet.address);
  await page.enable("Ann");
  await request("notes:lock");
  assert.deepEqual(await status(), [true, false]);
  assert.deepEqual(await derive(), { ok: true });
  assert.deepEqual(await status(), [true, true]);
});

test("a new wallet that replaces a deleted one shares nothing", async (t) => {
  const { wallet, enable } = await prepareNotesPage(t);
  const { walletFile, password, seed: seedPhrase } = wallet;
  const status = async () => {
    const answer = await request("notes:status", { walletFile });
    return answer.ok && [answer.enabled, answer.author, answer.deviceId, answer.keysReady];
  };
  for (const makeWallet of [
    () => request("wallet:restore", { walletFile, password, seedPhrase }),
    () => request("wallet:generate", { walletFile, password: "fresh" }),
  ]) {
    await request("simplewallet:start", wallet);
    const shared = await enable("Ann");
    assert.ok(shared.ok);
    await assert.rejects(makeWallet(), /already exists/);
    assert.deepEqual(await status(), [true, "Ann", shared.deviceId, true]);
    rmSync(walletFile);
    await makeWallet();
    assert.deepEqual(await status(), [false, "", "", false]);
    await request("simplewallet:stop");
  }
});

test("only the open wallet's holder shares its notes, and only what can be a note", async (t) => {
  const page = await prepareNotesPage(t);
  const { walletFile, password } = page.wallet;
  const good = note(1, "Rent");
  const push = (...notes: object[]) =>
    request("notes:push", { walletFile, notes: notes as OwnNote[] });
  const error = async (answer: Promise<{ ok: true } | Failure>) => {
    const settled = await answer;
    return settled.ok ? "" : settled.error;
  };
  const enable = (change: object) =>
    request("notes:enable", { walletFile, password, author: "Ann", ...change });
  assert.equal(await error(push(good)), "notes sync is not enabled for this wallet");

  // A wrong password is reported before the wallet program is asked for anything.
  let release = () => {};
  const busy = runExclusiveOneShot(() => new Promise<void>((resolve) => (release = resolve)));
  const refused: [object, string][] = [
    [{ walletFile: `${walletFile}x` }, "wallet is not the active session"],
    [{ password: "" }, "Missing password"],
    [{ author: " \n" }, "author name is required"],
    [{ password: "other" }, "wrong_password"],
  ];
  for (const [change, message] of refused) assert.equal(await error(enable(change)), message);
  release();
  await busy;

  const first = await enable({});
  await request("notes:disable", { walletFile });
  assert.equal(await error(push(good)), "notes sync is not enabled for this wallet");
  assert.deepEqual(await enable({}), first);

  const bad: [object[], string][] = [
    [[], "notes must be an array of 1..15"],
    [Array<object>(16).fill(good), "notes must be an array of 1..15"],
    [[good, { ...good, txHash: hash(1).slice(1) }], "bad txHash"],
    [[{ ...good, note: "x".repeat(201) }], "note too long"],
    [[{ ...good, note: " \n" }], "empty note"],
  ];
  for (const [notes, message] of bad) assert.equal(await error(push(...notes)), message);
  assert.deepEqual(page.server.requests, []);
});
