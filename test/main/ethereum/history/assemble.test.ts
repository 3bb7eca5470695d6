import assert from "node:assert/strict";
import { test } from "node:test";
import { CURATED_TOKENS } from "../../../../app/contract/ethereum-tokens.js";
import { assembleHistory } from "../../../../app/main/ethereum/history/assemble.js";
import type { PendingTx } from "../../../../app/main/ethereum/model.js";
import {
  ethTx,
  hashOf,
  OTHER,
  OWN,
  startProxy,
  TOKEN,
  tokenTx,
} from "../../../support/ethereum-proxy.js";

type Answers = Awaited<ReturnType<typeof startProxy>>["answers"];
type Assembly = Parameters<typeof assembleHistory>[0];

const assembly: Omit<Assembly, "baseUrl"> = {
  address: OWN,
  chainId: 1,
  tipBlock: 110,
  tokens: [],
  readRecords: () => [],
  trackedContracts: null,
  lastGood: null,
  scanTransfers: () => Promise.resolve([]),
};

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
  createdAt: 1_700_000_500_900,
  rawTransaction: "0x02",
  ...fields,
});

test("leaves out a row that can't be read, and keeps the others", async (t) => {
  const bad: unknown[] = [
    null,
    "text",
    {},
    ethTx(1, { value: "1.5" }),
    ethTx(1, { value: null }),
    ethTx(1, { hash: "0x1" }),
    ethTx(1, { from: "0xBAD" }),
    ethTx(1, { blockNumber: "" }),
  ];
  const { baseUrl } = await startProxy(t, {
    payments: [...bad, ethTx(2, { confirmations: "", to: "", gasUsed: "many" })],
    transfers: [tokenTx(3, { contractAddress: "?" }), tokenTx(4, { tokenDecimal: "99" })],
  });
  const { rows, feeds } = await assembleHistory({ ...assembly, baseUrl });
  assert.ok(feeds);
  assert.deepEqual(rows, [
    {
      hash: hashOf(4),
      kind: "token",
      direction: "out",
      amountAtomic: "70",
      symbol: "DAI",
      decimals: 18,
      contractAddress: TOKEN.toLowerCase(),
      from: OWN.toLowerCase(),
      to: OTHER,
      nonce: null,
      timestamp: 1_700_000_004,
      blockNumber: 104,
      confirmations: 7,
      status: "confirmed",
    },
    {
      hash: hashOf(2),
      kind: "eth",
      direction: "out",
      amountAtomic: "5",
      symbol: "ETH",
      decimals: 18,
      from: OWN.toLowerCase(),
      to: "",
      nonce: 2,
      timestamp: 1_700_000_002,
      blockNumber: 102,
      confirmations: 9,
      feeWei: null,
      status: "confirmed",
    },
  ]);
});

test("shows each transaction once, newest first", async (t) => {
  const { baseUrl, requests } = await startProxy(t, {
    payments: [
      ethTx(1, { value: "0", isError: "1" }),
      ethTx(2, { value: "0" }),
      ethTx(3, { from: OTHER, to: OWN }),
      ethTx(4, { to: OWN }),
      ethTx(0, { value: "0" }),
    ],
    transfers: [
      tokenTx(0, { from: OTHER, to: OWN }),
      tokenTx(0),
      tokenTx(1, { gasUsed: "", nonce: "" }),
      tokenTx(2, { contractAddress: OTHER }),
      tokenTx(5, { from: OTHER, to: OWN }),
    ],
  });
  const history = await assembleHistory({
    ...assembly,
    baseUrl: `${baseUrl}/`,
    trackedContracts: new Set([TOKEN.toLowerCase()]),
    readRecords: () => [
      // Only the record itself says whether its nonce went to another transaction.
      record(7, { nonce: 2 }),
      record(8, { createdAt: 1_700_000_600_000 }),
      record(3, { nonce: 3 }),
      record(9, { nonce: 3, status: "unsent" }),
      record(6, { status: "confirmed", blockNumber: 106, feeWei: "3" }),
    ],
  });
  const seen = history.rows.map((row) => {
    const { hash, kind, direction, status, confirmations, feeWei = "-" } = row;
    return [hash.at(-1), kind, direction, status, confirmations, feeWei].join(" ");
  });
  assert.deepEqual(seen, [
    "8 eth out pending 0 -",
    "7 eth out pending 0 -",
    "9 eth out unsent 0 -",
    "6 eth out confirmed 5 3",
    "5 token in confirmed 6 -",
    "4 eth self confirmed 7 210000",
    "3 eth in confirmed 8 -",
    "2 call out confirmed 9 210000",
    "1 token out failed 10 210000",
    "0 token in confirmed 11 -",
    "0 token out confirmed 11 210000",
  ]);
  assert.equal(history.rows.at(-1)?.nonce, 0);
  assert.ok(!JSON.stringify(history.rows).includes("rawTransaction"));
  assert.deepEqual([...history.indexerHashes].map((hash) => hash.at(-1)).sort(), [..."012345"]);
  const query = `?address=${OWN}&chainid=1`;
  assert.deepEqual(requests.sort(), [`/eth/token-txs${query}`, `/eth/txs${query}`]);
});

test("leaves out strangers' bait, and payments of ether that the indexer takes for a token's", async (t) => {
  const [usdt, , dai] = CURATED_TOKENS.mainnet.map(({ address }) => address);
  const incoming = { from: OTHER, to: OWN.toLowerCase() };
  const etherLog = {
    contractAddress: "0xfffffffffffffffffffffffffffffffffffffffe",
    tokenSymbol: "",
  };
  const cent = 10n ** 16n;
  const { baseUrl } = await startProxy(t, {
    payments: [ethTx(1), ethTx(2, incoming)],
    transfers: [
      tokenTx(1, { ...etherLog, value: "5" }),
      tokenTx(2, { ...etherLog, ...incoming, value: "5" }),
      tokenTx(3, { ...incoming, contractAddress: usdt, value: "9999" }),
      tokenTx(4, { ...incoming, contractAddress: usdt, value: "10000" }),
      tokenTx(5, { contractAddress: usdt, value: "1" }),
      tokenTx(6, { contractAddress: usdt, value: "0" }),
      tokenTx(7, { ...incoming, contractAddress: dai, value: String(cent - 1n) }),
      tokenTx(8, { ...incoming, contractAddress: dai, value: String(cent) }),
      // What this token is worth isn't known.
      tokenTx(9, { ...incoming, value: "1" }),
    ],
  });
  const { rows, unlistedTokens } = await assembleHistory({
    ...assembly,
    baseUrl,
    tokens: CURATED_TOKENS.mainnet,
  });
  assert.deepEqual(
    rows.map(({ hash, kind, direction }) => [hash.at(-1), kind, direction].join(" ")),
    ["9 token in", "8 token in", "5 token out", "4 token in", "2 eth in", "1 eth out"],
  );
  assert.deepEqual(
    unlistedTokens.map(({ address }) => address.toLowerCase()),
    [TOKEN.toLowerCase()],
  );
});

test("shows what a failed token payment was meant to pay", async (t) => {
  const input = `0xa9059cbb${OTHER.slice(2).padStart(64, "0")}${(70).toString(16).padStart(64, "0")}`;
  const failed = { to: TOKEN.toLowerCase(), value: "0", isError: "1", input };
  const { baseUrl } = await startProxy(t, {
    payments: [
      ethTx(4, failed),
      ethTx(3, { ...failed, to: OWN.toLowerCase() }),
      ethTx(2, { ...failed, input: "0x" }),
      ethTx(1, { ...failed, input: input.slice(0, -2) }),
    ],
    transfers: [],
  });
  const tokens = [{ address: TOKEN, symbol: "DAI", name: "Dai", decimals: 6 }];
  const { rows } = await assembleHistory({
    ...assembly,
    baseUrl,
    tokens,
    trackedContracts: new Set([TOKEN.toLowerCase()]),
    readRecords: () => [record(4, { kind: "token", status: "failed" })],
  });
  const seen = rows.map(({ kind, status, amountAtomic, symbol, to }) =>
    [kind, status, amountAtomic, symbol, to].join(" "),
  );
  assert.deepEqual(seen, [
    `token failed 70 DAI ${OTHER}`,
    `eth failed 0 ETH ${OWN.toLowerCase()}`,
    `eth failed 0 ETH ${TOKEN.toLowerCase()}`,
    `call failed 0 ETH ${TOKEN.toLowerCase()}`,
  ]);
});

test("tells an unreachable proxy from one that knows no transactions", async (t) => {
  const body = (answer: object) => ({ body: JSON.stringify(answer) });
  const failures: [string, Answers, object][] = [
    ["a route that isn't there", { "/eth/txs": 404 }, { reason: "history-disabled" }],
    ["a limit", { "/eth/token-txs": 429 }, { reason: "rate-limited", rateLimited: true }],
    [
      "both routes",
      { "/eth/txs": 502, "/eth/token-txs": 429 },
      { reason: "proxy answered HTTP 502", rateLimited: true },
    ],
    ["a login page", { "/eth/txs": { body: "<html>" } }, { reason: "malformed proxy response" }],
    [
      "a refusal",
      { "/eth/txs": body({ status: "0", message: "NOTOK", result: "No key" }) },
      { reason: "indexer error" },
    ],
    ["an empty answer", { "/eth/txs": { body: "null" } }, { reason: "indexer error" }],
    ["nothing", {}, {}],
  ];
  for (const [name, answers, expected] of failures) {
    const proxy = await startProxy(t);
    Object.assign(proxy.answers, answers);
    const history = await assembleHistory({ ...assembly, baseUrl: proxy.baseUrl });
    const { reason, rateLimited, feeds } = history;
    const told = { ...(reason && { reason }), ...(rateLimited && { rateLimited }) };
    assert.deepEqual(told, expected, name);
    assert.equal(feeds === null, name !== "nothing");
  }
  const away = await assembleHistory({ ...assembly, baseUrl: "http://proxy.invalid" });
  assert.ok(away.reason && away.feeds === null);
});

test("falls back to the proxy's last good reply, or else to the chain itself", async (t) => {
  const known = { payments: [ethTx(1)], transfers: [tokenTx(5)] };
  const { baseUrl, answers } = await startProxy(t, known);
  answers["/eth/token-txs"] = 503;
  const scanned = { ...tokenTx(5), kind: "token", amountAtomic: "1", blockNumber: 105 } as never;
  const scanTransfers = () => Promise.resolve([scanned]);
  const read = async (lastGood: Assembly["lastGood"]) => {
    const request = { ...assembly, baseUrl, scanTransfers, lastGood };
    const { rows, degraded, fromCache } = await assembleHistory(request);
    return { hashes: rows.map(({ hash }) => hash.at(-1)).join(""), degraded, fromCache };
  };
  const degraded = { degraded: true, fromCache: undefined };
  assert.deepEqual(await read(null), { hashes: "51", ...degraded });
  const cached = { hashes: "2", degraded: undefined, fromCache: true };
  assert.deepEqual(await read({ ethTxs: [ethTx(2)], tokenTxs: [] }), cached);
  delete answers["/eth/token-txs"];
  answers["/eth/txs"] = 503;
  assert.deepEqual(await read(null), { hashes: "5", degraded: undefined, fromCache: undefined });
});
