/*
 * Checks two small translations that order tracking relies on: the bridge's status numbers into
 * the application's states, and a chain with a transaction hash into an explorer link.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  ETHEREUM_EXPLORER_URL,
  TRON_EXPLORER_URL,
  ZANO_EXPLORER_URL,
  ZCASH_EXPLORER_URL,
} from "../../../../app/contract/build-settings.js";
import { explorerForChain } from "../../../../app/main/swap/bridge/replies.js";
import { mapDepositStatus, mapSessionStatus } from "../../../../app/main/swap/bridge/progress.js";

test("reads an order's state from the bridge's numbers, and unknown ones don't end it", () => {
  // A session exists only once a deposit was seen, so 0 means "confirming" there but "waiting" for
  // a deposit. Numbers may come as strings. -5 isn't a failure, and unknown values stay at
  // "waiting".
  const cases: [status: unknown, deposit: string, session: string][] = [
    [0, "waiting", "confirming"],
    ["2", "exchanging", "sending"],
    ["3", "success", "success"],
    [-5, "sending", "sending"],
    [-3, "failed", "failed"],
    [7, "waiting", "waiting"],
    [null, "waiting", "waiting"],
    ["paid", "waiting", "waiting"],
  ];
  for (const [status, deposit, session] of cases) {
    assert.deepEqual([mapDepositStatus(status), mapSessionStatus(status)], [deposit, session]);
  }
});

test("links each network's transactions to its explorer", () => {
  const cases = {
    ZCASH: `${ZCASH_EXPLORER_URL}/zcash/transaction/ab`,
    TRON: `${TRON_EXPLORER_URL}/#/transaction/ab`,
    ETHEREUM: `${ETHEREUM_EXPLORER_URL}/tx/ab`,
    ZANO: `${ZANO_EXPLORER_URL}/transaction/ab`,
  };
  for (const [chain, link] of Object.entries(cases))
    assert.equal(explorerForChain(chain, "ab"), link);
  // Without a hash there is no link at all, not one to an empty page.
  assert.equal(explorerForChain("ZANO", ""), "");
});
