/*
 * Checks how the engine treats endpoints that lag behind, fail or know less than others. Each test
 * freezes, slows or breaks one of the two endpoints, opens a wallet and waits with until for the
 * state that the background refresh produces. Balances, payments and the search for accounts must
 * rest on an endpoint that is up to date, and older knowledge is kept when none answers. The order
 * matters: whatever is funded after an endpoint was frozen is invisible to it.
 */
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
  getHistory,
  prepareSend,
  refreshBalances,
  restoreWalletFile,
  send,
} from "../../../../app/main/ethereum/engine/index.js";
import { requireSession } from "../../../../app/main/ethereum/session.js";

const [stuck, good] = endpointPair;

/** The endpoint that answers faster gets no more blocks. */
async function stopFirstEndpoint(): Promise<void> {
  // Freezes the first endpoint at the current height and delays the second by 30 ms, so the
  // outdated answer arrives first and would win if speed alone decided.
  stuck.behaviour.stuckAt = Number(await ethereum.rpc("eth_blockNumber"));
  good.behaviour.answerAfterMs = 30;
}

test("an endpoint that is stuck at an old block isn't believed, even while no other answers", async () => {
  const wallet = ethereum.createWallet(newFile(), PASSWORD);
  await stopFirstEndpoint();
  // Funded after the freeze: the good endpoint sees 10 ether, the stuck one still sees an empty
  // account.
  await ethereum.fund(wallet.address, 10n * ETHER);
  await ethereum.mine(10);
  openWallet(wallet.file);
  const { balance } = await until((state) => state.balance);
  assert.equal(balance?.wei, String(10n * ETHER));

  // Now just the stuck endpoint answers. The known balance has to stay instead of dropping to
  // zero, and a payment is refused because nothing current can back it.
  good.behaviour.fails = { status: 503 };
  assert.equal((await refreshBalances())?.wei, String(10n * ETHER));
  assert.match(getEthereumState().lastError!, /HTTP 503/);
  const payee = newPayee();
  const payment = { toAddress: payee, amountAtomic: String(ETHER) };
  await assert.rejects(prepareSend(payment), { code: "OFFLINE" });

  // The balance has to survive closing as well, since the one endpoint that answers after the
  // reopening would report none.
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

test("a payment through a lone node that is out of date isn't called sent until the node has caught up", async () => {
  const wallet = ethereum.createWallet(newFile(), PASSWORD);
  await ethereum.fund(wallet.address, 2n * ETHER);
  await ethereum.mine();
  await stopFirstEndpoint();
  // This third ether comes after the freeze, so the node goes on reporting 2.
  await ethereum.fund(wallet.address, ETHER);
  await ethereum.mine();
  // With a single endpoint there is nothing to compare it with. Its balance is shown, but
  // outdatedSince marks it, here as more than five minutes old.
  openWallet(wallet.file, { endpointsFor: () => [stuck.url] });
  const old = await until(({ status }) => status === "running");
  assert.equal(old.balance?.wei, String(2n * ETHER));
  assert.ok(old.outdatedSince! < Date.now() - 300_000);
  // Makes the engine's pauses end at once, so the test needn't sit through them while the payment
  // fails to show up.
  Object.assign(requireSession(), { sleep: () => Promise.resolve() });
  const payee = newPayee();
  const { planId } = await prepareSend({ toAddress: payee, amountAtomic: String(ETHER) });
  assert.equal((await send({ planId })).broadcastUnconfirmed, true);

  // The node now reports current blocks. The mark on the payment must go while it is still
  // pending, before any block contains it.
  delete stuck.behaviour.stuckAt;
  await refreshBalances();
  assert.equal(getEthereumState().outdatedSince, null);
  await refreshBalances();
  const { rows } = await getHistory();
  const row = rows.find(({ to }) => to.toLowerCase() === payee);
  assert.deepEqual([row?.status, row?.broadcastUnconfirmed], ["pending", undefined]);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee), ETHER);
});

test("says that it waits for a new block while every block looks old, and goes on with the next one", async () => {
  const wallet = ethereum.createWallet(newFile(), PASSWORD);
  await ethereum.fund(wallet.address, ETHER);
  await ethereum.mine();
  // Stops both endpoints at the same height, so they agree with each other and the age of the
  // block is the one sign of trouble.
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

  // One fresh block gets through before both stop again. That is enough to clear the error and to
  // let the same payment be prepared.
  await ethereum.mine();
  await stopAtNewest();
  assert.equal((await refreshBalances())?.wei, String(ETHER));
  const state = getEthereumState();
  assert.deepEqual([state.lastError, state.isWaitingForBlock], [null, false]);
  await prepareSend(payment);
});

test("a restored phrase loses no accounts to an endpoint that is stuck before them", async () => {
  const { phrase, addresses } = ethereum.createWallet(newFile(), PASSWORD, { accounts: 2 });
  await stopFirstEndpoint();
  // Both accounts are funded after the freeze, so a search through the stuck endpoint alone would
  // find no used account and drop the second one.
  for (const address of addresses) await ethereum.fund(address, ETHER);
  await ethereum.mine(10);
  const walletFile = newFile();
  restoreWalletFile({ walletFile, password: PASSWORD, mnemonic: phrase });

  good.behaviour.fails = { status: 503 };
  openWallet(walletFile);
  const alone = await until((state) => state.lastError);
  // Without a current endpoint no balance is claimed, and the search isn't shown as running. It
  // has to catch up once the good endpoint is back.
  assert.deepEqual([alone.balance, alone.discoveringAccounts], [null, false]);

  good.behaviour.fails = undefined;
  await refreshBalances();
  const { balance, accounts } = await until((state) => state.accounts.length > 1);
  assert.deepEqual([balance?.wei, accounts[1]?.balanceWei], [String(ETHER), String(ETHER)]);
});

test("keeps the accounts that one endpoint knows, and searches again until a second has answered", async () => {
  const { phrase, addresses } = ethereum.createWallet(newFile(), PASSWORD, { accounts: 3 });
  await ethereum.fund(addresses[1]!, ETHER);
  await ethereum.mine();
  const walletFile = newFile();
  restoreWalletFile({ walletFile, password: PASSWORD, mnemonic: phrase });
  const [first] = endpointPair;
  // It alone knows that the last account, which is empty, was used.
  first.behaviour.lies = {
    // The second account has ether, which both endpoints see. The third looks used to the first
    // endpoint alone, so the search yields 2 accounts without it and 3 with it.
    eth_getTransactionCount: (count, [owner]) => (owner === addresses[2] ? "0x1" : count),
  };
  first.behaviour.fails = { status: 503 };
  openWallet(walletFile);
  // Waits for the search to start and then to finish. Waiting just for the end could return the
  // state from before it began.
  const searched = async () => {
    await until(({ discoveringAccounts }) => discoveringAccounts);
    return (await until(({ discoveringAccounts }) => !discoveringAccounts)).accounts.length;
  };
  assert.equal(await searched(), 2);

  delete first.behaviour.fails;
  const session = requireSession();
  // After an incomplete search the next one is due about five minutes later. Setting the time to 0
  // makes it due at the next refresh.
  assert.ok(session.accountSearchDueAt > Date.now() + 290_000);
  session.accountSearchDueAt = 0;
  // Not awaited, because searched has to be watching while the search is still running.
  void refreshBalances();
  assert.equal(await searched(), 3);
  // Infinity means that no further search is planned, now that both endpoints have answered.
  assert.equal(session.accountSearchDueAt, Infinity);
});

test("a new wallet shows its balance at once beside an endpoint that is down", async () => {
  const wallet = ethereum.createWallet(newFile(), PASSWORD);
  await ethereum.fund(wallet.address, ETHER);
  await ethereum.mine();
  stuck.behaviour.fails = { status: 503 };
  openWallet(wallet.file);
  // Stops at whichever comes first, so an error shown ahead of the balance fails the test instead
  // of being waited out.
  const { balance, lastError } = await until((state) => state.balance ?? state.lastError);
  assert.deepEqual([balance?.wei, lastError], [String(ETHER), null]);
});
