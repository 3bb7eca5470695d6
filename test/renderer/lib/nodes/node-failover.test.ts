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
  "keeps a node that responds": { node: "a", answering: { a: 900, b: 5 } },
  "replaces a silent node with the next one that responds": {
    node: "a",
    answering: { b: 900, c: 5 },
    replacement: "b",
  },
  "chooses the fastest node automatically": {
    node: "a",
    isAuto: true,
    answering: { b: 900, c: 5 },
    replacement: "c",
  },
  "keeps the user's own node while offline": { node: "own", isAuto: true, answering: {} },
  "keeps a node that the user has chosen meanwhile": {
    node: "a",
    answering: { b: 5 },
    chosenMeanwhile: "c",
  },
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
