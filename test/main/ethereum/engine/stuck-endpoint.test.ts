import {
  endpointPair,
  ETHER,
  ethereum,
  newFile,
  newPayee,
  openWallet,
  PASSWORD,
  until,
} from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  close,
  getEthereumState,
  prepareSend,
  refreshBalances,
  restoreWalletFile,
  send,
} from "../../../../app/main/ethereum/engine/index.js";
import { POLL_INTERVAL_MS, requireSession } from "../../../../app/main/ethereum/session.js";
import { loadWallet } from "../../../../app/main/ethereum/store.js";

const [stuck, good] = endpointPair;

/** The endpoint that answers faster gets no more blocks. */
async function stopFirstEndpoint(): Promise<void> {
  stuck.behaviour.stuckAt = Number(await ethereum.rpc("eth_blockNumber"));
  good.behaviour.answerAfterMs = 30;
}

test("an endpoint that is stuck at an old block isn't believed, even while no other answers", async () => {
  const wallet = ethereum.createWallet(newFile(), PASSWORD);
  await stopFirstEndpoint();
  await ethereum.fund(wallet.address, 10n * ETHER);
  await ethereum.mine(10);
  openWallet(wallet.file);
  const { balance } = await until((state) => state.balance);
  assert.equal(balance?.wei, String(10n * ETHER));

  good.behaviour.fails = { status: 503 };
  assert.equal((await refreshBalances())?.wei, String(10n * ETHER));
  assert.match(getEthereumState().lastError!, /HTTP 503/);
  const payee = newPayee();
  const payment = { toAddress: payee, amountAtomic: String(ETHER) };
  await assert.rejects(prepareSend(payment), { code: "OFFLINE" });

  close();
  openWallet(wallet.file);
  const reopened = await until(({ lastError }) => lastError);
  assert.equal(reopened.balance?.wei, String(10n * ETHER));

  good.behaviour.fails = undefined;
  const { planId } = await prepareSend(payment);
  const sent = await send({ planId });
  assert.equal(sent.broadcastUnconfirmed, undefined);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee), ETHER);
});

test("says that it waits for a new block while every block looks old, and goes on with the next one", async () => {
  const wallet = ethereum.createWallet(newFile(), PASSWORD);
  await ethereum.fund(wallet.address, ETHER);
  await ethereum.mine();
  const stopAtNewest = async () => {
    const height = Number(await ethereum.rpc("eth_blockNumber"));
    for (const { behaviour } of endpointPair) behaviour.stuckAt = height;
  };
  await stopAtNewest();
  openWallet(wallet.file);
  const waits =
    /waiting for a new Ethereum block.* clock may be wrong, or the endpoints are behind/;
  const { lastError, isWaitingForBlock } = await until((state) => state.lastError);
  assert.match(lastError!, waits);
  assert.equal(isWaitingForBlock, true);
  const payment = { toAddress: newPayee(), amountAtomic: String(ETHER / 2n) };
  await assert.rejects(prepareSend(payment), { code: "OFFLINE", message: waits });

  await ethereum.mine();
  await stopAtNewest();
  assert.equal((await refreshBalances())?.wei, String(ETHER));
  const state = getEthereumState();
  assert.deepEqual([state.lastError, state.isWaitingForBlock], [null, false]);
  await prepareSend(payment);
});

/** Keeps the open wallet from searching for accounts again until the test says so. */
function holdSearch() {
  const pauses: { ms: number; end: () => void }[] = [];
  const sleep = (ms: number) => new Promise<void>((end) => pauses.push({ ms, end }));
  Object.assign(requireSession(), { sleep });
  return pauses;
}

test("a restored phrase loses no accounts and no balance to an endpoint that is stuck before them", async () => {
  const { phrase, addresses } = ethereum.createWallet(newFile(), PASSWORD, { accounts: 2 });
  await stopFirstEndpoint();
  for (const address of addresses) await ethereum.fund(address, ETHER);
  await ethereum.mine(10);
  const walletFile = newFile();
  restoreWalletFile({ walletFile, password: PASSWORD, mnemonic: phrase });

  good.behaviour.fails = { status: 503 };
  openWallet(walletFile);
  const pauses = holdSearch();
  const alone = await until((state) => pauses.length > 0 && state.lastError);
  assert.equal(alone.balance, null);
  assert.equal(pauses[0]!.ms, POLL_INTERVAL_MS);

  good.behaviour.fails = undefined;
  pauses[0]!.end();
  const { balance } = await until((state) => state.balance && state.accounts[1]?.balanceWei);
  assert.equal(balance?.wei, String(ETHER));
});

test("a restored phrase keeps what one endpoint knows, and is searched for again when a second is back", async () => {
  const { phrase, addresses } = ethereum.createWallet(newFile(), PASSWORD, { accounts: 3 });
  await ethereum.fund(addresses[1]!, ETHER);
  await ethereum.mine();
  const walletFile = newFile();
  restoreWalletFile({ walletFile, password: PASSWORD, mnemonic: phrase });
  const [first] = endpointPair;
  // It alone knows that the last account, which is empty, was used.
  first.behaviour.lies = {
    eth_getTransactionCount: (count, [owner]) => (owner === addresses[2] ? "0x1" : count),
  };
  first.behaviour.fails = { status: 503 };
  openWallet(walletFile);
  const pauses = holdSearch();
  const searchedAt = () => loadWallet(walletFile, PASSWORD).accountsDiscoveredAt;
  const indexes = () => getEthereumState().accounts.map(({ index }) => index);
  await until(() => pauses.length > 0);
  assert.deepEqual([indexes(), searchedAt(), pauses[0]!.ms], [[0, 1], null, 300_000]);

  delete first.behaviour.fails;
  pauses[0]!.end();
  await until(({ accounts, discoveringAccounts }) => accounts.length > 2 && !discoveringAccounts);
  assert.deepEqual(indexes(), [0, 1, 2]);
  assert.ok(searchedAt());
  assert.equal(pauses.length, 1);
});

test("a new wallet shows its balance at once beside an endpoint that is down", async () => {
  const wallet = ethereum.createWallet(newFile(), PASSWORD);
  await ethereum.fund(wallet.address, ETHER);
  await ethereum.mine();
  stuck.behaviour.fails = { status: 503 };
  openWallet(wallet.file);
  const { balance, lastError } = await until((state) => state.balance ?? state.lastError);
  assert.deepEqual([balance?.wei, lastError], [String(ETHER), null]);
});
