import assert from "node:assert/strict";
import { test } from "node:test";
import { formatMaxEth, formatTokenHolding } from "../../../app/renderer/ethereum/amounts.js";
import { buildEip681Uri } from "../../../app/renderer/ethereum/receive/index.js";
import { withDecimalPoint } from "../../../app/renderer/lib/amounts/currency.js";
import { describeImitation, tokenName } from "../../../app/renderer/ethereum/token-name.js";
import { tokenMonogram } from "../../../app/contract/token-monogram.js";

test("shortens a holding for display, and keeps tiny and huge amounts readable", () => {
  const cases: [amount: bigint, decimals: number, text: string, exact: string][] = [
    [0n, 18, "0", "0"],
    [1n, 18, "0", "0"],
    [10n ** 10n, 18, "0.00000001", "0.00000001"],
    [123456789n * 10n ** 9n, 18, "0.123457", "0.12345679"],
    [12345678123456789n * 10n ** 9n, 18, "12,345,678.123457", "12345678.12345679"],
    [2_450_500_000n, 6, "2,450.5", "2450.5"],
    [7n, 0, "7", "7"],
    [10n ** 21n, 6, "1000000000000000", "1000000000000000"],
  ];
  for (const [amount, decimals, text, exact] of cases) {
    assert.deepEqual(formatTokenHolding(amount, decimals), { text, exact });
  }
});

test("rounds the maximum fee up, never down", () => {
  const cases = [
    [0n, "0"],
    [1n, "0.00000001"],
    [1_974_000_000_000n, "0.00000198"],
    [420_000_000_000_000n, "0.00042"],
  ] as const;
  for (const [wei, text] of cases) assert.equal(formatMaxEth(wei), text);
});

test("a payment link asks for exactly the typed amount, and leaves out one like 1,000", () => {
  const cases = [
    ["2", "2000000000000000000"],
    ["1,5", "1500000000000000000"],
    [" 0.000000000000000001 ", "1"],
    ["1,000", ""],
    ["1,000,000", ""],
    ["0", ""],
    ["", ""],
    ["0.0000000000000000001", ""],
    ["1e3", ""],
  ] as const;
  for (const [typed, value] of cases) {
    const link = buildEip681Uri("0xabc", withDecimalPoint(typed));
    assert.equal(link, value && `ethereum:0xabc@1?value=${value}`, typed);
  }
  assert.equal(buildEip681Uri("", "1"), "");
  assert.equal(
    buildEip681Uri("0xabc", "1", 11_155_111),
    "ethereum:0xabc@11155111?value=1000000000000000000",
  );
});

test("shows the contract of a token whose symbol resembles a known one", () => {
  const address = "0x1234567890123456789012345678901234567890";
  const short = "0x123456…34567890";
  const cases = [
    ["LINK", "LINK"],
    ["usdc", `usdc ${short}`],
    ["USD C", `USD C ${short}`],
    ["U$DC", `U$DC ${short}`],
    ["DA1", `DA1 ${short}`],
    ["E\u200bTH", `ETH ${short}`],
    // A Cyrillic letter.
    ["USD\u0421", `USD\u0421 ${short}`],
  ] as const;
  for (const [symbol, name] of cases) {
    assert.equal(tokenName({ symbol, address }), name);
  }
  const usdc = "0xa0b86991c6218b36c1d19d4a2e9eb0ce3606eb48";
  assert.equal(tokenName({ symbol: "USDC", address: usdc }), "USDC");
});

test("names the known token that another one could be taken for", () => {
  const address = "0x1234567890123456789012345678901234567890";
  const cases: Record<string, string[]> = {
    USDT: [
      ...[
        "USDT",
        "usdt",
        " USDT ",
        "US DT",
        "U$DT",
        "$USDT",
        "USDT.e",
        "USDT-ERC20",
        "USDT (Tether)",
      ],
      ...[
        "USD\u0422",
        "\u0405DT USDT",
        "USD\u20ae",
        "\uff35\uff33\uff24\uff34",
        "\u1d1c\ua731\u1d05\u1d1b",
      ],
      ...["\ua4f4\ua4e2\ua4d3\ua4d4", "USDT\u0301", "U\u200bSDT"],
    ],
    USDC: ["USD\u0421", "usdc.e"],
    DAI: ["DA1", "D\u0430i"],
    ETH: ["ETH", "\u0415\u0422\u041d", "\u03b5\u03c4\u03b7"],
    "": ["LINK", "WETH", "stETH", "TUSD", "PT-USDC-25SEP2025", "UNI-V2", "\u5e01\u5b89", ""],
  };
  for (const [known, symbols] of Object.entries(cases)) {
    const text = known && `Not the ${known} that this wallet knows. It may be worth nothing.`;
    for (const symbol of symbols)
      assert.equal(describeImitation({ symbol, address }), text, symbol);
  }
  const usdt = "0xdac17f958d2ee523a2206206994597c13d831ec7";
  assert.equal(describeImitation({ symbol: "USDT", address: usdt }), "");
});

test("a token without a picture gets the same letter and colour everywhere", () => {
  assert.deepEqual(tokenMonogram(" link", "ABC"), { letter: "L", hue: 234 });
  assert.deepEqual(tokenMonogram("", "abc"), { letter: "?", hue: 234 });
});
