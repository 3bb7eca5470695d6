import "../support/data-folder.js";
import assert from "node:assert/strict";
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { rmSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { readIfExists, writeFileAtomic } from "../../app/main/atomic-file.js";
import { isSilent, waitForDrive } from "../../app/main/silent-drives.js";
import { isWalletInReach, isWalletMissing } from "../../app/main/wallet-path.js";
import { readMark } from "../../app/main/wallet-program/file-mark.js";
import { temporaryFolder } from "../support/temporary-folder.js";

const SILENCE_S = 3;

test(
  "a drive that doesn't answer blocks nothing, and is used again as soon as it answers",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async () => {
    // Opening a named pipe takes until someone writes to it.
    const file = path.join(temporaryFolder(), "savings.zan");
    execFileSync("mkfifo", [file]);
    const server = spawn("sh", ["-c", `sleep ${SILENCE_S}; : > "$1"`, "sh", file]);
    const start = performance.now();
    assert.equal(readMark(file), null);
    assert.equal(isWalletMissing(file), false);
    assert.equal(isWalletInReach(file), false);
    assert.throws(() => readIfExists(file), /isn't answering/);
    assert.throws(() => writeFileAtomic(file, ""), /isn't answering/);
    const blockedMs = performance.now() - start;
    assert.ok(blockedMs < 1_000, `${blockedMs} ms`);

    const elsewhere = path.join(temporaryFolder(), "other.zan");
    writeFileSync(elsewhere, "other");
    assert.equal(isSilent(elsewhere), false);

    await once(server, "exit");
    rmSync(file);
    await waitForDrive(file);
    assert.equal(readMark(file), "");
  },
);
