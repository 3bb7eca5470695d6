import { dataFolder } from "../support/data-folder.js";
import assert from "node:assert/strict";
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import http from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { after, beforeEach, mock, test } from "node:test";
import { init, note, report, setUploadUrl } from "../../app/main/crash-reporter/index.js";
import { desktop } from "../../app/shell/index.js";
import { request } from "../support/request.js";

interface Entry {
  source: string;
  error: Record<string, unknown> | null;
  meta: Record<string, unknown>;
}

const folder = path.join(dataFolder, "profile");
const logFile = path.join(folder, "crash-log.jsonl");
const MAX_LOG_BYTES = 2 * 1024 * 1024;

function readLog(file = logFile): Entry[] {
  const lines = readFileSync(file, "utf8").split("\n");
  assert.equal(lines.pop(), "");
  return lines.map((line) => JSON.parse(line) as Entry);
}

const lastError = () => readLog().at(-1)!.error!;

desktop.setUserDataFolder(folder);
init();
beforeEach(() => {
  mock.method(console, "error", () => {});
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder);
});
after(() => mock.reset());

test("an entry says when, where and what, in a file for the owner only", () => {
  const error = Object.assign(new TypeError("no such thing"), { code: 42 });
  report("require-failed", error, { label: "updater", mod: "./updater" });
  const [entry] = readLog();
  assert.ok(entry);
  const { ts, sessionId, ...rest } = entry as Entry & { ts: string; sessionId: string };
  assert.equal(new Date(ts).toISOString(), ts);
  assert.match(sessionId, /^[0-9a-f]{16}$/);
  assert.deepEqual(rest, {
    appVersion: desktop.appVersion,
    platform: process.platform,
    arch: process.arch,
    source: "require-failed",
    error: { name: "TypeError", message: "no such thing", stack: error.stack, code: "42" },
    meta: { label: "updater", mod: "./updater" },
  });
  if (process.platform !== "win32") assert.equal(statSync(logFile).mode & 0o777, 0o600);
});

test("logs anything that was thrown in a readable form", () => {
  const circular: Record<string, unknown> = {};
  circular.self = circular;
  const cases: [unknown, Record<string, unknown>][] = [
    [null, { message: "(null)", stack: null }],
    [undefined, { message: "(null)", stack: null }],
    ["plain text", { message: "plain text", stack: null }],
    ["x".repeat(5000), { message: `${"x".repeat(4000)}…`, stack: null }],
    [circular, { message: "(unserializable)", stack: null }],
  ];
  for (const [thrown, expected] of cases) {
    report("test", thrown);
    assert.deepEqual(lastError(), expected);
  }
});

test("a page's report keeps its fields and names the frame", async () => {
  const payload = {
    kind: "window.error",
    message: "x is not defined",
    filename: "file:///index.js",
    lineno: 3,
    colno: 0,
    stack: "at line 3",
  };
  assert.deepEqual(await request("crash:report", payload), { ok: true });
  const { source, error, meta } = readLog().at(-1)!;
  assert.equal(source, "renderer");
  assert.deepEqual(error, { ...payload, colno: null, name: null, code: null });
  assert.match(String(meta.senderFrameUrl), /^file:.*index\.html$/);

  await request("crash:report", { reason: "no message", count: 2 });
  assert.equal(lastError().message, '{"reason":"no message","count":2}');
});

test("keys, seed phrases and passwords stay out of the log", () => {
  const key = "0123456789abcdef".repeat(4);
  const seed = "legal winner thank year wave sausage worth useful legal winner thank yellow";
  const cases: [unknown, string][] = [
    [`bad key ${key}, sorry`, "bad key [redacted], sorry"],
    // The cut at 4000 characters must not leave a part of the key.
    [`${"-".repeat(3960)}${key}`, `${"-".repeat(3960)}[redacted]`],
    [`unknown word in: ${seed}`, "unknown word in: [redacted]"],
    [{ words: seed.split(" ") }, '{"words":["[redacted]"]}'],
    [
      { wallet: "a.zan", walletPassword: "hunter2" },
      '{"wallet":"a.zan","walletPassword":"[redacted]"}',
    ],
    [{ message: { password: "hunter2" } }, '{"password":"[redacted]"}'],
  ];
  for (const [thrown, expected] of cases) {
    report("test", thrown);
    assert.equal(lastError().message, expected);
  }
  const error = new Error(`no wallet for ${seed}`);
  report("test", error, { details: { tried: key } });
  assert.doesNotMatch(readFileSync(logFile, "utf8"), new RegExp(`${key}|sausage|hunter2`));

  const sentence =
    "The wallet backend did not stop in time, so it was not started again by this start.";
  report("test", sentence);
  assert.equal(lastError().message, sentence);
});

test("a full log moves to the first backup and that one to the second", () => {
  writeFileSync(`${logFile}.1`, "newer");
  writeFileSync(`${logFile}.2`, "older");
  writeFileSync(logFile, `${" ".repeat(MAX_LOG_BYTES - 2)}\n`);
  note("one byte less", {});
  assert.equal(readFileSync(`${logFile}.1`, "utf8"), "newer");

  writeFileSync(logFile, "x".repeat(MAX_LOG_BYTES));
  note("full", {});
  assert.deepEqual(
    readLog().map(({ source, error }) => [source, error]),
    [["full", null]],
  );
  assert.equal(statSync(`${logFile}.1`).size, MAX_LOG_BYTES);
  assert.equal(readFileSync(`${logFile}.2`, "utf8"), "newer");
  assert.equal(existsSync(`${logFile}.3`), false);
});

test("uploads failures one at a time, but neither notes nor what overflows the queue", async () => {
  const received: { headers: http.IncomingHttpHeaders; entry: Entry }[] = [];
  let allReceived: () => void;
  const done = new Promise<void>((resolve) => (allReceived = resolve));
  const server = http.createServer((incoming, response) => {
    let body = "";
    incoming.on("data", (data) => (body += data));
    incoming.on("end", () => {
      received.push({ headers: incoming.headers, entry: JSON.parse(body) as Entry });
      // A failed upload isn't retried.
      response.writeHead(500).end("no");
      if (received.at(-1)!.entry.source === "report 60") allReceived();
    });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const url = `127.0.0.1:${(server.address() as AddressInfo).port}/crash?from=test`;

  for (const wrong of [`ftp://${url}`, "crash", "", null]) {
    setUploadUrl(`http://${url}`);
    setUploadUrl(wrong);
    report("not uploaded", "failure");
  }
  setUploadUrl(`http://${url}`);
  note("note", {});
  for (let i = 0; i <= 60; i++) report(`report ${i}`, "failure");
  await done;
  setUploadUrl(null);
  server.close();
  server.closeAllConnections();

  // The first is on its way at once; of the 60 behind it the last 50 wait.
  assert.deepEqual(
    received.map(({ entry }) => entry.source),
    ["report 0", ...Array.from({ length: 50 }, (_, i) => `report ${i + 11}`)],
  );
  assert.equal(received[0]!.headers["user-agent"], `ZuderudEviduv/${desktop.appVersion}`);
  assert.equal(received[0]!.headers["content-type"], "application/json");
  assert.deepEqual(
    received.map(({ entry }) => entry),
    readLog().filter((entry) => received.some((sent) => sent.entry.source === entry.source)),
  );
});

test("a log that can't be written loses only the entry", () => {
  rmSync(folder, { recursive: true });
  writeFileSync(folder, "not a folder");
  report("test", "failure");
});

test("output that is no longer read doesn't count as a failure", () => {
  process.stderr.emit("error", new Error("write EPIPE"));
});
