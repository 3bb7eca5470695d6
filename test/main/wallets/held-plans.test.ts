import assert from "node:assert/strict";
import { test } from "node:test";
import { createHeldPlans } from "../../../app/main/wallets/held-plans.js";

test("a plan can be confirmed for two minutes, and no longer", (t) => {
  t.mock.timers.enable({ apis: ["Date"] });
  const expired = { message: /^This send preview has expired/ };
  const plans = createHeldPlans<string>();
  const first = plans.hold("first");
  t.mock.timers.tick(60_000);
  const second = plans.hold("second");
  t.mock.timers.tick(60_000);
  assert.deepEqual([plans.find(first), plans.find(second)], ["first", "second"]);
  t.mock.timers.tick(1);
  assert.throws(() => plans.find(first), expired);
  assert.equal(plans.find(second), "second");
  plans.clear();
  assert.throws(() => plans.find(second), expired);
});

test("beyond the limit, the oldest plan is dropped", () => {
  const plans = createHeldPlans<string>({ most: 2 });
  const ids = ["first", "second", "third"].map((plan) => plans.hold(plan));
  assert.deepEqual(
    ids.map((id) => plans.peek(id)),
    [null, "second", "third"],
  );
});
