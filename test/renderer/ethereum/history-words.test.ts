/*
 * Checks the words that the history shows for a transaction: title, status, signed amount, other
 * side, fee and time. Each case lays a few changed fields over one confirmed payment of 1.5 ETH,
 * passes the row to the pure function describeRow together with the user's token list, and
 * compares the resulting strings. No page or engine is involved.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { EthereumHistoryRow, TokenBalance } from "../../../app/contract/records/ethereum.js";
import { describeRow } from "../../../app/renderer/ethereum/history/row-words.js";

const USDT: TokenBalance = {
  address: "0xdAC17F958D2ee523a2206206994597C13D831ec7",
  symbol: "USDT",
  name: "Tether USD",
  decimals: 6,
  balanceAtomic: null,
};
/**
 * The amount is 1.5 ETH in wei, and the fee of 410000000000000 wei reads as 0.00041 ETH. A
 * timestamp of 0 stands for an unknown time, which the test of the details relies on.
 */
const SENT: EthereumHistoryRow = {
  hash: "0xaa",
  kind: "eth",
  direction: "out",
  amountAtomic: "1500000000000000000",
  symbol: "ETH",
  decimals: 18,
  from: "0xme",
  to: "0xyou",
  nonce: 1,
  timestamp: 0,
  blockNumber: 19_000_000,
  confirmations: 20,
  status: "confirmed",
  feeWei: "410000000000000",
};
/**
 * With 6 decimals, 1234567 reads as 1.234567. The contract address is in lower case while the list
 * has mixed case, so the lookup has to ignore case.
 */
const TOKEN: Partial<EthereumHistoryRow> = {
  kind: "token",
  symbol: "USDT",
  decimals: 6,
  amountAtomic: "1234567",
  contractAddress: USDT.address.toLowerCase(),
};
const DEPOSIT = { ...TOKEN, kind: "call", label: "Bridge deposit" } as const;

test("a row shows a debit only for what was paid, and doesn't call a contract call a payment", () => {
  // The sign follows the money. A payment that failed, stopped or was replaced shows its amount
  // without a minus, while a failed contract call shows the 0.00041 ETH fee as its debit. Below 12
  // confirmations the status counts them, as in 11/12, but a count of 0 on a confirmed row still
  // reads as Confirmed.
  const cases: [
    change: Partial<EthereumHistoryRow>,
    title: string,
    status: string,
    amount: string,
  ][] = [
    [{}, "Sent ETH", "Confirmed", "−1.5 ETH"],
    [{ direction: "in" }, "Received ETH", "Confirmed", "+1.5 ETH"],
    [{ direction: "self", confirmations: 11 }, "Sent ETH to yourself", "11/12 conf", "1.5 ETH"],
    [{ confirmations: 0 }, "Sent ETH", "Confirmed", "−1.5 ETH"],
    [{ status: "pending", confirmations: 0 }, "Sent ETH", "Pending", "−1.5 ETH"],
    [
      { status: "pending", broadcastUnconfirmed: true },
      "Sent ETH",
      "Not confirmed by the network",
      "−1.5 ETH",
    ],
    [{ status: "failed" }, "ETH payment", "Failed", "1.5 ETH"],
    [{ status: "failed", direction: "in" }, "ETH payment", "Failed", "1.5 ETH"],
    [{ status: "failed", kind: "call" }, "Contract call", "Failed", "−0.00041 ETH"],
    [{ ...TOKEN, direction: "in" }, "Received USDT", "Confirmed", "+1.234567 USDT"],
    [{ ...TOKEN, status: "unsent" }, "USDT payment", "Not sent", "1.234567 USDT"],
    [{ status: "stopped" }, "ETH payment", "Sending stopped", "1.5 ETH"],
    [{ status: "replaced" }, "ETH payment", "Replaced", "1.5 ETH"],
    [
      { kind: "call", label: "Approve USDT", amountAtomic: "0" },
      "Approve USDT",
      "Confirmed",
      "−0.00041 ETH",
    ],
    [
      { kind: "call", label: "", amountAtomic: "0", feeWei: null, status: "pending" },
      "Contract call",
      "Pending",
      "",
    ],
    [{ kind: "call", status: "unsent" }, "Contract call", "Not sent", ""],
    [DEPOSIT, "Bridge deposit", "Confirmed", "−1.234567 USDT"],
    [{ ...DEPOSIT, status: "pending" }, "Bridge deposit", "Pending", "−1.234567 USDT"],
    [{ ...DEPOSIT, status: "unsent" }, "Bridge deposit", "Not sent", "1.234567 USDT"],
    // The tokens stayed in the wallet.
    [{ ...DEPOSIT, status: "failed" }, "Bridge deposit", "Failed", "−0.00041 ETH"],
    [
      { kind: "call", amountAtomic: "0", to: USDT.address.toUpperCase() },
      "Contract call (USDT)",
      "Confirmed",
      "−0.00041 ETH",
    ],
    [{ amountAtomic: "0" }, "Sent ETH", "Confirmed", "−0 ETH"],
    // An unknown token's symbol is whatever its sender chose.
    [
      { ...TOKEN, direction: "in", contractAddress: "0x1234567890123456789012345678901234567890" },
      "Received USDT 0x123456…34567890",
      "Confirmed",
      "+1.234567",
    ],
  ];
  for (const [change, ...expected] of cases) {
    // Later spreads win, so a case names just the fields in which it differs from SENT.
    const { title, status, amount } = describeRow({ ...SENT, ...change }, [USDT]);
    assert.deepEqual([title, status, amount], expected);
  }
});

test("a token that isn't on the user's list doesn't speak for the wallet", () => {
  // Mixed case here and lower case in the row check that the unlisted token is found whatever the
  // case of its address.
  const address = `0x${"aB".repeat(20)}`;
  const row = {
    ...SENT,
    ...TOKEN,
    symbol: "claim.example",
    contractAddress: address.toLowerCase(),
  };
  const describe = (direction: "in" | "out") => {
    // The third argument holds tokens that the wallet knows of but the user hasn't listed. Such a
    // token's symbol, here worded like a web address, appears after "Unknown token" and is left
    // off the amount.
    const unlisted = [{ address, symbol: row.symbol, decimals: row.decimals }];
    const { title, amount } = describeRow({ ...row, direction }, [USDT], unlisted);
    return [title, amount];
  };
  assert.deepEqual(describe("in"), ["Unknown token claim.example", "+1.234567"]);
  assert.deepEqual(describe("out"), ["Unknown token claim.example", "−1.234567"]);
});

test("the details name the other side, and the fee only if this account paid it", () => {
  const cases: [change: Partial<EthereumHistoryRow>, ...expected: string[]][] = [
    [{}, "To", "0xyou", "0.00041 ETH"],
    [{ direction: "in" }, "From", "0xme", ""],
    [{ kind: "call", feeWei: null }, "Contract", "0xyou", ""],
  ];
  for (const [change, ...expected] of cases) {
    const words = describeRow({ ...SENT, ...change }, []);
    assert.deepEqual([words.counterpartyLabel, words.counterparty, words.fee], expected);
  }
  // The time falls back in steps: without a timestamp the block number is shown, without a block a
  // dash, and a pending row says so.
  const times = [{}, { blockNumber: 0 }, { status: "pending" as const }].map(
    (change) => describeRow({ ...SENT, ...change }, []).time,
  );
  assert.deepEqual(times, [`Block ${(19_000_000).toLocaleString()}`, "—", "Pending"]);
  // Rows keep seconds, and Date.UTC gives milliseconds. The middle of a month keeps the year the
  // same in every time zone.
  const { time } = describeRow({ ...SENT, timestamp: Date.UTC(2024, 5, 15) / 1000 }, []);
  assert.match(time, /\b2024\b.*\d:\d\d/);
});
