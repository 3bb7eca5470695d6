/*
 * Makes deletion fail as it does for a file that another program holds, and checks that login
 * files can still be written and that a later write clears the old one away.
 */
import assert from "node:assert/strict";
import fs, { existsSync, readFileSync } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { test } from "node:test";
import {
  createLogin,
  removeLoginFile,
  writeLoginFile,
} from "../../../../app/main/monero/program/login-file.js";

test("a login file that another program holds stops no start, and the next one deletes it", (t) => {
  const { mock } = t.mock.method(fs, "rmSync", () => {
    throw Object.assign(new Error("held"), { code: "EPERM" });
  });
  // Named imports of fs see a replaced function only after this call, and the restored one only
  // after the second call below.
  syncBuiltinESMExports();
  const held = writeLoginFile(createLogin());
  removeLoginFile(held);
  const login = createLogin();
  const file = writeLoginFile(login);
  assert.equal(readFileSync(file, "utf8"), `rpc-login=${login.user}:${login.password}\n`);
  assert.equal(existsSync(held), true);

  mock.restore();
  syncBuiltinESMExports();
  writeLoginFile(createLogin());
  assert.equal(existsSync(held), false);
});
