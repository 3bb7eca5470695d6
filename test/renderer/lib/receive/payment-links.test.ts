import assert from "node:assert/strict";
import { test } from "node:test";
import { buildBip21Uri } from "../../../app/renderer/bitcoin/receive/index.js";

test("a payment link holds what was asked for, and nothing else", () => {
  const cases = [
    ["", "", "", ""],
    ["0", " ", "", ""],
    ["-1", "", "", ""],
    ["0.001", "JOHN", "Invoice 1234", "amount=0.00100000&label=JOHN&message=Invoice%201234"],
    ["0.123456789", "", "", "amount=0.12345679"],
    ["20999999.9769", "", "", "amount=20999999.97690000"],
    ["", " Tom & Ann ", "", "label=Tom%20%26%20Ann"],
    // Cut in the middle of a letter by the field's length.
    ["", "", "\u{1F600}".slice(0, 1), "message=%EF%BF%BD"],
  ] as const;
  for (const [amount, name, description, query] of cases) {
    const link = buildBip21Uri({ address: "bc1q", amount, name, description });
    assert.equal(link, query && `bitcoin:bc1q?${query}`);
  }
  assert.equal(buildBip21Uri({ address: "", amount: "1", name: "", description: "" }), "");
});
