/*
 * Runs `replaceSilentNode` through a table of situations, one test for each. Two local variables
 * play the saved settings: `ask` may change them as a user would meanwhile, and `saveNode` stores
 * the replacement. Each test then compares the final address and the returned flag.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { createKnownNodes } from "../../../../app/renderer/lib/nodes/known-nodes.js";
import { replaceSilentNode } from "../../../../app/renderer/lib/nodes/node-failover.js";

interface Situation {
  node: string;
  isAuto?: boolean;
  /** The node has been silent for several attempts. */
  isLasting?: boolean;
  /** The latencies of the nodes that respond, in milliseconds. */
  answering: Record<string, number>;
  /** The node that the user sets while the others are being tested. */
  chosenMeanwhile?: string;
  /** The user turns the automatic choice off while the nodes are being tested. */
  isAutoEnded?: boolean;
  /** Undefined if the wallet keeps its node. */
  replacement?: string;
}

/**
 * Nodes a, b and c are known, "own" is not. Without the automatic choice the list's order decides,
 * so b at 900 ms beats c at 5; with it, c wins.
 */
const situations: Record<string, Situation> = {
  "keeps a node that responds": { node: "a", answering: { a: 900, b: 5 } },
  "replaces a silent node with the next one that responds": {
    node: "a",
    isLasting: true,
    answering: { b: 900, c: 5 },
    replacement: "b",
  },
  "keeps a node that the user has picked through a short outage": {
    node: "a",
    answering: { b: 5 },
  },
  "never replaces a node that the user has typed": {
    node: "own",
    isLasting: true,
    answering: { b: 5 },
  },
  "replaces an empty address": { node: "", isLasting: true, answering: { b: 5 }, replacement: "b" },
  "chooses the fastest node automatically": {
    node: "a",
    isAuto: true,
    answering: { b: 900, c: 5 },
    replacement: "c",
  },
  "keeps the user's own node while offline": { node: "own", isAuto: true, answering: {} },
  "keeps a node that the user has chosen meanwhile": {
    node: "a",
    isLasting: true,
    answering: { b: 5 },
    chosenMeanwhile: "c",
  },
  "keeps the node if the automatic choice is turned off meanwhile": {
    node: "own",
    isAuto: true,
    answering: { b: 5 },
    isAutoEnded: true,
  },
};

for (const [name, situation] of Object.entries(situations)) {
  test(name, async () => {
    const { node, answering, isLasting = false, chosenMeanwhile, replacement } = situation;
    let daemonAddress = node;
    let autoSelectNode = situation.isAuto ?? false;
    const hasReplaced = await replaceSilentNode({
      knownNodes: createKnownNodes({
        nodes: ["a", "b", "c"].map((address) => ({ address, label: address })),
        async ask(address) {
          // The user's change takes effect once a node is asked, so it comes after the test has
          // begun and before a replacement is saved.
          daemonAddress = chosenMeanwhile ?? daemonAddress;
          if (situation.isAutoEnded) autoSelectNode = false;
          return { ok: address in answering, latencyMs: answering[address] };
        },
      }),
      isLasting,
      // Returns the current values at each call, so a second reading can notice what changed
      // during the test.
      readSettings: async () => ({ daemonAddress, autoSelectNode }),
      saveNode: async (address) => (daemonAddress = address),
      tell: () => {},
    });
    // If b responds but the user has chosen c meanwhile, c must remain and the flag must be false.
    assert.equal(daemonAddress, replacement ?? chosenMeanwhile ?? node);
    assert.equal(hasReplaced, Boolean(replacement));
  });
}
