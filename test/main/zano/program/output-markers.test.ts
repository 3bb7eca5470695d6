/*
 * Checks how the program's log is read: which phrases mean syncing or a full scan, how many
 * refresh passes are counted, and which log line belongs to a given wallet file.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  countRefreshPasses,
  scanMarkers,
} from "../../../../app/main/zano/program/output-markers.js";
import { findLoadedWallet } from "../../../../app/main/zano/program/wallet-log.js";

test("tells a resync from a plain reorganisation by the program's log", () => {
  const both = { syncing: true, fullScan: true };
  assert.deepEqual(scanMarkers("Wallet is getting FULLY resynced due to"), both);
  assert.deepEqual(scanMarkers("[W:ZxCuuw] Reseting genesis block..."), both);
  // Detaching counts as syncing but not as a full scan, unlike the two phrases above, which set
  // both flags.
  assert.deepEqual(scanMarkers("DETACHING blockchain on height 1"), { ...both, fullScan: false });
  assert.deepEqual(scanMarkers(null), { syncing: false, fullScan: false });
  // Repeated twice, this makes four lines, two in each spelling, and the count must be 2.
  const passes = "Refresh done, blocks received: 5\nrefresh done, blocks received: 5\n";
  assert.equal(countRefreshPasses(passes.repeat(2)), 2);
});

test("recognises a wallet whose path the program prints with other letters", () => {
  // Real path first, printed path second. Cyrillic letters keep just the low byte of their code: М
  // is U+041C and becomes \x1c, о is U+043E and becomes ">". Њ turns into a line break, so one
  // entry spans two lines. The last path contains the very words that precede an address, and
  // ZxOther must not be taken for it.
  const printed = [
    ["/w/Мой кошелёк.zan", "/w/\x1c>9 :>H5;Q:.zan"],
    ["/w/Његош é😀.zan", "/w/\n53>H \ufffd\0.zan"],
    ["/w/my savings.zan", "/w/my savings.zan"],
    ["/w/x with public address ZxOther, .zan", "/w/x with public address ZxOther, .zan"],
  ] as const;
  const line = (file: string, name: string) =>
    `[W:${name}] Loaded wallet file ${file} with public address ${name}nSK, file_size: 1\n`;
  const log = printed.map(([, file], index) => line(file, `Zx${index}`)).join("");
  for (const [index, [walletFile]] of printed.entries()) {
    const { name, address } = findLoadedWallet(log, walletFile);
    assert.deepEqual({ name, address }, { name: `Zx${index}`, address: `Zx${index}nSK` });
  }
  assert.equal(findLoadedWallet(log, "/w/other.zan").address, undefined);
});
