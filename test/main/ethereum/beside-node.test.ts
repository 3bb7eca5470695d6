// The wallet's calls to contracts, on a real node.
import assert from "node:assert/strict";
import { after, before, test } from "node:test";
import { discoverAccounts } from "../../../app/main/ethereum/accounts/discover-accounts.js";
import { fetchBalances } from "../../../app/main/ethereum/balances.js";
import { feeTiersRaw } from "../../../app/main/ethereum/fees/read.js";
import { assembleHistory } from "../../../app/main/ethereum/history/assemble.js";
import { fetchTokenTransfersViaRpc } from "../../../app/main/ethereum/history/scan.js";
import { addressesFromMnemonic } from "../../../app/main/ethereum/keys.js";
import { erc20TransferData } from "../../../app/main/ethereum/tokens/erc20.js";
import { fetchTokenMetadata } from "../../../app/main/ethereum/tokens/token-metadata.js";
import { RpcManager } from "../../../app/main/ethereum-rpc/manager.js";
import { startEthereum } from "../../../peers/ethereum/index.js";

const mnemonic = `${"abandon ".repeat(11)}about`;
const [first, second, , fourth] = addressesFromMnemonic(mnemonic, "", [0, 1, 2, 3]);
const SHOP = `0x${"5a".repeat(20)}`;
const GREEDY_TOKEN = `0x${"b0".repeat(20)}`;

let ethereum: Awaited<ReturnType<typeof startEthereum>>;
let manager: RpcManager;
before(async () => {
  ethereum = await startEthereum();
  manager = new RpcManager({ endpoints: ethereum.endpoints.map(({ url }) => url) });
});
after(() => ethereum.stop());

test("reads ether and tokens from the chain, and a missing contract as unknown", async () => {
  const { USDT, DAI } = ethereum.tokens;
  await ethereum.fund(first!, 5n * 10n ** 18n);
  await ethereum.fund(first!, 2_500_000n, USDT.address);
  await ethereum.mine();
  const tokenAddresses = [USDT.address, DAI.address, SHOP];
  const { ethWei, tokens } = await fetchBalances(manager.request, {
    owner: first!,
    tokenAddresses,
  });
  assert.equal(ethWei, 5n * 10n ** 18n);
  assert.deepEqual([...tokens.values()], [2_500_000n, 0n, null]);

  await ethereum.send(first!, USDT.address, 0n, erc20TransferData(second!, 1_000_000n));
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(second!, USDT.address), 1_000_000n);
  const { address, symbol, name, decimals } = USDT;
  assert.deepEqual(await fetchTokenMetadata(manager.request, address), {
    address,
    symbol,
    name,
    decimals,
  });
  await assert.rejects(fetchTokenMetadata(manager.request, SHOP), /no decimals\(\)/);
});

test("a token that uses up all gas affects no other balance", async () => {
  const { USDT, DAI } = ethereum.tokens;
  await ethereum.fund(SHOP, 7n);
  await ethereum.fund(SHOP, 3n, DAI.address);
  await ethereum.mine();
  // Returns 3 MB, more than the shared call can hold.
  await ethereum.rpc("anvil_setCode", GREEDY_TOKEN, "0x622fffff5ff3");
  const { ethWei, tokens } = await fetchBalances(manager.request, {
    owner: SHOP,
    tokenAddresses: [USDT.address, GREEDY_TOKEN, DAI.address],
  });
  assert.deepEqual([ethWei, ...tokens.values()], [7n, 0n, null, 3n]);
});

test("finds the accounts that a phrase was used with, also beside a token that uses up all gas", async () => {
  const { DAI } = ethereum.tokens;
  await ethereum.fund(fourth!, 1n, DAI.address);
  await ethereum.mine();
  const listed = Object.values(ethereum.tokens).map(({ address }) => address);
  const found = new Set<number>();
  const isFinal = await discoverAccounts({
    endpoints: manager,
    mnemonic,
    tokenAddresses: [GREEDY_TOKEN, ...listed],
    knownIndexes: [0],
    hasReceivedTokens: async () => false,
    onFound: (index) => found.add(index),
  });
  assert.deepEqual([[...found], isFinal], [[1, 3], true]);
});

test("the fee is that of the next block", async () => {
  const session = { manager, feeRestUntil: new Map<string, number>(), now: Date.now };
  const { baseFeeWei, normal } = await feeTiersRaw(session);
  assert.equal(baseFeeWei, 10n ** 9n);
  assert.equal(normal.maxFeePerGas, 2n * baseFeeWei + normal.maxPriorityFeePerGas);
});

test("finds the same transfers on the chain as the indexer", async () => {
  const { USDT, DAI } = ethereum.tokens;
  await ethereum.fund(second!, 5n * 10n ** 18n);
  await ethereum.fund(second!, 7n, DAI.address);
  await ethereum.mine();
  await ethereum.send(second!, DAI.address, 0n, erc20TransferData(SHOP, 3n));
  await ethereum.mine();
  const view = { address: second!, tipBlock: Number(await ethereum.rpc("eth_blockNumber")) };
  const scanTransfers = () =>
    fetchTokenTransfersViaRpc({
      ...view,
      request: manager.request,
      tokens: [USDT, DAI],
      blockTimestamps: new Map(),
    });
  const read = async (isIndexed: boolean) => {
    const { rows } = await assembleHistory({
      ...view,
      chainId: 1,
      baseUrl: isIndexed ? ethereum.services.url : "http://proxy.invalid",
      tokens: [],
      readRecords: () => [],
      trackedContracts: null,
      lastGood: null,
      scanTransfers,
    });
    return rows
      .filter(({ kind }) => kind === "token")
      .map((row) => ({ ...row, nonce: null, feeWei: null }));
  };
  const transfers = await read(true);
  assert.ok(
    transfers.some(({ direction, amountAtomic }) => direction === "out" && amountAtomic === "3"),
  );
  const byAmount = (one: { amountAtomic: string }, other: { amountAtomic: string }) =>
    one.amountAtomic.localeCompare(other.amountAtomic);
  assert.deepEqual(transfers.sort(byAmount), (await read(false)).sort(byAmount));
});
