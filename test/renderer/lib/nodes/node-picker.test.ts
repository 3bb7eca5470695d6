import assert from "node:assert/strict";
import { test } from "node:test";
import type { NodeProbe } from "../../../../app/renderer/lib/nodes/known-nodes.js";
import type * as pageModule from "../../../../app/renderer/lib/nodes/node-picker.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const nodePicker: typeof pageModule;

const BADGES: [NodeProbe, string][] = [
  [{ ok: true, latencyMs: 399.4 }, "ok: 399 ms"],
  [{ ok: true, latencyMs: 399.5 }, "slow: 400 ms"],
  [{ ok: true, latencyMs: 999 }, "slow: 999 ms"],
  [{ ok: true, latencyMs: 1260 }, "slow: 1.3 s"],
  [{ ok: false, latencyMs: 5 }, "bad: unreachable"],
  [{ ok: false, outdated: true, latencyMs: 5 }, "bad: outdated (Too old)"],
];

test("shows each node's latest test result, beside options that aren't nodes", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/nodes/node-picker.tsx", "nodePicker");
  const seen = await page.evaluate(
    async (probes) => {
      document.body.innerHTML = `<div id="servers"></div>`;
      const answers: (() => void)[] = [];
      const { showNode, probeNodes } = nodePicker.createNodePicker({
        id: "servers",
        nodes: probes.map((_, index) => ({ address: String(index), label: "Node" })),
        probeNode: (address) =>
          new Promise((resolve) => answers.push(() => resolve(probes[Number(address)]!))),
        firstOption: { value: "auto", label: "Automatic" },
        outdatedText: "Too old",
      });
      const look = async () => {
        await new Promise((resolve) => setTimeout(resolve));
        return [...document.querySelectorAll(".assetOption")].map((row) => {
          const badge = row.querySelector<HTMLElement>(".nodeLatency");
          if (!badge) return row.textContent;
          const tone = badge.className.replace(/nodeLatency ?/, "");
          return `${tone}: ${badge.textContent}${badge.title && ` (${badge.title})`}`;
        });
      };
      const chosen = () => document.querySelector(".assetTriggerLabel")!.textContent;

      const choices = ["auto", "1", "elsewhere:1"].map((address) => {
        showNode(address);
        return chosen();
      });
      probeNodes();
      const early = answers.splice(0);
      probeNodes();
      for (const answer of early) answer();
      const pending = await look();
      for (const answer of answers) answer();
      return { choices, pending, answered: await look(), kept: chosen() };
    },
    BADGES.map(([probe]) => probe),
  );
  assert.deepEqual(seen, {
    choices: ["Automatic", "Node (1)", "Custom…"],
    pending: ["Automatic", ...BADGES.map(() => ": …"), "Custom…"],
    answered: ["Automatic", ...BADGES.map(([, badge]) => badge), "Custom…"],
    kept: "Custom…",
  });
});
