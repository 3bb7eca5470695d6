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

test("a file from before there were accounts gets its first one, and requests a search", () => {
  const payload = { version: 1, mnemonic, address: ADDRESSES[0] } as EthereumWalletPayload;
  assert.equal(ensureAccounts(payload), true);
  assert.deepEqual(payload.accounts, [accountAt(mnemonic, "", 0)]);
  assert.deepEqual([payload.activeAccountIndex, payload.accountsDiscoveredAt], [0, null]);
  assert.equal(ensureAccounts(payload), false);

  payload.accountsDiscoveredAt = 5;
  payload.accounts.push(accountAt(mnemonic, "", 4, "Shop"));
  payload.activeAccountIndex = 4;
  assert.equal(ensureAccounts(payload), true);
  assert.deepEqual([payload.address, payload.accountsDiscoveredAt], [ADDRESSES[4], 5]);
  assert.equal(activeAccount(payload).label, "Shop");
  assert.equal(nextIndex(payload.accounts), 5);

  payload.activeAccountIndex = 7;
  assert.equal(ensureAccounts(payload), true);
  assert.deepEqual([payload.address, payload.activeAccountIndex], [ADDRESSES[0], 0]);
});

/** A network where the given accounts have sent payments or own something. */
function network(used: Record<number, { sent?: string; wei?: bigint; tokens?: bigint }>) {
  const rounds: number[] = [];
  const request: RpcRequest = async (method, params = []) => {
    if (method === "eth_getTransactionCount") {
      return used[ADDRESSES.indexOf(params[0] as string)]?.sent ?? "0x0";
    }
    const asked: number[] = [];
    const answer = answerBalances(params, ({ isEther, owner }) => {
      const index = ADDRESSES.findIndex((address) => address.toLowerCase() === owner);
      asked.push(index);
      const { wei = 0n, tokens } = used[index] ?? {};
      if (isEther) return word(wei);
      return tokens === undefined ? null : word(tokens);
    });
    rounds.push(asked[0]!);
    return answer;
  };
  return { request, rounds };
}

/** One network for each host. */
const hosts = (...requests: RpcRequest[]) => {
  const urls = requests.map((_, at) => `http://host-${at}`);
  return {
    endpoints: urls,
    awakeEndpoints: urls,
    isBehind: () => false,
    request: requests[0]!,
    requestTo: (url: string, method: string, params?: readonly unknown[]) =>
      requests[urls.indexOf(url)]!(method, params),
  };
};

test("the search finds accounts with any trace on the chain, and stops after a gap", async () => {
  const token = "0x6B175474E89094C44Da98b954EedeAC495271d0F";
  const cases: [Parameters<typeof network>[0], found: number[], rounds: number[]][] = [
    [{}, [0], [0, 5]],
    [{ 3: { wei: 1n } }, [0, 3], [0, 5]],
    [{ 1: { sent: "0x1" }, 6: { tokens: 1n }, 11: { wei: 5n } }, [0, 1, 6, 11], [0, 5, 10, 15]],
    [{ 0: { wei: 1n }, 7: { wei: 1n } }, [0], [0, 5]],
  ];
  for (const [used, expected, expectedRounds] of cases) {
    const { request, rounds } = network(used);
    const search = { endpoints: hosts(request), mnemonic, tokenAddresses: [token] };
    const { found } = await discoverAccounts(search);
    assert.deepEqual([found, rounds], [expected, expectedRounds]);
  }
});

test("the search keeps what any host knows, and wants a second host's answer", async () => {
  const knowing = network({ 2: { sent: "0x1" }, 11: { wei: 1n } }).request;
  const other = network({ 6: { wei: 1n } }).request;
  const ignorant = network({}).request;
  const silent = async () => Promise.reject(new Error("Offline"));
  const cases: [RpcRequest[], found: number[], mayLackSome: boolean][] = [
    [[knowing, other], [0, 2, 6, 11], false],
    // The first two agree.
    [[ignorant, ignorant, knowing], [0, 2], false],
    [[knowing, silent], [0, 2], true],
    [[knowing], [0, 2], false],
  ];
  for (const [requests, found, mayLackSome] of cases) {
    const result = await discoverAccounts({ endpoints: hosts(...requests), mnemonic });
    assert.deepEqual(result, { found, mayLackSome });
  }
});

test("the search ends when the wallet is closed, and throws when the network fails", async () => {
  const { request, rounds } = network({ 1: { wei: 1n } });
  const search = { endpoints: hosts(request), mnemonic, stillCurrent: () => false };
  const { found } = await discoverAccounts(search);
  assert.deepEqual([found, rounds], [[0], [0]]);
  const offline = async () => Promise.reject(new Error("Offline"));
  await assert.rejects(discoverAccounts({ endpoints: hosts(offline), mnemonic }), {
    message: "Offline",
  });
  const unreadable = hosts(network({ 2: { sent: "many" } }).request);
  await assert.rejects(discoverAccounts({ endpoints: unreadable, mnemonic }), /many/);
});
