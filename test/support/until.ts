import assert from "node:assert/strict";
import { setTimeout as delay } from "node:timers/promises";

/** For a busy machine, which takes its time even to unpack a whole application. On others nothing comes near it. */
export const WAIT_LIMIT_MS = 120_000;

/** Waits for something that no page shows. `what` names it for a test that waited in vain. */
export async function until(what: string, isSo: () => boolean | Promise<boolean>): Promise<void> {
  for (const deadline = Date.now() + WAIT_LIMIT_MS; !(await isSo()); await delay(20)) {
    assert.ok(Date.now() < deadline, `Waited in vain: ${what}`);
  }
}
