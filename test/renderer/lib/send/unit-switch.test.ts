import assert from "node:assert/strict";
import { test } from "node:test";
import { createUnitSwitch } from "../../../../app/renderer/lib/send/unit-switch.js";

const openForm = (priceUsd: number | null = 100_000) => {
  const asset = { decimalPoint: 8, priceUsd };
  return { asset, convert: createUnitSwitch((typed) => ({ ...asset, ...typed })) };
};
const coins = (text: string) => ({ text, usdMode: false });
const dollars = (text: string) => ({ text, usdMode: true });

test("converts the amount, and gives back what was typed to the last decimal", () => {
  const { asset, convert } = openForm();
  assert.equal(convert(dollars("50")), "0.0005");
  assert.equal(convert(coins("0.0005")), "50");
  assert.equal(convert(coins("0.12345678")), "12345.67");
  assert.equal(convert(dollars("12345.67")), "0.12345678");
  assert.equal(convert(coins("0.12345678")), "12345.67");
  assert.equal(convert(dollars("12345.60")), "0.123456", "edited in between");
  asset.priceUsd = 50_000;
  assert.equal(convert(coins("0.123456")), "6172.80", "at a new price");
});

test("leaves the field empty if there is nothing to convert, or no price", () => {
  for (const typed of [coins("lots"), coins(""), dollars("0")]) {
    const { convert } = openForm();
    assert.equal(convert(typed), "");
    assert.equal(convert({ text: "", usdMode: !typed.usdMode }), "");
  }
  for (const typed of [coins("1"), dollars("1")]) assert.equal(openForm(null).convert(typed), "");
});
