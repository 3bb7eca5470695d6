import assert from "node:assert/strict";
import { test } from "node:test";
import { createSendForm } from "../../../../app/renderer/lib/send/send-form.js";

test("a change of session clears the form, even if one step fails", (t) => {
  t.mock.method(console, "warn", () => {});
  const field = { value: "ZxRecipient" };
  Object.assign(globalThis, { document: { getElementById: (id: string) => id === "a" && field } });
  let changeSession = () => {};
  const steps: string[] = [];
  const form = createSendForm({
    onSessionChange: (listener) => (changeSession = listener),
    fields: ["a", "missing"],
    forget: () => steps.push("forget"),
    dropConfirmation() {
      throw new Error("no dialog");
    },
    repaint: () => steps.push("repaint"),
  });
  const isStillTyped = form.typed();
  assert.ok(isStillTyped());
  changeSession();
  assert.deepEqual([isStillTyped(), field.value, steps], [false, "", ["forget", "repaint"]]);
});
