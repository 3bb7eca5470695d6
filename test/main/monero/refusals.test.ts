import assert from "node:assert/strict";
import { test } from "node:test";
import { describeRefusal } from "../../../app/main/monero/payments/refusals.js";
import { setMoneroState } from "../../../app/main/monero/state.js";

test("doesn't call a wallet program busy that waits for a silent node or can't read on", () => {
  const silence = new Error("RPC request timed out after 20000ms");
  assert.match(describeRefusal(silence), /busy reading the chain/);
  setMoneroState({ missesUpgrade: true });
  assert.match(describeRefusal(silence), /^Nothing was sent\. Monero has had an upgrade/);
  setMoneroState({ nodeUnreachable: true });
  assert.match(describeRefusal(silence), /can't reach its Monero node.+internet connection/);
});
