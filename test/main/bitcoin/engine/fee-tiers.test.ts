/*
 * Tests fee estimates with a fake manager in the session, whose answer depends on the number of
 * blocks asked for. The session is shared module state, so it is cleared after each test.
 */
import assert from "node:assert/strict";
import { afterEach, test } from "node:test";
import { estimateFeeTiers } from "../../../../app/main/bitcoin/engine/fee-tiers.js";
import { type BitcoinSession, setSession } from "../../../../app/main/bitcoin/engine/session.js";
import { answeredError } from "../../../../app/main/request-errors.js";

afterEach(() => setSession(null));

/** Opens a session on a network that the explorer doesn't know. */
function openWith(request: (method: string, params: [blocks: number]) => Promise<unknown>): void {
  const manager = { connected: true, request };
  setSession({ network: "testnet4", manager } as unknown as BitcoinSession);
}

test("uses the lowest rates when the server can't estimate any, and none when it doesn't reply", async () => {
  // A rate of 0.0002 BTC per 1,000 vbytes is 20 sat per vbyte, the fast tier. The -1 and the
  // refusal above 6 blocks fall back to 2 and 1.
  openWith(async (_, [blocks]) => {
    if (blocks > 6) throw answeredError("not supported");
    return blocks > 2 ? -1 : 0.0002;
  });
  assert.deepEqual(await estimateFeeTiers(), { fast: 20, normal: 2, slow: 1 });

  // The slower tiers would get 10 sat per vbyte, but one timeout rejects the whole estimate.
  openWith(async (_, [blocks]) => {
    if (blocks > 2) return 0.0001;
    throw new Error("Electrum request timed out: blockchain.estimatefee");
  });
  await assert.rejects(estimateFeeTiers(), /^Error: The Electrum server didn't say/);
});
