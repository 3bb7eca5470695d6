/*
 * Checks that payment links carry what was typed, in the spelling of each coin's scheme, and that
 * no link is built when nothing is asked for.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { BIP21 } from "../../../../app/renderer/bitcoin/receive/index.js";
import { buildPaymentLink } from "../../../../app/renderer/lib/receive/described-request.js";
import { MONERO_LINK } from "../../../../app/renderer/monero/receive/index.js";

test("a payment link contains what the user asked for, and nothing else", () => {
  // Amounts are rounded to eight decimals. The lone half of a character becomes U+FFFD, because
  // encodeURIComponent would throw on it.
  const cases = [
    ["", "", "", ""],
    ["0", " ", "", ""],
    ["-1", "", "", ""],
    ["0.001", "JOHN", "Invoice 1234", "amount=0.00100000&label=JOHN&message=Invoice%201234"],
    ["0.123456789", "", "", "amount=0.12345679"],
    ["20999999.9769", "", "", "amount=20999999.97690000"],
    ["", " Tom & Ann ", "", "label=Tom%20%26%20Ann"],
    // The field's length limit can cut a character in half.
    ["", "", "\u{1F600}".slice(0, 1), "message=%EF%BF%BD"],
  ] as const;
  for (const [amount, name, description, query] of cases) {
    const link = buildPaymentLink(BIP21, { address: "bc1q", amount, name, description });
    // An empty query expects an empty link, not a bare address.
    assert.equal(link, query && `bitcoin:bc1q?${query}`);
  }
  // Monero amounts have twelve decimals. Without an address there is no link, whatever else is
  // given.
  const request = { address: "4Ab", amount: "2", name: "Corner Shop", description: "Tea" };
  const query = "tx_amount=2.000000000000&recipient_name=Corner%20Shop&tx_description=Tea";
  assert.equal(buildPaymentLink(MONERO_LINK, request), `monero:4Ab?${query}`);
  assert.equal(buildPaymentLink(MONERO_LINK, { ...request, address: "" }), "");
});
