/*
 * Checks the verdict on a wallet after the computer has slept, drawn from the length of the nap
 * and two samples of wallet and node heights.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  evaluateResumeProbe,
  type ResumeVerdict,
} from "../../../../app/main/zano/program/resume-check.js";

test("only a wallet that stands still under a node that moved on has lost its link", () => {
  type Heights = [wallet: number | null, node: number | null];
  // Wallet and node height, first sample then second. From [100, 102] to [100, 103] the node
  // gained a block and the wallet didn't. A height of 0 or null proves nothing.
  const cases: [ResumeVerdict, Heights, Heights][] = [
    ["stale-link", [100, 102], [100, 103]],
    ["healthy", [100, 102], [100, 102]],
    ["healthy", [100, 200], [101, 200]],
    ["healthy", [100, 200], [90, 200]],
    ["inconclusive", [0, 200], [0, 200]],
    ["inconclusive", [100, 0], [100, 200]],
    ["inconclusive", [100, 200], [100, null]],
    ["inconclusive", [null, 200], [100, 200]],
  ];
  for (const [verdict, ...heights] of cases) {
    const samples = heights.map(([walletHeight, daemonHeight]) => ({ walletHeight, daemonHeight }));
    assert.equal(evaluateResumeProbe({ napMs: 60_001, samples }), verdict, JSON.stringify(heights));
  }
  const stale = { walletHeight: 100, daemonHeight: 200 };
  const samples = [stale, stale];
  // Exactly 60,000 ms is still too short to suspect a problem; one more makes the samples count,
  // and then a single one isn't enough.
  assert.equal(evaluateResumeProbe({ napMs: 60_000, samples }), "healthy");
  assert.equal(evaluateResumeProbe({ napMs: 60_001, samples: [stale] }), "inconclusive");
  assert.equal(evaluateResumeProbe({ napMs: 0, procAlive: false }), "dead");
});
