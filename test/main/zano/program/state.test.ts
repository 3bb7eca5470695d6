import assert from "node:assert/strict";
import { test } from "node:test";
import type { SimplewalletState } from "../../../../app/contract/records/zano.js";
import { init, setSimplewalletState } from "../../../../app/main/zano/program/state.js";
import type { DesktopWindow } from "../../../../app/shell/index.js";

test("sends a new status at once, and other changes together", (t) => {
  t.mock.timers.enable({ apis: ["setTimeout"] });
  const sent: SimplewalletState[] = [];
  const window = {
    isDestroyed: () => false,
    send: (channel: string, payload: SimplewalletState) => {
      assert.equal(channel, "simplewallet:state");
      sent.push(payload);
    },
  };
  init(window as unknown as DesktopWindow);

  for (let walletHeight = 1; walletHeight <= 10; walletHeight++) {
    setSimplewalletState({ status: "stopped", walletHeight });
    t.mock.timers.tick(5);
  }
  t.mock.timers.tick(149);
  assert.equal(sent.length, 0);
  t.mock.timers.tick(1);
  assert.deepEqual(sent, [{ status: "stopped", walletHeight: 10 }]);

  setSimplewalletState({ scanPct: 5 });
  setSimplewalletState({ status: "starting" });
  assert.deepEqual(sent[1], { status: "starting", walletHeight: 10, scanPct: 5 });
  t.mock.timers.tick(1000);
  assert.equal(sent.length, 2);
});
