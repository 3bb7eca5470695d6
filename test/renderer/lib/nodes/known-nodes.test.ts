/*
 * Checks which known node is picked, how long the pick waits, and how far a node may lag behind
 * the wallet. Mocked timers make the waiting times exact.
 */
import assert from "node:assert/strict";
import { test, type TestContext } from "node:test";
import { createKnownNodes } from "../../../../app/renderer/lib/nodes/known-nodes.js";

const SETTLE_MS = 300;

/** Picks from nodes that respond after the given times; undefined means never. */
async function pick(t: TestContext, answerTimes: Record<string, number | undefined>) {
  const { pickFastestNode } = createKnownNodes({
    nodes: Object.keys(answerTimes).map((address) => ({ address, label: address })),
    ask: (address) =>
      new Promise((resolve) => {
        const latencyMs = answerTimes[address];
        // The reported latency must not matter, so here it contradicts the actual order.
        const answer = { ok: true, height: 9, latencyMs: 1000 - (latencyMs ?? 0) };
        if (latencyMs !== undefined) setTimeout(resolve, latencyMs, answer);
      }),
    settleMs: SETTLE_MS,
  });
  let picked: string | null | undefined;
  void pickFastestNode().then((address) => (picked = address));
  let passedMs = 0;
  for (; picked === undefined; passedMs += 50) {
    assert.ok(passedMs <= 2000, "the pick goes on after its deadline");
    // Each step moves the mocked clock, then lets pending promises run. `setImmediate` still works
    // because only `setTimeout` is mocked.
    t.mock.timers.tick(50);
    await new Promise(setImmediate);
  }
  return [picked, passedMs];
}

test("waits only a moment for other nodes after the first has responded", async (t) => {
  t.mock.timers.enable({ apis: ["setTimeout"] });
  // The response at 100 ms ends the wait at 400. By then b has reported 650 ms against 900 from a,
  // while c is too late at 450.
  assert.deepEqual(await pick(t, { a: 100, b: 350, c: 450, d: undefined }), ["b", 400]);
  // All nodes have responded by 200 ms, so the rest of the wait is skipped.
  assert.deepEqual(await pick(t, { a: 100, b: 200 }), ["b", 200]);
  assert.deepEqual(await pick(t, { a: undefined }), [null, 2000]);
});

test("offers a node far behind the wallet only to a caller that asks the user, and as a last resort", async () => {
  const next = async (heights: Record<string, number>) => {
    const { pickFastestNode, nextCompatibleNode } = createKnownNodes({
      nodes: ["a", "b", "c"].map((address) => ({ address, label: address })),
      ask: async (address) => ({ ok: address in heights, height: heights[address] }),
      getReadHeight: () => 1000,
      settleMs: 0,
    });
    const byUser = await nextCompatibleNode("a", { mayBeBehind: true });
    return [await pickFastestNode(), await nextCompatibleNode("a"), byUser].map((found) =>
      found && typeof found === "object" ? found.address : found,
    );
  };
  // At a height of 1000, 899 is too far behind and 900 is not. Once c qualifies, even the caller
  // that accepts b gets c.
  assert.deepEqual(await next({ b: 899 }), [null, null, "b"]);
  assert.deepEqual(await next({ b: 899, c: 900 }), ["c", "c", "c"]);
});
