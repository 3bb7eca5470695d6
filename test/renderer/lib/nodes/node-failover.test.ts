import assert from "node:assert/strict";
import { test } from "node:test";
import { createKnownNodes } from "../../../../app/renderer/lib/nodes/known-nodes.js";
import { replaceSilentNode } from "../../../../app/renderer/lib/nodes/node-failover.js";

interface Situation {
  node: string;
  isAuto?: boolean;
  /** The latencies of the nodes that respond, in milliseconds. */
  answering: Record<string, number>;
  /** The node that the user sets while the others are being tested. */
  chosenMeanwhile?: string;
  /** Undefined if the wallet keeps its node. */
  replacement?: string;
}

const situations: Record<string, Situation> = {
  "a node that answers stays": { node: "a", answering: { a: 900, b: 5 } },
  "a silent node gives way to the next that answers": {
    node: "a",
    answering: { b: 900, c: 5 },
    replacement: "b",
  },
  "the automatic choice takes the fastest": {
    node: "a",
    isAuto: true,
    answering: { b: 900, c: 5 },
    replacement: "c",
  },
  "without a network the user's own node stays": { node: "own", isAuto: true, answering: {} },
  "a node chosen meanwhile stays": { node: "a", answering: { b: 5 }, chosenMeanwhile: "c" },
};

for (const [name, situation] of Object.entries(situations)) {
  test(name, async () => {
    const { node, isAuto = false, answering, chosenMeanwhile, replacement } = situation;
    let daemonAddress = node;
    const hasReplaced = await replaceSilentNode({
      knownNodes: createKnownNodes({
        nodes: ["a", "b", "c"].map((address) => ({ address, label: address })),
        async ask(address) {
          daemonAddress = chosenMeanwhile ?? daemonAddress;
          return { ok: address in answering, latencyMs: answering[address] };
        },
      }),
      readSettings: async () => ({ daemonAddress, autoSelectNode: isAuto }),
      saveNode: async (address) => (daemonAddress = address),
      tell: () => {},
    });
    assert.equal(daemonAddress, replacement ?? chosenMeanwhile ?? node);
    assert.equal(hasReplaced, Boolean(replacement));
  });
}
