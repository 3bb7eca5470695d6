import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import { statSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import {
  followWalletLog,
  limitWalletLog,
  prepareWalletLog,
} from "../../../../app/main/zano/program/wallet-log.js";

test("the log is only for the owner's eyes, and is emptied when it has grown too large", () => {
  const program = path.join(dataFolder, "simplewallet");
  const log = path.join(dataFolder, "simplewallet.log");
  writeFileSync(log, "of an earlier program\n", { mode: 0o644 });
  prepareWalletLog(program);
  assert.equal(statSync(log).mode & 0o777, 0o600);

  const read = followWalletLog(program);
  writeFileSync(log, "first\n", { flag: "a" });
  assert.equal(read(), "first\n");
  limitWalletLog(program);
  assert.equal(read(), "first\n");
  writeFileSync(log, "x".repeat(6 * 1024 * 1024), { flag: "a" });
  limitWalletLog(program);
  assert.equal(statSync(log).size, 0);
  writeFileSync(log, "next\n", { flag: "a" });
  assert.equal(read(), "next\n");
});
