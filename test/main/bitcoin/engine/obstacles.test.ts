/*
 * Tests when assertNoObstacle stops a payment to an address that an earlier one already pays, and
 * what it tells the user. A helper builds a minimal session around pending records and returns the
 * error's message, or an empty string if the payment may go ahead. The cases vary the record's age
 * and state and the coins that the wallet lists.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { assertNoObstacle } from "../../../../app/main/bitcoin/engine/obstacles.js";
import type { BitcoinSession } from "../../../../app/main/bitcoin/engine/session.js";
import type { PendingRecord } from "../../../../app/main/bitcoin/model.js";
import { coin, id, listedCoin, makeRecord, MINUTE_MS, NOW, script } from "../pending/support.js";

/** The refusal of another payment to the address of the pending ones. */
function refusalOf(
  pending: PendingRecord[],
  { listed = "", ...session }: { listed?: string } & Partial<BitcoinSession> = {},
): string {
  // Each digit of listed becomes one coin in utxos, so "1" means that the coin of record 1 is
  // still unspent. The spread comes last to let a case replace a default such as stage.
  const wallet = {
    pending,
    utxos: [...listed].map((digit) => listedCoin(digit)),
    history: [],
    txCache: new Map(),
    stage: "complete",
    now: () => NOW,
    ...session,
  } as unknown as BitcoinSession;
  try {
    assertNoObstacle(wallet, { payScript: script("a") });
  } catch (error) {
    return (error as Error).message;
  }
  return "";
}

const minutesAgo = (minutes: number) => ({ createdAt: NOW - minutes * MINUTE_MS });

test("refuses a second payment to an address, and gives only advice that can work", () => {
  const taken = { acceptedAt: NOW };
  // Giving up opens 30 minutes after createdAt: a record of 10 minutes has 20 to go, one of 29.5
  // has half a minute, shown as 1, and at 31 the advice is there at once.
  const cases: [PendingRecord, string, RegExp][] = [
    [
      makeRecord("1"),
      "1",
      /so that it is not paid twice by mistake\. Wait .*, or give up on it there\.$/,
    ],
    [
      makeRecord("1", { ...taken, ...minutesAgo(10) }),
      "",
      /If it still has not in 20 minutes, you can give up/,
    ],
    [makeRecord("1", { ...taken, ...minutesAgo(29.5) }), "", /has not in 1 minute, you/],
    [makeRecord("1", { ...taken, ...minutesAgo(31) }), "", /or give up on it there\.$/],
    [
      makeRecord("1", minutesAgo(31)),
      "1",
      /did not go out and is still open .* Give up on it in History before/,
    ],
    // Giving up on the payment would not free the address.
    [
      makeRecord("1", minutesAgo(31)),
      "2",
      /did not go out .* giving up on it there does not make this address/,
    ],
  ];
  for (const [record, listed, expected] of cases) {
    const refusal = refusalOf([record], { listed });
    assert.match(refusal, expected);
    assert.match(refusal, /^An earlier payment of 0\.00005 BTC to this address/);
    assert.ok(refusal.includes(record.txid));
  }
});

test("an address stays blocked while a payment to it that was given up could still go out", () => {
  const givenUp = makeRecord("1", { givenUpAt: NOW });
  // Pays another address but spends the same coin 1, so the coin isn't free even when it's listed.
  const holder = makeRecord("1", { payScript: script("b"), acceptedAt: NOW });
  const spender = { txid: id("9"), height: 0, confirmations: 0 };
  const spending = {
    history: [spender],
    txCache: new Map([[spender.txid, { inputs: [coin("1")], outputs: [] }]]),
  } as unknown as Partial<BitcoinSession>;

  assert.equal(refusalOf([givenUp], { listed: "1" }), "");
  // An empty list of coins says nothing until they have been read, so the message speaks of
  // reading, not of a spent coin.
  assert.match(
    refusalOf([givenUp], { stage: "nothing" }),
    /still reading its coins from the server/,
  );
  assert.match(
    refusalOf([givenUp, holder], { listed: "1" }),
    /in 29 minutes, you can give up on it there instead/,
  );
  assert.match(
    refusalOf([givenUp], spending),
    /^You gave up .* Transaction 9+, which is not confirmed yet, spends/,
  );
  // The coin is neither listed nor seen in a known spending, so waiting may not help and the
  // advice is another address.
  assert.match(
    refusalOf([givenUp]),
    /it may be that none of these ever happens\. To pay now, use another address/,
  );
  const refused = makeRecord("1", { refusedAt: NOW });
  assert.match(
    refusalOf([refused]),
    /^A server refused a payment of .*, which History does not list\)/,
  );
});
