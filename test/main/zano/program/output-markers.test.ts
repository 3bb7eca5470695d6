import assert from "node:assert/strict";
import { test } from "node:test";
import {
  countRefreshPasses,
  readLoadedAddress,
  scanMarkers,
} from "../../../../app/main/zano/program/output-markers.js";

test("tells a resync from a plain reorganisation by the program's log", () => {
  const both = { syncing: true, fullScan: true };
  assert.deepEqual(scanMarkers("Wallet is getting FULLY resynced due to"), both);
  assert.deepEqual(scanMarkers("DETACHING blockchain on height 1"), { ...both, fullScan: false });
  assert.deepEqual(scanMarkers(null), { syncing: false, fullScan: false });
  const passes = "Refresh done, blocks received: 5\nrefresh done, blocks received: 5\n";
  assert.equal(countRefreshPasses(passes.repeat(2)), 2);
});

test("reads the address at the end of the line, whatever the wallet file is called", () => {
  const line = (file: string) =>
    `[W:ZxCGg3] Loaded wallet file ${file} with public address ZxCGg3nSKL8E, file_size: 138388\n`;
  assert.equal(readLoadedAddress(line("/w/my wallet.zan")), "ZxCGg3nSKL8E");
  assert.equal(readLoadedAddress(line("/w/x with public address ZxOther, .zan")), "ZxCGg3nSKL8E");
  assert.equal(readLoadedAddress("Loading wallet...\n"), undefined);
});
