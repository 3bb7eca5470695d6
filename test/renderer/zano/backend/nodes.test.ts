/*
 * Runs the search for the fastest node against a fake bridge that changes the configuration while
 * the search is asking nodes for their height. The returned value and the saved address show
 * whether the search gave way to that change.
 */
import "../../../support/blank-document.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { saveFastestNode } from "../../../../app/renderer/zano/backend/nodes.js";

const OWN_NODE = "my-node.example:10500";

test("the fastest node doesn't replace one that the user chooses during the search", async () => {
  const config = { autoSelectNode: true, daemonAddress: "old:1" };
  let choice: Partial<typeof config>;
  Object.assign(globalThis, {
    localStorage: { getItem: () => null },
    zano: {
      configGet: async () => config,
      configSet: async (change: object) => Object.assign(config, change),
      onConfigChange() {},
      async daemonGetinfo() {
        // Every answer applies the choice, so the change lands after the search has begun and
        // before it can save a result.
        Object.assign(config, choice);
        return { ok: true, height: 1000 };
      },
    },
  });
  const choices = [{ autoSelectNode: false }, { daemonAddress: OWN_NODE }];
  for (choice of choices) {
    Object.assign(config, { autoSelectNode: true, daemonAddress: "old:1" });
    assert.equal(await saveFastestNode(), null);
    // The first choice only turns automatic selection off, so the address must still be old:1. The
    // second sets the address itself.
    assert.equal(config.daemonAddress, choice.daemonAddress ?? "old:1");
  }
  // An empty choice changes nothing during the search. Automatic selection is still on, so the
  // address left by the second case gets replaced.
  choice = {};
  assert.equal(await saveFastestNode(), config.daemonAddress);
  assert.notEqual(config.daemonAddress, OWN_NODE);
});
