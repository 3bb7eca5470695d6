/*
 * Runs getHistory against a scripted endpoint and a local indexer proxy, and checks how it merges
 * the indexer's rows with the wallet's own payment records. The open helper ties the parts
 * together: it returns the session, the endpoint and the proxy's data, which tests change between
 * calls to simulate mining, outages or an account switch. Since getHistory also updates the
 * records in the session and the saved file, many tests look at those as well as at the rows. The
 * last test calls pruneRecords directly, without a wallet.
 */
import { endpoint, mineAt, MINUTE_MS, openWallet, pay } from "../scripted-network.js";
import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { getHistory } from "../../../../app/main/ethereum/engine/history.js";
import { pruneRecords } from "../../../../app/main/ethereum/pending/prune-records.js";
import {
  getEthereumState,
  setSession,
  updateState,
} from "../../../../app/main/ethereum/session.js";
import type { PendingTx } from "../../../../app/main/ethereum/model.js";
import { hideToken } from "../../../../app/main/ethereum/tokens/edit-tokens.js";
import { ethereumTokensFor } from "../../../../app/main/ethereum/tokens/tracked-tokens.js";
import { ethTx, hashOf, OTHER, OWN, startProxy, tokenTx } from "../../../support/ethereum-proxy.js";

const DAY_MS = 24 * 3_600_000;

/**
 * The digit sets both the hash and the nonce, so a test that overrides the hash gets another
 * payment with the same nonce.
 */
const record = (digit: number, fields: Partial<PendingTx> = {}): PendingTx => ({
  hash: hashOf(digit),
  nonce: digit,
  from: OWN,
  to: OTHER,
  kind: "eth",
  amountAtomic: "5",
  symbol: "ETH",
  decimals: 18,
  maxCostWei: "9",
  createdAt: 1_800_000_000_000,
  ...fields,
});

/** An open wallet with these records, and an indexer that knows these payments. */
async function open(t: TestContext, records: PendingTx[], payments: unknown[] = []) {
  // The proxy and the test share this object, so changes to known after opening show up in the
  // next answer.
  const known = { payments, transfers: [], whenAsked: () => {} };
  const { baseUrl, answers } = await startProxy(t, known);
  const network = endpoint("takes");
  const wallet = openWallet(t, [network], records);
  Object.assign(wallet.session, { proxyBase: baseUrl });
  updateState({ blockNumber: 200, historyUnavailable: null });
  // Shortens each kept record to the last digit of its hash, in order, so "12a45" means that five
  // records are left.
  const kept = () => wallet.session.payload.pendingTxs.map(({ hash }) => hash.at(-1)).join("");
  return { ...wallet, known, answers, network, kept };
}

test("rows from the indexer settle the wallet's records and replace them", async (t) => {
  const records = [
    record(1),
    record(2, { status: "stopped" }),
    record(3, { hash: hashOf("a"), amountAtomic: "6" }),
    record(4),
    record(5, { from: OTHER }),
  ];
  const payments = [ethTx(1), ethTx(2), ethTx(3), ethTx(5)];
  const { session, saved, kept, network, wait } = await open(t, records, payments);
  for (const digit of [1, 2]) mineAt(network, hashOf(digit));
  const { rows, unavailable, accountIndex } = await getHistory();
  assert.deepEqual([unavailable, accountIndex], [false, 0]);
  const seen = rows.map(({ hash, status }) => `${hash.at(-1)} ${status}`);
  const mined = ["5 confirmed", "3 confirmed", "2 confirmed", "1 confirmed"];
  // Pending rows come first, then the mined ones from newest to oldest.
  assert.deepEqual(seen, ["a pending", "4 pending", ...mined]);
  assert.equal(kept(), "12a45", "their blocks could still be replaced");

  network.count = 4;
  await wait(4 * MINUTE_MS);
  await getHistory();
  // The user was told that the second one had stopped, so its success is news.
  assert.equal(kept(), "2a45");
  // Record 1 is gone by now, so the first two are the one that had stopped and the one whose nonce
  // was used by another payment.
  const [stopped, replaced] = session.payload.pendingTxs;
  assert.deepEqual([stopped?.status, stopped?.notice?.kind], ["confirmed", "confirmed"]);
  assert.deepEqual([replaced?.status, replaced?.replacedBy], ["replaced", "other"]);
  assert.deepEqual(saved(), session.payload.pendingTxs);
  assert.equal(getEthereumState().historyUnavailable, false);
});

test("the history keeps the payments of a hidden token, and leaves out those of unknown ones", async (t) => {
  const { session, known } = await open(t, []);
  // Uses the app's own token list, so that hiding a token goes through the same lookup as in the
  // app.
  Object.assign(session, { tokensFor: ethereumTokensFor });
  const contractAddress = ethereumTokensFor("mainnet")[0]!.address;
  const usdt = { contractAddress, tokenSymbol: "USDT" };
  // Same symbol as the real token but another contract, so a match by symbol would wrongly let it
  // into the rows.
  const unknown = { ...usdt, contractAddress: OTHER };
  const nothing = tokenTx(4, { contractAddress: OWN, value: "0" });
  known.transfers = [
    tokenTx(1, usdt),
    tokenTx(2, unknown),
    tokenTx(3, unknown),
    nothing,
  ] as never[];
  hideToken("mainnet", contractAddress);
  const { rows, unlistedTokens } = await getHistory();
  assert.deepEqual(
    rows.map(({ hash, symbol }) => [hash, symbol]),
    [[hashOf(1), "USDT"]],
  );
  // Two transfers of the unknown token give one entry, and the transfer of zero gives none.
  assert.deepEqual(unlistedTokens, [{ address: OTHER, symbol: "USDT", decimals: 6 }]);
});

test("a payment that the indexer alone calls failed is still pending", async (t) => {
  const { network, session } = await open(t, [record(1)], [ethTx(1, { isError: "1" })]);
  // The endpoint still holds the payment in its pool, which outweighs the indexer's error flag.
  // Only the failed receipt from the endpoint, mined below, settles it.
  network.pool.add(hashOf(1));
  const [pending] = (await getHistory()).rows;
  assert.deepEqual([pending?.status, pending?.confirmations], ["pending", 0]);
  mineAt(network, hashOf(1), "0x0");
  assert.equal((await getHistory()).rows[0]?.status, "failed");
  assert.equal(session.payload.pendingTxs[0]?.status, "failed");
});

test("a payment made during a request to the indexer keeps its record", async (t) => {
  const { session, known } = await open(t, [record(1, { status: "confirmed" })], [ethTx(1)]);
  let hash = "";
  // Runs while the indexer's answer is on its way. The ||= makes sure that just one payment is
  // made, however often the proxy is asked.
  known.whenAsked = () => (hash ||= pay(session, { nonce: 2 }).hash);
  const { rows } = await getHistory();
  // The old confirmed record goes because the indexer lists it, but the new one must not be lost
  // when the records are written back.
  assert.deepEqual(
    session.payload.pendingTxs.map((each) => each.hash),
    [hash],
  );
  assert.equal(rows[0]?.hash, hash);
});

test("marks a payment until an endpoint has shown it", async (t) => {
  const { network } = await open(t, [record(1, { broadcastUnconfirmed: true })]);
  const isMarked = async () => (await getHistory()).rows[0]?.broadcastUnconfirmed;
  assert.equal(await isMarked(), true);
  network.pool.add(hashOf(1));
  assert.equal(await isMarked(), undefined);
});

test("notices without the indexer that a payment was mined", async (t) => {
  const { session, answers, network, saved, clock } = await open(t, [record(1), record(2)]);
  answers["/eth/txs"] = 429;
  mineAt(network, hashOf(1), "0x0");
  network.pool.add(hashOf(2));
  await getHistory();
  // It's the only endpoint, so it has to say the same again.
  clock.ms += 2 * MINUTE_MS;
  const { rows, unavailable, rateLimited, reason } = await getHistory();
  assert.deepEqual([unavailable, rateLimited, reason], [true, true, "rate-limited"]);
  const [pending, failed] = rows;
  assert.equal(pending?.status, "pending");
  assert.deepEqual([failed?.status, failed?.confirmations], ["failed", 185]);
  // This equals 21,000 gas at 1 gwei.
  assert.equal(failed?.feeWei, "21000000000000");
  assert.deepEqual(
    saved().map(({ status }) => status),
    ["failed", undefined],
  );
  assert.equal(getEthereumState().historyUnavailable, true);

  // One good answer fills the cache. The next outage is bridged with it, but half an hour later it
  // is too old to be shown.
  delete answers["/eth/txs"];
  await getHistory();
  answers["/eth/txs"] = 429;
  assert.equal((await getHistory()).fromCache, true);
  clock.ms += 30 * 60_000;
  assert.equal((await getHistory()).fromCache, undefined);
  assert.equal(session.payload.pendingTxs.length, 2);
});

test("returns the history of an account that was left meanwhile, and changes nothing else", async (t) => {
  const { session, known, kept } = await open(t, [record(1)], [ethTx(1)]);
  // The switch happens in the middle of the request. The rows still belong to account 0, so they
  // are returned but neither settle records nor become the session's last good history.
  known.whenAsked = () => Object.assign(session, { accountIndex: 1, address: OTHER });
  const { rows, accountIndex } = await getHistory();
  assert.deepEqual([rows.length, accountIndex], [1, 0]);
  assert.equal(kept(), "1");
  assert.equal(session.lastGoodHistory, null);
  assert.equal(getEthereumState().historyUnavailable, null);
  setSession(null);
  await assert.rejects(getHistory(), { message: "No Ethereum wallet is open" });
});

test("shows a contract call by its purpose", async (t) => {
  // A payment of zero ether counts as a call, and its label is found by hash. The other one keeps
  // the kind "eth" and has no label.
  const { session } = await open(t, [], [ethTx(1, { value: "0" }), ethTx(2)]);
  session.payload.callLabels = { [hashOf(1)]: "Approve USDT" };
  const { rows } = await getHistory();
  assert.deepEqual(
    rows.map(({ kind, label }) => [kind, label]),
    [
      ["eth", undefined],
      ["call", "Approve USDT"],
    ],
  );
});

test("the wallet file keeps pending payments, news that the user hasn't seen, and the newest of the rest", () => {
  const now = 1_800_000_000_000;
  const notice = { kind: "replaced" } as const;
  // One millisecond more than a day old. Record 4 below is exactly a day old and is still kept.
  const old = { createdAt: now - DAY_MS - 1 };
  const standing = [
    record(1, { ...old, status: "replaced" }),
    record(2, { ...old, status: "unsent", notice }),
    record(3, { ...old, status: "pending" }),
    record(4, { createdAt: now - DAY_MS, status: "stopped" }),
    record(7, { status: "confirmed" }),
    record(7, { status: "confirmed", unsettled: true }),
    record(7, { notice }),
  ];
  // The three records with hash 7 count as known to the indexer. The plain one is dropped for
  // that, while the unsettled one and the one with a notice stay.
  const indexed = standing.filter(({ hash }) => hash === hashOf(7));
  const left = pruneRecords(standing, { indexed, now });
  assert.deepEqual(left, [standing[1], standing[2], standing[3], standing[5], standing[6]]);

  const mined = Array.from({ length: 100 }, (_, at) =>
    record(5, { createdAt: now + at, status: "confirmed" }),
  );
  const full = pruneRecords([...standing, ...mined], { indexed, now });
  // The limit is 100 records. Four can't be dropped, being pending, unsettled or with a notice, so
  // 96 places remain: the stopped record and the four oldest mined ones give way.
  assert.deepEqual(full, [standing[1], standing[2], standing[5], standing[6], ...mined.slice(4)]);
});
