/*
 * Drives a bridge deposit from the swap form to its payout, with the page's order card and the
 * main process's signing run side by side in one process. deposit() joins them: its signer hands
 * the page's request to runBridgeDeposit, and the step events come back through window.onStep.
 * Orders are kept under one key on a simulated disk, which reload() reads with a new store. The
 * support modules hold state that the tests share, so each test starts with fresh timers and kept
 * items, and a test that changes the receipts has to put them back.
 */
import {
  page as window,
  ethereum,
  server,
  ZANO_ADDRESS,
} from "../../../../support/bridge-deposits.js";
import "../../../../support/swap-payments.js";
import assert from "node:assert/strict";
import { rmSync } from "node:fs";
import { beforeEach, mock, test } from "node:test";
import type { BridgeStepEvent } from "../../../../../app/contract/records/bridge-deposit.js";
import { bridgeDepositsPath } from "../../../../../app/main/swap/deposit-run/deposit-records.js";
import { runBridgeDeposit } from "../../../../../app/main/swap/deposit-run/run-bridge-deposit.js";
import { cancelBridgeRun } from "../../../../../app/main/swap/deposit-run/run-slot.js";
import { provideNetwork } from "../../../../../app/main/wallets/engines.js";
import {
  createSwapOrderStore,
  type SwapOrderStore,
} from "../../../../../app/renderer/lib/swap/order-store.js";
import type { SwapOrder } from "../../../../../app/renderer/lib/swap/order/order.js";
import { findCuratedAsset } from "../../../../../app/renderer/lib/swap/asset-catalogue.js";
import { PINNED_ZANO_ASSETS } from "../../../../../app/renderer/lib/swap/swap-assets.js";
import type { FilledSwap } from "../../../../../app/renderer/lib/swap-view/form/form-state.js";
import { createBridgeRuns } from "../../../../../app/renderer/lib/swap-view/bridge/bridge-run.js";
import type { SwapChoice } from "../../../../../app/renderer/lib/swap-view/swap-choice.js";
import { createOrderCard } from "../../../../../app/renderer/lib/swap-view/order/order-card.js";
import type { BridgeSigner } from "../../../../../app/renderer/lib/swap-view/page.js";
import { keptOnDisk, startWithKeptItems } from "../../../../support/kept-items.js";
import { request } from "../../../../support/request.js";
import { samplePage, WALLET_FILE } from "../order/sample-page.js";
import {
  LOST,
  type Phone,
  REFUSED,
  startOutsideWallet,
} from "../../../../support/outside-wallet.js";

const KEY = "zuderud_eviduv_swaps";
const REFUSAL = "Your wallet refused. Nothing was deposited.";
/**
 * Swaps 10 USDT on Ethereum for qUSD on Zano. At the rate of 0.99 the payout is 10 × 0.99 = 9.9,
 * the amount that the first test later settles.
 */
const CHOICE: SwapChoice = {
  from: findCuratedAsset("USDT", "ETH")!,
  to: PINNED_ZANO_ASSETS.find(({ ticker }) => ticker === "qUSD")!,
  direction: "in",
  side: "send",
  amount: "10",
  depositAmount: "10",
  payoutAmount: "9.9",
  quote: {
    provider: "dazodadorozur",
    amountFrom: 10,
    amountTo: 9.9,
    rate: 0.99,
    rateType: "float",
    min: 0,
    max: 0,
    etaMinutes: null,
    requiresExternalWallet: "ethereum",
  },
  payoutAddress: ZANO_ADDRESS,
  payoutMemo: "",
  refundAddress: "",
};

mock.method(console, "warn", () => {});
provideNetwork("ethereum", () => import("../../../../../app/main/ethereum/requests/index.js"));
let leavePage = () => {};
// Keeps the listener that was registered last, whatever its event, so that a test can call
// leavePage() to act out the closing of the page.
globalThis.addEventListener = ((_: string, listener: () => void) => {
  leavePage = listener;
}) as typeof addEventListener;

Object.assign(zano, {
  swap2Status: (order) => request("swap2:status", order),
} satisfies Partial<typeof zano>);

beforeEach(async () => {
  // Enabling the mock timers twice throws, so they are reset first. setImmediate isn't mocked,
  // because the tests use it to let pending work finish between ticks.
  mock.timers.reset();
  mock.timers.enable({ apis: ["setInterval"] });
  await startWithKeptItems();
});

/**
 * Without any of these, the wallet signs and the deposit succeeds. The inherited answers are used
 * in the order of the prompts, first the approval and then the deposit.
 */
interface Circumstances extends Phone {
  onStep?: (event: BridgeStepEvent, page: { leave: () => void; store: SwapOrderStore }) => void;
  /** The page never receives the deposit's outcome. */
  losesAnswer?: boolean;
  /** The page is locked, or shows another view. */
  isElsewhere?: boolean;
}

/** Starts a deposit from the form and waits for its outcome. Earlier deposits are removed first. */
async function deposit({ onStep, losesAnswer, isElsewhere, ...phone }: Circumstances = {}) {
  rmSync(bridgeDepositsPath(), { force: true });
  const { account, resolveSigner } = await startOutsideWallet(phone);
  const store = createSwapOrderStore(KEY);
  let made: ReturnType<typeof runBridgeDeposit> | undefined;
  const signer: BridgeSigner = {
    kind: "walletconnect",
    prepare: async () => ({
      account,
      async ask(request) {
        made = runBridgeDeposit({ request, stepChannel: "wc:step", resolveSigner });
        const answer = await made;
        // The deposit has already run to its end here. The page just doesn't hear of it, while
        // made still holds the real answer for the test.
        if (losesAnswer) throw new Error("No answer");
        return answer;
      },
    }),
    cancel: async (runId) => void cancelBridgeRun({ runId }),
    onStep(listener) {
      window.onStep = (event) => {
        listener(event);
        onStep?.(event, { leave, store });
      };
      return () => {};
    },
  };
  const page = { ...samplePage({ send: async () => "" }), bridgeSigner: signer };
  /** The swaps that the card has offered to repeat. */
  const offered: (FilledSwap | null)[] = [];
  const onLeft = (swap: FilledSwap | null) => void offered.push(swap);
  const card = createOrderCard({ page, store, onChange: () => {}, onLeft });
  const runs = createBridgeRuns({ page, card, isWatched: () => !isElsewhere });
  // Abandons the run before the card lets go of its order. It is called from a step hook, so card
  // and runs exist by then, although the signer above refers to this function first.
  function leave() {
    runs.abandon();
    void card.leave();
  }

  const problem = await runs.start(CHOICE).then(
    () => "",
    (error: Error) => error.message,
  );
  const answer = await made;
  // The last change may still be on its way to the disk.
  await new Promise(setImmediate);
  return { problem, answer, card, offered, shown: card.getOrder(), rows: store.history.list() };
}

/** Returns the order that a reloaded page shows. */
async function reload() {
  // The argument copies what is on the disk before the storage starts again, so a change that was
  // never saved is missing afterwards, as in a real reload.
  await startWithKeptItems(Object.fromEntries(keptOnDisk.items));
  return createSwapOrderStore(KEY).readActive();
}

test("a deposit has an order on the card from before the first signature until its payout", async () => {
  let begun: SwapOrder | null = null;
  const { problem, answer, card, shown, rows } = await deposit({
    onStep: ({ step }) => {
      if (step === "approve") begun = createSwapOrderStore(KEY).readActive();
    },
  });
  assert.ok(answer?.ok);
  const { uuid, depositTxHash, account } = answer.data;
  assert.equal(problem, "");
  assert.deepEqual(
    [begun!.txId, begun!.withdrawalAddress, begun!.walletFile],
    [null, ZANO_ADDRESS, WALLET_FILE],
  );
  assert.deepEqual(
    [shown?.txId, shown?.payTxId, shown?.ethAccount?.toLowerCase()],
    [`dep:${uuid}`, depositTxHash, account],
  );
  assert.deepEqual(
    [rows.length, rows[0]?.orderId, rows[0]?.fromText],
    [1, `dep:${uuid}`, "10 USDT"],
  );

  server.orders.settlements.set(uuid, { status: 3, amount: 9.9, zanoTxid: "ab".repeat(32) });
  // Each round moves the interval on by 15 seconds and lets the event loop turn once, so that a
  // status request can be answered. The loop ends only when the card reports completion.
  while (card.getPhase() !== "complete") {
    // A status request that is still pending at the next poll makes the card skip that one.
    mock.timers.tick(15_000);
    await new Promise(setImmediate);
  }
  assert.equal(card.getResult()?.received, "9.9 qUSD");
});

test("asks no wallet for a deposit whose order can't be saved", async () => {
  keptOnDisk.isFull = true;
  const { problem, answer, shown } = await deposit();
  assert.match(problem, /could not be saved/);
  assert.deepEqual([answer, shown], [undefined, null]);
});

/** Makes the deposit fail in its block. */
function revert({ step }: BridgeStepEvent): void {
  if (step !== "depositSent") return;
  // A receipt status of 0x0 means that the transaction was mined but reverted. Every endpoint gets
  // the same lie, which stays until a test deletes it.
  const fail = (receipt: unknown) => ({ ...Object(receipt), status: "0x0" }) as unknown;
  for (const { behaviour } of ethereum.endpoints)
    behaviour.lies = { eth_getTransactionReceipt: fail };
}

test("an order is removed if nothing was deposited, and stays while that is uncertain", async () => {
  // The first case refuses the approval, the second the deposit itself. In the last one the page
  // loses the answer, yet the order goes, because after a refused approval no deposit was ever
  // asked for.
  const gone: [Circumstances, RegExp][] = [
    [{ answers: [REFUSED] }, /^Your wallet refused\. Nothing/],
    [{ answers: ["approved", REFUSED] }, /^Your wallet refused\. Nothing/],
    [{ onStep: revert }, /failed there\. Nothing was deposited/],
    [{ answers: [REFUSED], losesAnswer: true }, /Check the history of your Ethereum wallet/],
  ];
  for (const [circumstances, message] of gone) {
    const { problem, shown, rows } = await deposit(circumstances);
    assert.match(problem, message);
    assert.deepEqual([shown, rows, await reload()], [null, [], null]);
    for (const { behaviour } of ethereum.endpoints) delete behaviour.lies;
  }

  const kept: [Circumstances, RegExp][] = [
    [{ answers: ["approved", LOST] }, /may still go through/],
    [{ losesAnswer: true }, /Check the history of your Ethereum wallet/],
  ];
  for (const [circumstances, message] of kept) {
    const { problem, shown, rows } = await deposit(circumstances);
    // An uncertain outcome doesn't reject the start. Its message is kept on the order as
    // signError, next to the id of the deposit.
    assert.equal(problem, "");
    assert.match(shown?.signError ?? "", message);
    assert.match(shown?.txId ?? "", /^dep:/);
    assert.equal(rows[0]?.orderId, shown?.txId);
    await startWithKeptItems();
  }
});

test("leaving the card cancels what isn't signed yet, and keeps what is", async () => {
  const leaveAt = (wanted: string) =>
    deposit({ onStep: ({ step }, { leave }) => void (step === wanted && leave()) });
  for (const step of ["approveSent", "depositCost"]) {
    const { problem, answer, rows } = await leaveAt(step);
    assert.deepEqual([problem, answer?.ok, rows], ["", false, []]);
  }

  // Once the deposit is sent, leaving empties the card but the run goes on: the history row gets
  // the id and the transaction, and a reload shows no active order.
  const { answer, shown, rows } = await leaveAt("depositSent");
  assert.ok(answer?.ok);
  const { uuid, depositTxHash } = answer.data;
  assert.deepEqual(
    [shown, rows[0]?.orderId, rows[0]?.envelope?.payTxId],
    [null, `dep:${uuid}`, depositTxHash],
  );
  assert.equal(await reload(), null);
});

test("saves a deposit's outcome although news from the bridge is being saved at the same time", async (t) => {
  const { keptWrite } = zano;
  let page: { leave: () => void; store: SwapOrderStore };
  let finishSaving = () => {};
  // Answers the deposit prompt. It leaves the card first, so that the order is reached through the
  // history, then starts a write that can't finish yet and loses the wallet's answer. The signing
  // error therefore comes up while the news is still on its way to the disk.
  const signWhileNewsArrive = async () => {
    page.leave();
    await new Promise(setImmediate);
    const order = page.store.read(page.store.history.list()[0]!.orderId)!;
    const isDiskReady = new Promise<void>((resolve) => (finishSaving = resolve));
    // Writes through zano.keptWrite wait for finishSaving() from here on, the news and the outcome
    // alike. The original was read before the mock was set, so the call inside reaches the real
    // one.
    t.mock.method(zano, "keptWrite", async (...item: Parameters<typeof keptWrite>) => {
      await isDiskReady;
      await keptWrite(...item);
    });
    order.status = "confirming";
    void page.store.write(order);
    return LOST;
  };
  await deposit({
    onStep: (_event, shown) => (page = shown),
    answers: ["approved", signWhileNewsArrive],
  });
  // Releases the held writes. The row must then carry both changes, the new status and the signing
  // error. If one write put back an older copy of the order, the other change would be missing.
  finishSaving();
  await new Promise(setImmediate);
  const [row] = createSwapOrderStore(KEY).history.list();
  assert.equal(row?.status, "confirming");
  assert.match(row.envelope?.signError ?? "", /may still go through/);
});

test("a deposit is tracked although its order couldn't be saved while it was being signed", async () => {
  const fillDisk = ({ step }: BridgeStepEvent) => {
    // The disk fills up at the deposit prompt, after the order was first saved, so later changes
    // to it can't be stored until the test makes space again.
    if (step === "deposit") keptOnDisk.isFull = true;
  };
  const { answer, card } = await deposit({ onStep: fillDisk });
  assert.ok(answer?.ok);
  server.orders.settlements.set(answer.data.uuid, { status: 1 });
  const kept = Object.fromEntries(keptOnDisk.items);
  const follow = async ({ getOrder }: typeof card) => {
    for (let polls = 0; polls < 3 || getOrder()?.status === "waiting"; polls++) {
      mock.timers.tick(15_000);
      await new Promise(setImmediate);
    }
  };
  keptOnDisk.isFull = false;
  await follow(card);
  assert.equal((await reload())?.status, "confirming");

  // The application was closed before there was space again.
  mock.timers.reset();
  // The reset drops the first card's interval, so that from here on just the new card polls.
  mock.timers.enable({ apis: ["setInterval"] });
  await startWithKeptItems(kept);
  const page = samplePage({ send: async () => "" });
  const store = createSwapOrderStore(KEY);
  const next = createOrderCard({ page, store, onChange: () => {}, onLeft: () => {} });
  await next.restore();
  await follow(next);
  assert.equal(next.getFigures()?.status.message, "Confirming on chain…");
});

test("a deposit can still be found after its page was closed", async () => {
  // Closing the page differs from leave() once the cost of the deposit is known: the deposit is
  // still signed and tracked there, while closing at the approval cancels it.
  const closeAt = (wanted: string) =>
    deposit({ onStep: ({ step }) => void (step === wanted && leavePage()) });
  const { answer: early } = await closeAt("approve");
  assert.ok(!early?.ok && early?.code === "CANCELLED");
  const { answer: late } = await closeAt("depositCost");
  assert.ok(late?.ok);
  assert.equal((await reload())?.txId, `dep:${late.data.uuid}`);
});

test("if the user was away when a deposit failed, its order says so", async () => {
  // The same refusal removes the order when the user is watching. Here the order stays and gives
  // the reason, and leaving the card offers the swap of 10 USDT again.
  const away = await deposit({ answers: [REFUSED], isElsewhere: true });
  assert.deepEqual([away.problem, away.card.getFigures()?.status.message], ["", REFUSAL]);
  await away.card.leave();
  assert.equal(away.offered[0]?.amount, "10");

  await startWithKeptItems();
  const { shown: onCard, rows } = await deposit({
    onStep(event, { leave }) {
      revert(event);
      if (event.step === "depositSent") leave();
    },
  });
  assert.equal(onCard, null);
  assert.equal(rows[0]?.status, "failed");
  assert.match(rows[0].envelope?.envelope.failureMessage ?? "", /failed there/);
  for (const { behaviour } of ethereum.endpoints) delete behaviour.lies;

  // The page was closed, and the next one asks for the outcome.
  await startWithKeptItems();
  // The refusal came at the deposit prompt and its answer was lost, so the order waits until a
  // status request brings the reason.
  const { card } = await deposit({ answers: ["approved", REFUSED], losesAnswer: true });
  while (card.getOrder()?.status === "waiting") {
    mock.timers.tick(15_000);
    await new Promise(setImmediate);
  }
  assert.equal(card.getFigures()?.status.message, REFUSAL);
});
