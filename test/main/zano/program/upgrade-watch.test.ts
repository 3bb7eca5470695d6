import assert from "node:assert/strict";
import { test } from "node:test";
import { createUpgradeWatch } from "../../../../app/main/zano/program/upgrade-watch.js";

test("a node's claim of an unknown hard fork only counts while the wallet stands still behind it", async (t) => {
  let seconds = 0;
  t.mock.method(performance, "now", () => seconds * 1000);
  let claim: boolean | null = true;
  const watch = createUpgradeWatch(async () => claim);
  const judgeAt = (at: number, wallet: number | null, node: number | null = 200) => {
    seconds = at;
    return watch.judge(wallet, node);
  };

  for (let at = 0; at < 300; at += 10)
    assert.equal(await judgeAt(at, 50 + at / 10), false, "reads");
  assert.equal(await judgeAt(300, 198), false);
  assert.equal(await judgeAt(400, 198), false, "waits for the newest blocks");
  assert.equal(await judgeAt(401, 198, 201), true);
  claim = null;
  assert.equal(await judgeAt(402, 198, 201), true, "the node's silence proves nothing");
  assert.equal(await judgeAt(403, null), true);
  claim = false;
  assert.equal(await judgeAt(404, 198, 201), false, "another node knows no such fork");
  claim = true;
  assert.equal(await judgeAt(405, 198, 201), true);
  assert.equal(await judgeAt(406, 199, 201), false, "moves on");

  assert.equal(await judgeAt(407, 150), false);
  seconds = 9000;
  watch.noteWake();
  assert.equal(await judgeAt(9001, 150), false, "was asleep");
  assert.equal(await judgeAt(9061, 150), true);
});
