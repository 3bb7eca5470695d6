/*
 * Exercises the requests for QR codes, dialogs, restart, camera and wallet lists through their
 * channels. Functions of the shared desktop object are replaced with fakes that record calls or
 * give fixed answers. The replacements stay in place after a test, so each test that depends on
 * one assigns its own first. QR codes are checked by a round trip: the PNG is unpacked into pixels
 * and scanned again.
 */
import assert from "node:assert/strict";
import { existsSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { inflateSync } from "node:zlib";
import decodeQR from "qr/decode.js";
import { registerEngine } from "../../../app/main/wallets/engines.js";
import { fakeEngine } from "../../support/fake-engine.js";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import "../../../app/main/ipc/application.js";
import "../../../app/main/ipc/camera.js";
import "../../../app/main/ipc/dialogs.js";
import "../../../app/main/ipc/wallets.js";
import { hasProvenPassword, recordPassword } from "../../../app/main/wallets/wallet-session.js";
import { desktop, type Desktop } from "../../../app/shell/index.js";
import { request } from "../../support/request.js";
import { NO_WALLETS } from "../../support/wallet-chooser.js";

/** Reads the one kind of PNG that the application writes: one bit a pixel, one block of data. */
function readPixels(dataUrl: string) {
  const png = Buffer.from(dataUrl.replace("data:image/png;base64,", ""), "base64");
  // A PNG begins with 8 signature bytes, then the length and type of the header block, which puts
  // the width at byte 16 and the height at byte 20.
  const [width, height] = [png.readUInt32BE(16), png.readUInt32BE(20)];
  // The four bytes before a block's type give the length of its data, and the data follows right
  // after the type.
  const start = png.indexOf("IDAT");
  const rows = inflateSync(png.subarray(start + 4, start + 4 + png.readUInt32BE(start - 4)));
  const data = new Uint8Array(width * height * 3);
  for (let at = 0; at < width * height; at++) {
    const [x, y] = [at % width, Math.floor(at / width)];
    // Each row has a leading filter byte, which is skipped and not applied, so this works for
    // unfiltered rows only. At a width of 240 a row takes 31 bytes: pixel x = 10, y = 2 is in byte
    // 2 * 31 + 1 + 1 = 64, and shifting by 10 & 7 = 2 brings its bit to the top.
    const isDark = (rows[y * (1 + width / 8) + 1 + (x >> 3)]! << (x & 7)) & 0x80;
    data.fill(isDark ? 0 : 255, at * 3, at * 3 + 3);
  }
  return { width, height, data };
}

test("turns a text into a QR code that can be scanned", async () => {
  for (const text of ["zano:ZxBpkMu?amount=1.5", "é".repeat(500)]) {
    // The added spaces must not end up in the code, as the scan is compared with the bare text.
    // The 500 accented letters take 1000 bytes in UTF-8, which also covers text beyond ASCII.
    const answer = await request("wallet:qr", { text: ` ${text} ` });
    assert.ok(answer.ok);
    const image = readPixels(answer.dataUrl);
    assert.equal(image.width, 240);
    assert.equal(decodeQR(image), text);
  }
  assert.deepEqual(await request("wallet:qr", { text: "   " }), {
    ok: false,
    error: "Missing text",
  });
  // Even the largest QR code holds fewer than 3000 bytes, so this has to come back as a refusal
  // and not as an exception.
  assert.equal((await request("wallet:qr", { text: "x".repeat(5000) })).ok, false);
});

test("passes only known options on to a page's dialog", async () => {
  const shown: unknown[] = [];
  const result = { canceled: true, filePaths: [] };
  Object.assign(desktop, {
    showOpenDialog: async (_parent, options) => {
      // The trip through JSON drops properties that are undefined, which the strict comparison
      // below would otherwise count as a difference.
      shown.push(JSON.parse(JSON.stringify(options)));
      return result;
    },
  } satisfies Partial<Desktop>);

  const filters = [{ name: "Wallet", extensions: ["zan"] }];
  const extra = { title: "Open", filters: [{ ...filters[0]!, command: "x" }], command: "x" };
  assert.deepEqual(await request("dialog:openFile", extra), result);
  await request("dialog:openFile");
  // The unknown "command" is gone from the options and also from within the filter. A request
  // without options still asks for a file.
  assert.deepEqual(shown, [{ title: "Open", filters }, { properties: ["openFile"] }]);
});

test("proposes the wallet folder for a new wallet, and creates it", async () => {
  const { walletsDir } = getUserDataPaths();
  Object.assign(desktop, {
    // The fake looks for the folder at the moment the dialog opens. A path in the answer therefore
    // proves that the folder was created before, not after the user's choice.
    showSaveDialog: async (_parent, { defaultPath }) =>
      existsSync(walletsDir) ? { canceled: false, filePath: defaultPath } : { canceled: true },
  } satisfies Partial<Desktop>);
  assert.equal(await request("dialog:saveWallet"), path.join(walletsDir, "wallet_new.zan"));
});

test("a restart forgets the passwords and stops the engines before it quits", async () => {
  const log: string[] = [];
  const wallet = { chain: "zano", walletFile: "/w/a.zan" } as const;
  recordPassword({ ...wallet, password: "secret" });
  // Looks for the password record while the engine is being stopped, so the plain "stopped" in the
  // log shows that the passwords were forgotten first.
  const stop = async () =>
    log.push(hasProvenPassword(wallet) ? "stopped with a record" : "stopped");
  registerEngine("zano", fakeEngine(stop));
  Object.assign(desktop, {
    relaunchAfterExit: () => void log.push("start again"),
    quit: () => void log.push("quit"),
  } satisfies Partial<Desktop>);
  await request("app:relaunch");
  assert.deepEqual(log, ["stopped", "start again", "quit"]);
});

test("the camera has a switch only on some systems", async (t) => {
  const { platform } = process;
  // The platform is shared by the whole process, so the real one has to return even if an
  // assertion fails.
  t.after(() => Object.defineProperty(process, "platform", { value: platform }));
  const opened: string[] = [];
  Object.assign(desktop, {
    cameraStatus: async () => "denied",
    openExternal: async (url) => void opened.push(url),
  } satisfies Partial<Desktop>);

  Object.defineProperty(process, "platform", { value: "linux" });
  // On Linux the answer is "unknown" although the fake reports "denied".
  assert.deepEqual(await request("camera:access"), { ok: true, status: "unknown" });
  assert.equal((await request("camera:open-settings")).ok, false);
  Object.defineProperty(process, "platform", { value: "win32" });
  assert.deepEqual(await request("camera:access"), { ok: true, status: "denied" });
  assert.equal((await request("camera:open-settings")).ok, true);
  // One entry only: the refused request on Linux opened nothing.
  assert.deepEqual(opened, ["ms-settings:privacy-webcam"]);
});

test("leaves out a network whose wallets can't be read, instead of listing none", async () => {
  const { moneroWalletsDir, bitcoinWalletsDir } = getUserDataPaths();
  mkdirSync(moneroWalletsDir, { recursive: true });
  // Monero recreates the rest of the wallet from this file.
  writeFileSync(path.join(moneroWalletsDir, "savings.keys"), "");
  rmSync(bitcoinWalletsDir, { recursive: true, force: true });
  // A link to itself can't be resolved, so reading this folder fails whatever rights the user has.
  // The real folder has to go first to free the name.
  symlinkSync(bitcoinWalletsDir, bitcoinWalletsDir);

  const lists = await request("app:listAllWallets");
  const walletFile = path.join(moneroWalletsDir, "savings");
  assert.equal("bitcoin" in lists, false);
  const others = { ...NO_WALLETS, monero: [{ name: "savings", walletFile }] };
  // Bitcoin is filled in just for this comparison. The line above has shown that its key is
  // absent, which a page can tell from an empty list.
  assert.deepEqual({ ...lists, bitcoin: [] }, others);
  // Only "savings.keys" is on disk, yet the wallet "savings" counts as existing.
  assert.equal(await request("wallet:fileExists", walletFile), true);
});
