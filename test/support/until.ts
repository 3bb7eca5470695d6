import assert from "node:assert/strict";
import { setTimeout as delay } from "node:timers/promises";

/** Long enough for a busy machine, which is slow even to unpack the application. On others no wait comes near it. */
export const WAIT_LIMIT_MS = 120_000;

/** Waits for something that no page shows. `what` names it in the error after a timeout. */
export async function until(what: string, isSo: () => boolean | Promise<boolean>): Promise<void> {
  for (const deadline = Date.now() + WAIT_LIMIT_MS; !(await isSo()); await delay(20)) {
    assert.ok(Date.now() < deadline, `Waited in vain: ${what}`);
  }
}
