import assert from "node:assert/strict";
import { test } from "node:test";
import { PRODUCT_SITE } from "../../../../app/contract/build-settings.js";
import {
  describeSync,
  type SyncDescriptor,
  type SyncRecord,
} from "../../../../app/renderer/lib/sync/describe-sync.js";

// The page that it describes the state for.
Object.assign(globalThis, { document: { documentElement: { dataset: { chain: "monero" } } } });

const now = 1_000_000_000;
const grouped = (value: number) => value.toLocaleString();

test("describes the state by the first condition that applies", () => {
  const running = { status: "running" } as const;
  const starting = { status: "starting" } as const;
  const heights = { walletHeight: 2000, daemonHeight: 3000 };
  const cases: [SyncRecord, Partial<SyncDescriptor>][] = [
    [
      {},
      {
        headline: "Offline",
        detail: "",
        hint: "The wallet backend is not running.",
        tone: "bad",
        stale: false,
        pct: null,
        rows: [],
      },
    ],
    [
      { ...running, nodeProbe: "unreachable" },
      {
        headline: "Offline",
        detail: "Node not reachable",
        tone: "bad",
        stale: true,
        canRetry: false,
      },
    ],
    [
      { nodeProbe: "reachable" },
      { headline: "Locked", detail: "Node ready", tone: "idle", stale: false },
    ],
    [{ status: "stopping", isScanning: true }, { headline: "Offline" }],
    [
      { status: "stopped", syncProblem: "Port 1 is in use." },
      { headline: "Offline", detail: "Port 1 is in use.", tone: "bad", canRetry: true },
    ],
    [
      { ...running, hasLostFiles: true, syncProblem: "Busy" },
      { headline: "Files missing", tone: "bad", canRetry: false },
    ],
    [
      { ...running, isDiskFull: true },
      { headline: "Disk full", tone: "warn", canRetry: false },
    ],
    [
      { status: "stopped", isDiskFull: true },
      { headline: "Disk full", tone: "bad", canRetry: true },
    ],
    [
      { ...running, dueRescan: {} },
      { headline: "Rescan needed", detail: "Balances may be wrong", tone: "warn" },
    ],
    [
      { ...running, dueRescan: { isUnchanged: true } },
      { headline: "Rescan unfinished", detail: "The wallet is as it was before" },
    ],
    [
      { ...running, dueRescan: {}, daemonHeight: 3000, daemonLinkDown: true },
      { headline: "Reconnecting" },
    ],
    [
      {
        ...running,
        daemonHeight: 3000,
        daemonLinkDown: true,
        walletUnresponsive: true,
        syncStalled: true,
      },
      { headline: "Reconnecting", tone: "warn", stale: true, canRetry: true },
    ],
    [
      { ...running, daemonHeight: 3000, daemonLinkDown: true, keepsNode: true },
      { headline: "Offline", tone: "bad", canRetry: true },
    ],
    // The connection to a node that was never reached can't have been lost.
    [
      { ...running, daemonLinkDown: true },
      { headline: "Offline", detail: "Node not reachable", tone: "bad" },
    ],
    [
      { ...running, walletUnresponsive: true, syncStalled: true, lastAnswerAt: now - 240_000 },
      { headline: "Not responding", detail: "No response for 4 min", tone: "bad" },
    ],
    [
      { ...running, missesUpgrade: true, walletUnresponsive: true, syncStalled: true },
      {
        headline: "Update needed",
        advice: `Monero has had an upgrade that this version doesn't know. Your coins are safe. Get the newest version from ${PRODUCT_SITE}.`,
        stale: true,
      },
    ],
    [
      { ...running, walletUnresponsive: true },
      { headline: "Not responding", detail: "The wallet stopped answering" },
    ],
    [
      { ...running, syncStalled: true, syncProblem: "Busy" },
      { headline: "Sync stalled", detail: "Block progress stopped", tone: "warn" },
    ],
    [
      { ...running, syncProblem: " The node is busy. " },
      {
        headline: "Sync failed",
        detail: "The node is busy.",
        advice: "The last attempt to read new blocks failed: The node is busy.",
      },
    ],
    [
      { ...running, ...heights, isScanning: true, scanEtaMs: 120_000 },
      {
        headline: "Scanning 66%",
        detail: `~2 min left · ${grouped(1000)} blocks to go`,
        hint: `Block ${grouped(2000)} of ${grouped(3000)} — balances and history update when the scan finishes.`,
        pct: 66,
        blocksRemaining: 1000,
      },
    ],
    [
      { ...running, isScanning: true, daemonHeight: 3000 },
      { headline: "Scanning…", detail: `Reading ${grouped(3000)} blocks`, pct: null },
    ],
    [
      { ...running, isScanning: true, walletHeight: 3000, daemonHeight: 3000 },
      { headline: "Scanning 99%", detail: "Reading the chain" },
    ],
    [
      { ...running, ...heights, isScanning: true, scanBlocksRemaining: 1, walletHeight: 500 },
      {
        detail: "1 block to go",
        hint: `Block ${grouped(2999)} of ${grouped(3000)} — balances and history update when the scan finishes.`,
      },
    ],
    [
      { ...running, ...heights, isScanning: true, scanBlocksRemaining: 0, scanEtaMs: 0 },
      { detail: "finishing up" },
    ],
    // A node that was never reached can't be scanned.
    [
      { ...starting, isScanning: true },
      { headline: "Connecting", detail: "Starting the wallet…" },
    ],
    [
      { ...running, walletHeight: 2000, isScanning: true },
      { headline: "Connecting", detail: "Checking the node…" },
    ],
    [starting, { headline: "Connecting", detail: "Starting the wallet…", tone: "warn" }],
    [
      { ...running, ...heights, daemonHeight: 2000, isNodeSyncing: true },
      { headline: "Node behind", detail: `The node is at block ${grouped(2000)}`, tone: "warn" },
    ],
    [
      { ...running, ...heights },
      { headline: "Connected", detail: `Block ${grouped(2000)}`, tone: "ok", advice: "" },
    ],
    [
      { ...running, walletHeight: 2000 },
      { headline: "Connecting", detail: "Checking the node…" },
    ],
    [
      { ...running, daemonHeight: 3000 },
      { headline: "Connecting", detail: "Starting the wallet…" },
    ],
  ];
  for (const [record, expected] of cases) {
    const described = describeSync(record, { now });
    const seen = Object.fromEntries(
      Object.keys(expected).map((key) => [key, described[key as keyof SyncDescriptor]]),
    );
    assert.deepEqual(seen, expected);
  }
});

test("never shows 100 % for a wallet that is still scanning", () => {
  const scan = (walletHeight: number) =>
    describeSync({ status: "running", isScanning: true, walletHeight, daemonHeight: 1000 }).pct;
  assert.deepEqual([scan(290), scan(999), scan(1000)], [29, 99, 99]);
  assert.equal(describeSync({ status: "running", syncStalled: true, scanPct: 100 }).pct, 100);
});

test("the details list what is known, in a fixed order", () => {
  const { rows } = describeSync(
    {
      status: "running",
      isScanning: true,
      walletHeight: 1500,
      daemonHeight: 2000,
      scanEtaMs: 0,
      scanBlocksPerSec: 0.04,
      transfersCount: 0,
      lastAnswerAt: now - 5000,
      lastHeightProgressAt: now - 300_000,
    },
    { now, nodeLabel: "Seoul" },
  );
  assert.deepEqual(
    rows.map(({ label, value }) => `${label}: ${value}`),
    [
      `Wallet block: ${grouped(1500)}`,
      `Network block: ${grouped(2000)}`,
      "Blocks remaining: 500",
      "Estimated time: finishing up",
      "Speed: 0.04 blocks/sec",
      "Transfers found: 0",
      "Last response: just now",
      "Last block progress: 5 min ago",
      "Node: Seoul",
    ],
  );
});
