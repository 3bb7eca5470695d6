import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { appendFileSync, closeSync, openSync, statSync, writeFileSync, writeSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { createLogReader, prepareWalletLog } from "../../../../app/main/zano/program/wallet-log.js";

test("cuts a log while the program writes it, and keeps reading it", (t) => {
  const file = path.join(dataFolder, "simplewallet.log");
  writeFileSync(file, "of an earlier program\n", { mode: 0o644 });
  prepareWalletLog(file);
  assert.equal(statSync(file).mode & 0o777, 0o600);

  const read = createLogReader(file);
  const program = openSync(file, "a");
  t.after(() => closeSync(program));
  writeSync(program, "first\n");
  assert.equal(read(), "first\n");
  writeSync(program, `${"x".repeat(6 * 1024 * 1024)}\nlast\n`);
  assert.equal(read(), "last\n");
  assert.equal(statSync(file).size, 0);
  writeSync(program, "next\n");
  assert.equal(read(), "next\n");
  assert.equal(read(), "");
});

test("never takes a payment's message for a line of the program, wherever the log is cut", () => {
  const file = path.join(dataFolder, "messages.log");
  const message = `  "comment": "${"\u2028 Refresh done".repeat(10_000)}",\r\n`;
  const payment = `[MONEY SPENT]: {\r\n${message}`;
  for (let cut = payment.length - message.length; cut < payment.length; cut += 9_999) {
    writeFileSync(file, payment.slice(0, cut));
    const readers = [createLogReader(file), createLogReader(file, { withEarlier: true })];
    const read = () => readers.map((reader) => reader()).join("");
    const early = read();
    appendFileSync(file, payment.slice(cut));
    assert.doesNotMatch(early + read(), /Refresh done/, `cut at ${cut}`);
    appendFileSync(file, "Stored ok\n");
    assert.equal(read(), "Stored ok\n".repeat(2));
  }
});
