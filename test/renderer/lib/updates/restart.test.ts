/*
 * Runs a table of cases against the restart into a downloaded update, with the updater's calls and
 * the user's question stubbed. Both updater calls and the question go through one recorder, so a
 * case can check the order of the steps as well as the text that comes back and the final state of
 * the button.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  askBeforeRestart,
  restartIntoUpdate,
} from "../../../../app/renderer/lib/updates/restart.js";

interface World {
  prepare?: { ok: false; error: string };
  apply?: { ok: false; error: string };
  isWanted?: boolean;
  mayClose?: boolean;
}

const full = { ok: false, error: "The disk is full." } as const;
const steps = ["prepare", "question", "apply"];

const cases: [what: string, World, done: string[], news: string | null][] = [
  ["asks only once everything is ready", {}, steps, "Restarting…"],
  ["doesn't happen if the user says no", { mayClose: false }, steps.slice(0, 2), null],
  ["doesn't ask if it's no longer wanted", { isWanted: false }, steps.slice(0, 1), null],
  [
    "reports why unpacking failed",
    { prepare: full },
    ["prepare"],
    "Couldn't restart: The disk is full.",
  ],
  [
    "reports why the installation failed",
    { apply: full },
    steps,
    "Couldn't restart: The disk is full.",
  ],
];

for (const [what, { prepare, apply, isWanted = true, mayClose = true }, done, news] of cases) {
  test(`a restart into an update ${what}`, async () => {
    const seen: string[] = [];
    const button = { disabled: false } as HTMLButtonElement;
    // Each step must find the button disabled already. The check sits here because the button's
    // state after the restart can't show what it was in between.
    const note = <T>(step: string, answer: T) => {
      assert.equal(button.disabled, true);
      seen.push(step);
      return Promise.resolve(answer);
    };
    const updater: Partial<typeof zano> = {
      updaterPrepare: () => note("prepare", prepare ?? { ok: true }),
      updaterApplyAndRestart: () => note("apply", apply ?? { ok: true }),
    };
    Object.assign(globalThis, { zano: updater });
    askBeforeRestart(() => note("question", mayClose));
    assert.equal(await restartIntoUpdate(button, () => isWanted), news);
    assert.deepEqual(seen, done);
    // The button stays disabled only once the restart has begun. After a refusal (null) or an
    // error it must be usable for another attempt.
    assert.equal(button.disabled, news === "Restarting…");
  });
}
