import assert from "node:assert/strict";
import { test } from "node:test";
import {
  countRefreshPasses,
  createDeafRpcDetector,
  readLoadedAddress,
  scanMarkers,
  shouldPromoteToRunning,
} from "../../../../app/main/zano/program/signs.js";

test("a server is deaf when scan passes finish but no probe is answered", () => {
  const deafAfter = (...passes: number[]) => {
    const detector = createDeafRpcDetector();
    return passes.map((count) => detector.note("unanswered", count)).at(-1);
  };
  assert.equal(deafAfter(1, 1, 1, 1), true);
  assert.equal(deafAfter(0, 0, 0, 3), true);
  assert.equal(deafAfter(0, 0, 0, 2), false);
  assert.equal(deafAfter(9, 9, 9), false);

  const detector = createDeafRpcDetector();
  for (let i = 0; i < 3; i++) detector.note("unanswered", 3);
  assert.equal(detector.note("skipped", 3), false);
  assert.equal(detector.note("unanswered", 0), true);
  assert.equal(detector.note("answered", 9), false);
  assert.equal(detector.note("unanswered", 9), false);
});

test("tells a resync from a plain reorganisation by the program's log", () => {
  const both = { syncing: true, fullScan: true };
  assert.deepEqual(scanMarkers("Wallet is getting FULLY resynced due to"), both);
  assert.deepEqual(scanMarkers("DETACHING blockchain on height 1"), { ...both, fullScan: false });
  assert.deepEqual(scanMarkers(null), { syncing: false, fullScan: false });
  const passes = "Refresh done, blocks received: 5\nrefresh done, blocks received: 5\n";
  assert.equal(countRefreshPasses(passes.repeat(2)), 2);
});

test("a reply makes a live program count as running, unless it is stopping", () => {
  const alive = { procAlive: true, rpcAnswered: true };
  const promoted = (["stopped", "starting", "running", "stopping"] as const).filter((status) =>
    shouldPromoteToRunning({ ...alive, status }),
  );
  assert.deepEqual(promoted, ["stopped", "starting"]);
  assert.equal(shouldPromoteToRunning({ ...alive, procAlive: false, status: "stopped" }), false);
});

test("reads the address at the end of the line, whatever the wallet file is called", () => {
  const line = (file: string) =>
    `[W:ZxCGg3] Loaded wallet file ${file} with public address ZxCGg3nSKL8E, file_size: 138388\n`;
  assert.equal(readLoadedAddress(line("/w/my wallet.zan")), "ZxCGg3nSKL8E");
  assert.equal(readLoadedAddress(line("/w/x with public address ZxOther, .zan")), "ZxCGg3nSKL8E");
  assert.equal(readLoadedAddress("Loading wallet...\n"), undefined);
});
