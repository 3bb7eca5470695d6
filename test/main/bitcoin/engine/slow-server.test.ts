/*
 * Checks when the watch gives up on a server that has shown no balance. The fake manager moves to
 * a new port whenever it is left and starts the watch again for that server, while pass moves the
 * mocked time second by second.
 */
import assert from "node:assert/strict";
import { mock, test } from "node:test";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { ElectrumManager } from "../../../../app/main/bitcoin/electrum/manager.js";
import {
  type BitcoinSession,
  setSession,
  type Stage,
} from "../../../../app/main/bitcoin/engine/session.js";
import { createSlowServerWatch } from "../../../../app/main/bitcoin/engine/slow-server.js";

test("gives each further server twice the time, until there is a balance to show", async (t) => {
  mock.timers.enable({ apis: ["setTimeout"] });
  t.after(() => {
    mock.timers.reset();
    setSession(null);
  });
  const session = {
    timing: { firstLookMs: 15_000 },
    inFlight: new Set<string>(),
    stage: "nothing" as Stage,
  };
  let port = 0;
  const leftAt: number[] = [];
  let seconds = 0;
  const manager = {
    currentServer: { host: "one", port },
    async leaveServer() {
      leftAt.push(seconds);
      this.currentServer = { host: "one", port: ++port };
      void watch(this.currentServer);
    },
  };
  const watch = createSlowServerWatch(
    session as unknown as BitcoinSession,
    manager as unknown as ElectrumManager,
  );
  setSession(session as unknown as BitcoinSession);
  const pass = async (end: number) => {
    // The counter rises after the tick, so leaving after 15 seconds is recorded as 14.
    for (; seconds < end; seconds++) {
      mock.timers.tick(1_000);
      await nextTurn();
    }
  };

  void watch(manager.currentServer);
  await pass(40);
  session.inFlight.add("a payment");
  await pass(50);
  session.inFlight.clear();
  await pass(200);
  session.stage = "from-file";
  await pass(1_000);
  // The second server's 30 seconds end at 45, during the payment, so it gets 30 more, until 75.
  // The third gets 60, until 135. The fourth would be left at 255, but a balance from the file is
  // there by then.
  assert.deepEqual(leftAt, [14, 74, 134]);
});
