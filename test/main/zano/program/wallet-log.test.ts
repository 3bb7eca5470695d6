import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { closeSync, openSync, statSync, writeFileSync, writeSync } from "node:fs";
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
  assert.match(read(), /x\nlast\n$/);
  assert.equal(statSync(file).size, 0);
  writeSync(program, "next\n");
  assert.equal(read(), "next\n");
  assert.equal(read(), "");
});
