/*
 * Checks the file-backed records that keep a swap order from being paid twice. `begin` writes a
 * started record and hands out a token; `end` needs that token to record the outcome, and only a
 * refusal makes the order payable again. Tests work on temporary folders and open a second store
 * on the same folder to see what survives a restart. Several put a folder where the store wants a
 * file, which makes reading, writing or renaming fail. The common rule is that doubt blocks a
 * payment.
 */
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync, rmdirSync, statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { pathToFileURL } from "node:url";
import {
  createSwapPayRecords,
  SWAP_PAY_RECORDS_FILE,
  SWAP_PAY_RECORDS_KEEP_MS,
} from "../../../../app/main/swap/payments/pay-records.js";
import { temporaryFolder } from "../../../support/temporary-folder.js";

const ORDER = { provider: "exolix", orderId: "ex1" };
const NOW = 1_790_000_000_000;

/** A second call for the same folder acts as a restart. */
function start(dir = temporaryFolder(), clock = { now: NOW }) {
  const warnings: string[] = [];
  const warn = (line: string) => warnings.push(line);
  // The clock is read from its object at each call, so a test moves time by changing `clock.now`.
  // `dir` and `clock` are returned so that they can be passed on to a second store.
  return { ...createSwapPayRecords({ dir, warn, now: () => clock.now }), dir, clock, warnings };
}

function begin(store: ReturnType<typeof start>, order = ORDER): string {
  const answer = store.begin(order);
  assert.ok(answer.ok, JSON.stringify(answer));
  return answer.token;
}

function startWith(content: string) {
  const dir = temporaryFolder();
  writeFileSync(path.join(dir, SWAP_PAY_RECORDS_FILE), content);
  return start(dir);
}

test("an order is paid once, however its service is spelled and whatever the outcome", () => {
  const store = start();
  const token = begin(store);
  const started = { ...ORDER, state: "started", at: NOW };
  // The comparison is exact, so it also shows that the token isn't written to the file.
  assert.deepEqual(JSON.parse(readFileSync(store.file, "utf8")), {
    version: 1,
    records: [started],
  });
  // The owner may read and write, nobody else; Windows has no such mode bits.
  if (process.platform !== "win32") assert.equal(statSync(store.file).mode & 0o777, 0o600);
  const again = { provider: " Exolix ", orderId: " ex1 " };
  assert.deepEqual(store.begin(again), { ok: false, reason: "recorded", record: started });

  // The sent record keeps its `at` although 5 ms have passed: the time marks the beginning of the
  // payment, not its end.
  store.clock.now += 5;
  const sent = { ...started, state: "sent", txId: "ab" };
  const end = { ...ORDER, token, outcome: "sent", txId: "ab" };
  assert.deepEqual(store.end({ ...end, token: "other" }), { ok: false, reason: "not-started" });
  assert.deepEqual(store.end(end), { ok: true });
  assert.deepEqual(store.end(end), { ok: false, reason: "not-started" });
  assert.deepEqual(start(store.dir).begin(ORDER), { ok: false, reason: "recorded", record: sent });
});

test("only a refused payment can be started again", () => {
  const store = start();
  const token = begin(store);
  assert.deepEqual(store.end({ ...ORDER, token, outcome: "refused" }), { ok: true });
  const next = begin(store);
  assert.notEqual(next, token);
  // A late refusal from the first attempt must not free the order while the second attempt may be
  // paying it.
  assert.equal(store.end({ ...ORDER, token, outcome: "refused" }).ok, false);
  assert.deepEqual(store.end({ ...ORDER, token: next, outcome: "unknown" }), { ok: true });
  assert.equal(store.begin(ORDER).ok, false);
  assert.equal(store.list()?.[0]?.state, "unknown");
});

test("a request without an order or an outcome changes nothing", () => {
  const store = start();
  const orders = [
    undefined,
    [ORDER],
    { ...ORDER, provider: 7 },
    ...["", "-a", ".a", "a b", "ä", "a".repeat(41)].map((provider) => ({ ...ORDER, provider })),
    ...["", "a b", "ä", "a".repeat(201)].map((orderId) => ({ ...ORDER, orderId })),
  ];
  for (const order of orders) {
    assert.deepEqual(store.begin(order), { ok: false, reason: "invalid" }, JSON.stringify(order));
  }
  assert.deepEqual(readdirSync(store.dir), []);

  const end = { ...ORDER, token: begin(store), outcome: "sent", txId: "ab" };
  // A sent outcome needs a transaction id, so it is refused when that is absent, empty, contains a
  // space or has 129 characters.
  const ends = [
    undefined,
    { ...end, token: "" },
    { ...end, outcome: "paid" },
    ...[undefined, "", "a b", "a".repeat(129)].map((txId) => ({ ...end, txId })),
  ];
  for (const wrong of ends) {
    assert.deepEqual(store.end(wrong), { ok: false, reason: "invalid" }, JSON.stringify(wrong));
  }
  assert.equal(store.list()?.[0]?.state, "started");
});

test("drops records at the first write after 30 days", () => {
  const store = start();
  begin(store);
  // The first record is now exactly as old as allowed and survives this write. One millisecond
  // later it is too old, yet reading still lists it; only the write for `ex3` drops it.
  store.clock.now += SWAP_PAY_RECORDS_KEEP_MS;
  begin(store, { ...ORDER, orderId: "ex2" });
  assert.equal(store.list()?.length, 2);
  store.clock.now += 1;
  assert.equal(start(store.dir, store.clock).list()?.length, 2);
  begin(store, { ...ORDER, orderId: "ex3" });
  assert.deepEqual(
    start(store.dir)
      .list()
      ?.map(({ orderId }) => orderId),
    ["ex2", "ex3"],
  );
});

test("a file that can't be read stays in place, and nothing can be paid until it can be", () => {
  const dir = temporaryFolder();
  // Reading a folder fails for every user.
  const file = path.join(dir, SWAP_PAY_RECORDS_FILE);
  mkdirSync(file);
  const store = start(dir);
  // `null` says that the records are unknown, unlike the empty list of a store without records.
  assert.equal(store.list(), null);
  assert.deepEqual(store.begin(ORDER), { ok: false, reason: "unreadable" });
  const end = { ...ORDER, token: "a", outcome: "refused" };
  assert.deepEqual(store.end(end), { ok: false, reason: "unreadable" });
  assert.match(store.warnings[2]!, /could not be read \(EISDIR\); it is left as it is/);
  rmdirSync(file);
  // The same store reads the file again once that is possible. `at: 1` is decades old, but old
  // records go only when something is written, so the order stays blocked.
  writeFileSync(file, JSON.stringify({ records: [{ ...ORDER, state: "started", at: 1 }] }));
  assert.equal(store.begin(ORDER).ok, false);
  assert.equal(store.list()?.length, 1);
});

test("keeps a file without records under another name", () => {
  for (const content of ["[]", "{}", "null", "", '{"records":[{"prov']) {
    const store = startWith(content);
    assert.deepEqual(store.list(), []);
    begin(store);
    const kept = `swap-pay-records.unreadable-${NOW}.json`;
    assert.deepEqual(readdirSync(store.dir).sort(), [SWAP_PAY_RECORDS_FILE, kept]);
    assert.equal(readFileSync(path.join(store.dir, kept), "utf8"), content);
    assert.match(store.warnings.join(), new RegExp(`kept as ${kept}, starting a new one$`));
  }
});

test("never overwrites a damaged file that can't be moved", () => {
  const dir = temporaryFolder();
  const file = path.join(dir, SWAP_PAY_RECORDS_FILE);
  writeFileSync(file, "damaged");
  const inTheWay = path.join(dir, `swap-pay-records.unreadable-${NOW}.json`);
  // A folder under the new name makes the rename fail. Once it is gone, the same store can carry
  // on without a restart.
  mkdirSync(inTheWay);
  const store = start(dir);
  assert.deepEqual(store.begin(ORDER), { ok: false, reason: "unreadable" });
  assert.equal(readFileSync(file, "utf8"), "damaged");
  rmdirSync(inTheWay);
  begin(store);
});

test("a partly damaged record still shows that its order was paid", () => {
  const records = [
    { ...ORDER, state: "sent", at: 5 },
    { ...ORDER, orderId: "ex2", state: "paid", at: "soon" },
    { ...ORDER, orderId: "ex3", state: "sent", at: 6, txId: "ab", token: "secret" },
    { provider: "exolix" },
    null,
  ];
  // A sent record without a transaction id and one with an invalid state both become unknown,
  // which still blocks payment. An invalid time becomes the current one, the extra `token` is
  // dropped, and entries without an order id are left out.
  assert.deepEqual(startWith(JSON.stringify({ records })).list(), [
    { ...ORDER, state: "unknown", at: 5 },
    { ...ORDER, orderId: "ex2", state: "unknown", at: NOW },
    { ...ORDER, orderId: "ex3", state: "sent", at: 6, txId: "ab" },
  ]);
});

test("a failed write leaves the file, the records and the payment as they were", () => {
  const store = start();
  const token = begin(store);
  const before = readFileSync(store.file, "utf8");
  const temporary = `${store.file}.${process.pid}.tmp`;
  mkdirSync(temporary);
  const other = { ...ORDER, orderId: "ex2" };
  assert.deepEqual(store.begin(other), { ok: false, reason: "storage" });
  const end = { ...ORDER, token, outcome: "refused" };
  // The refusal didn't reach the file, so the payment stays started and its token remains valid
  // for the last line.
  assert.deepEqual(store.end(end), { ok: false, reason: "storage" });
  assert.equal(readFileSync(store.file, "utf8"), before);
  assert.equal(store.list()?.length, 1);
  rmdirSync(temporary);
  begin(store, other);
  assert.deepEqual(store.end(end), { ok: true });
});

interface Death {
  during: "begin" | "end";
  /** Whether the new file was already in place. */
  isWritten: boolean;
}

/** Another process begins a payment and records that nothing left the wallet, but is killed in one of these steps. */
function payAndDie(dir: string, { during, isWritten }: Death): void {
  // Resolved against the working directory, so the tests have to run from the project root.
  const store = pathToFileURL(path.resolve("app/main/swap/payments/pay-records.ts")).href;
  // `syncBuiltinESMExports` makes named imports of `node:fs` see the replaced `renameSync`. For a
  // death during `begin` the trap is set before that call; for `end`, the rename in `begin` goes
  // through normally and the trap is set afterwards. `isWritten` decides whether the real rename
  // still happens before the kill.
  const script = `
    import fs from "node:fs";
    import { syncBuiltinESMExports } from "node:module";
    const { createSwapPayRecords } = await import(${JSON.stringify(store)});
    const { renameSync } = fs;
    function dieAtRename() {
      fs.renameSync = (from, to) => {
        if (${isWritten}) renameSync(from, to);
        process.kill(process.pid, "SIGKILL");
      };
      syncBuiltinESMExports();
    }
    const order = ${JSON.stringify(ORDER)};
    const records = createSwapPayRecords({ dir: ${JSON.stringify(dir)} });
    if (${during === "begin"}) dieAtRename();
    const { token } = records.begin(order);
    dieAtRename();
    records.end({ ...order, token, outcome: "refused" });
  `;
  const args = ["--import", "tsx", "--input-type=module", "--eval", script];
  const { status, stderr } = spawnSync(process.execPath, args, { encoding: "utf8" });
  // A script that threw would also exit with a status other than 0, but it would print to stderr.
  // Both checks together show that the kill ended it.
  assert.deepEqual([stderr, status === 0], ["", false]);
}

test("a process that is killed never leaves an order payable that a wallet may have been asked to pay", () => {
  // Before the rename in `begin` no token has been given out, so the order is still payable. After
  // it the started record blocks, until the refusal written by `end` is in place.
  const cases = [
    { during: "begin", isWritten: false, isPayable: true },
    { during: "begin", isWritten: true, isPayable: false },
    { during: "end", isWritten: false, isPayable: false },
    { during: "end", isWritten: true, isPayable: true },
  ] as const;
  for (const { isPayable, ...death } of cases) {
    const dir = temporaryFolder();
    payAndDie(dir, death);
    assert.equal(start(dir).begin(ORDER).ok, isPayable, JSON.stringify(death));
  }
});
