import assert from "node:assert/strict";
import { test } from "node:test";
import {
  accountAt,
  activeAccount,
  ensureAccounts,
  nextIndex,
  normalizeAccounts,
} from "../../../app/main/ethereum/accounts/account-list.js";
import { discoverAccounts } from "../../../app/main/ethereum/accounts/discover-accounts.js";
import { addressesFromMnemonic } from "../../../app/main/ethereum/keys.js";
import type { EthereumWalletPayload } from "../../../app/main/ethereum/model.js";
import type { RpcRequest } from "../../../app/main/ethereum-rpc/client.js";
import { answerBalances, word } from "./support.js";

const mnemonic = `${"test ".repeat(11)}junk`;
const ADDRESSES = addressesFromMnemonic(
  mnemonic,
  "",
  Array.from({ length: 20 }, (_, index) => index),
);

test("takes a file's accounts from its phrase, whatever else the file says", () => {
  const stored = [
    { index: 2, address: "0xfeed", label: " Rent\n and  food " },
    { index: 2, label: "x" },
    { index: -1 },
    { index: 2 ** 31 },
    null,
    { index: "3", label: "y".repeat(50), extra: 1 },
  ];
  assert.deepEqual(normalizeAccounts(stored, mnemonic, ""), [
    { index: 0, address: ADDRESSES[0], label: "Account 1" },
    { index: 2, address: ADDRESSES[2], label: "Rent and food" },
    { index: 3, address: ADDRESSES[3], label: "y".repeat(40) },
  ]);
  assert.notEqual(normalizeAccounts([], mnemonic, "other")[0]!.address, ADDRESSES[0]);
});

test("a file from before there were accounts gets its first one", () => {
  const payload = { version: 1, mnemonic, address: ADDRESSES[0] } as EthereumWalletPayload;
  assert.equal(ensureAccounts(payload), true);
  assert.deepEqual(payload.accounts, [accountAt(mnemonic, "", 0)]);
  assert.equal(payload.activeAccountIndex, 0);
  assert.equal(ensureAccounts(payload), false);

  payload.accounts.push(accountAt(mnemonic, "", 4, "Shop"));
  payload.activeAccountIndex = 4;
  assert.equal(ensureAccounts(payload), true);
  assert.equal(payload.address, ADDRESSES[4]);
  assert.equal(activeAccount(payload).label, "Shop");
  assert.equal(nextIndex(payload.accounts), 5);

  payload.activeAccountIndex = 7;
  assert.equal(ensureAccounts(payload), true);
  assert.deepEqual([payload.address, payload.activeAccountIndex], [ADDRESSES[0], 0]);
});

/** A network where the given accounts have sent payments or own something. */
function network(used: Record<number, { sent?: string; wei?: bigint; tokens?: bigint }>) {
  /** The accounts whose payments were asked for. */
  const counted: number[] = [];
  const request: RpcRequest = async (method, params = []) => {
    if (method === "eth_getTransactionCount") {
      const index = ADDRESSES.indexOf(params[0] as string);
      if (index >= 0) counted.push(index);
      return used[index]?.sent ?? "0x0";
    }
    return answerBalances(params, ({ isEther, owner }) => {
      const index = ADDRESSES.findIndex((address) => address.toLowerCase() === owner);
      const { wei = 0n, tokens } = used[index] ?? {};
      if (isEther) return word(wei);
      return tokens === undefined ? null : word(tokens);
    });
  };
  return { request, counted };
}

/** Searches one network for each host. */
async function search(
  requests: RpcRequest[],
  {
    knownIndexes = [0],
    receivers = [],
    ...options
  }: Partial<Parameters<typeof discoverAccounts>[0]> & { receivers?: number[] } = {},
) {
  const urls = requests.map((_, at) => `http://host-${at}`);
  const found = new Set<number>();
  const isFinal = await discoverAccounts({
    endpoints: {
      endpoints: urls,
      awakeEndpoints: urls,
      request: requests[0]!,
      requestTo: (url, method, params) => requests[urls.indexOf(url)]!(method, params),
    },
    mnemonic,
    tokenAddresses: ["0x6B175474E89094C44Da98b954EedeAC495271d0F"],
    knownIndexes,
    hasReceivedTokens: async (address) => receivers.includes(ADDRESSES.indexOf(address)),
    onFound: (index) => found.add(index),
    ...options,
  });
  return { found: [...found].sort((one, other) => one - other), isFinal };
}

test("the search finds all accounts that hold something, and other used ones up to a gap", async () => {
  const few = [1, 2, 3, 4, 5];
  const cases: [Parameters<typeof network>[0], known: number[], found: number[], number[]][] = [
    [{}, [0], [], few],
    [{ 3: { wei: 1n } }, [0], [3], [1, 2, 4, 5, 6, 7, 8]],
    [
      { 1: { sent: "0x1" }, 6: { tokens: 1n }, 19: { wei: 5n } },
      [0],
      [1, 6, 19],
      [1, 2, 3, 4, 5, 7, 8, 9, 10, 11],
    ],
    [{ 6: { sent: "0x1" } }, [0], [], few],
    [{ 6: { sent: "0x1" } }, [0, 1], [6], [2, 3, 4, 5, 6, 7, 8, 9, 10, 11]],
    [{ 0: { wei: 1n }, 2: { wei: 1n } }, [0, 2], [], [1, 3, 4, 5, 6, 7]],
  ];
  for (const [used, knownIndexes, expected, expectedCounts] of cases) {
    const { request, counted } = network(used);
    const { found, isFinal } = await search([request], { knownIndexes });
    assert.deepEqual([found, counted, isFinal], [expected, expectedCounts, true]);
  }
});

test("the search keeps what any source knows, and is final once two hosts and the indexer have answered", async () => {
  const knowing = network({ 2: { sent: "0x1" }, 11: { wei: 1n } }).request;
  const other = network({ 6: { wei: 1n } }).request;
  const ignorant = network({}).request;
  const silent = async () => Promise.reject(new Error("Offline"));
  const broken: RpcRequest = async (method, params) =>
    method === "eth_getTransactionCount" ? "0x7" : ignorant(method, params);
  const unindexed = { hasReceivedTokens: silent };
  const cases: [RpcRequest[], options: object, found: number[], isFinal: boolean][] = [
    [[knowing, other], {}, [2, 6, 11], true],
    // The first two agree.
    [[ignorant, ignorant, knowing], {}, [2, 11], true],
    [[knowing, silent], {}, [2, 11], false],
    [[knowing, broken], {}, [2, 11], false],
    [[knowing], {}, [2, 11], true],
    [[knowing], unindexed, [2, 11], false],
    [[knowing], { receivers: [7, 19] }, [2, 7, 11], true],
  ];
  for (const [requests, options, found, isFinal] of cases) {
    const result = await search(requests, options);
    assert.deepEqual([result.found, result.isFinal], [found, isFinal]);
  }
});

test("the search ends when the wallet is closed, and throws when the network fails", async () => {
  const { request, counted } = network({ 1: { wei: 1n } });
  const { found } = await search([request], { stillCurrent: () => false });
  assert.deepEqual([found, counted], [[], []]);
  const offline = async () => Promise.reject(new Error("Offline"));
  await assert.rejects(search([offline]), { message: "Offline" });
  await assert.rejects(search([network({ 2: { sent: "many" } }).request]), /Invalid hex quantity$/);

  const busy: RpcRequest = async (method, params) =>
    method === "eth_call" ? request(method, params) : offline();
  const holding = new Set<number>();
  await assert.rejects(search([busy], { onFound: (index) => holding.add(index) }));
  assert.deepEqual([...holding], [1], "what was found before stays");
});
