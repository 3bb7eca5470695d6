/*
 * Tries the right password, two near misses and a wrong one at the same time on alice's wallet
 * while the application runs, and compares the status of each. Afterwards the key file must still
 * hold the same bytes, and no monero-check folder may be left among the user data.
 */
import { startApplication } from "./requests/support.js";
import assert from "node:assert/strict";
import { existsSync, readFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import { checkPassword } from "../../../app/main/monero/check-password.js";
import { moneroIsMissing } from "../../../peers/monero/index.js";

test(
  "the wallet program tells the right password from a wrong one, and changes nothing",
  { skip: moneroIsMissing },
  async (t) => {
    const application = await startApplication();
    const { alice } = application;
    t.after(() => application.stop());
    const keys = readFileSync(`${alice.file}.keys`);
    const check = async (password: string) =>
      (await checkPassword({ walletFile: alice.file, password })).status;
    // Whitespace belongs to the password, so trimming the input on its way would turn the second
    // and third result into "verified".
    const typed = [alice.password, `${alice.password} `, `${alice.password}\n`, "wrong"];
    assert.deepEqual(await Promise.all(typed.map(check)), [
      "verified",
      "bad-password",
      "bad-password",
      "bad-password",
    ]);
    assert.deepEqual(readFileSync(`${alice.file}.keys`), keys);
    assert.ok(!existsSync(path.join(getUserDataPaths().userData, "monero-check")));
  },
);
