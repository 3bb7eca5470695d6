/*
 * Runs payDepositFromWallet against a simulated computer and checks that an order is paid once at
 * most, whatever goes wrong. The computer's disk holds the order and a payment record and outlives
 * the pages, which are evaluated anew and share no memory. A payment passes through prepare,
 * begin, save, send, a second save and end; a fault or an outside event can be placed at any of
 * these steps. Tests then compare the payments made, the record left and the state that the order
 * reports.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { runInThisContext } from "node:vm";
import { markSendOutcomeUnknown } from "../../../../app/contract/error-marks.js";
import type { DepositPayment, SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import type * as UnattendedWork from "../../../../app/renderer/lib/page/unattended-work.js";
import type * as PayDeposit from "../../../../app/renderer/lib/swap/order/pay-deposit.js";
import type * as PaymentState from "../../../../app/renderer/lib/swap/order/payment-state.js";
import type * as SavedOrder from "../../../../app/renderer/lib/swap/order/saved-order.js";
import type * as StatusReply from "../../../../app/renderer/lib/swap/order/status-reply.js";
import { buildPageScript } from "../../../support/page-script.js";
import { BTC, CREATED_AT, sampleOrder } from "./sample-order.js";

const WALLET = "/wallets/savings.btcw";
const MODULES = [
  "swap/order/pay-deposit",
  "swap/order/payment-state",
  "swap/order/saved-order",
  "swap/order/status-reply",
  "page/unattended-work",
];
type Page = typeof PayDeposit &
  typeof PaymentState &
  typeof SavedOrder &
  typeof StatusReply &
  typeof UnattendedWork;

const script = await buildPageScript(MODULES);

/** Loads a page that shares no memory with the earlier ones. */
const loadPage = () => runInThisContext(`(() => { ${script}; return page; })()`) as Page;

// Node has no document, and the page script runs in this global context, so one with the chain's
// name is supplied.
globalThis.document = {
  documentElement: { dataset: { chain: "bitcoin" } },
} as unknown as Document;

type Step = "prepare" | "begin" | "save" | "send" | "end";
type Fault =
  | "dies before"
  | "dies after"
  /** The step is done, but the answer says that it failed. */
  | "answer lost"
  | "fails";

/** A computer with a wallet. Its disk outlives the pages, and one fault strikes at one step. */
function createMachine(order: SwapOrder = sampleOrder()) {
  // The order is kept as text, so each load gives a separate object and a page's changes reach the
  // disk only through save.
  const disk = { order: JSON.stringify(order), record: null as DepositPayment | null };
  const payments: string[] = [];
  let strike: { step: Step; time: number; fault: Fault } | null = null;
  // Each press replaces this, so a fatal fault ends the press that was started last.
  let die = () => {};
  let meanwhile: { step: Step; act: () => void } | null = null;

  const load = (page: Page) => page.cleanSwapOrder(JSON.parse(disk.order))!;

  // Carries out one step, or the fault planned for it. The failure callback decides how this step
  // reports trouble, by throwing or by a negative answer.
  async function run<Answer>(step: Step, act: () => Answer, failure: () => Answer) {
    await Promise.resolve();
    if (meanwhile?.step === step) {
      const { act } = meanwhile;
      // It is cleared before it is called, so that it can't set itself off again if it leads to
      // the same step.
      meanwhile = null;
      act();
    }
    // The countdown moves only when the step matches. For "save" with time 2, the first save
    // lowers it to 1 and works, and the second, after sending, gets the fault. Later calls go
    // below zero and are left alone.
    const fault = strike?.step === step && --strike.time === 0 ? strike.fault : null;
    if (fault === "fails") return failure();
    // Every fault that gets here, except "dies before", does the work first; only what the page
    // hears about it differs.
    if (fault !== "dies before") {
      const answer = act();
      if (!fault) return answer;
      if (fault === "answer lost") return failure();
    }
    die();
    // A dead page must not go on, so its step never answers; the race in press ends the wait
    // instead.
    return new Promise<Answer>(() => {});
  }

  // Presses the pay button on a page. The order is loaded from disk, and the changes are applied
  // last, so a test can replace the order or any single step.
  function press(page: Page, changes: Partial<PayDeposit.DepositPress<true>> = {}) {
    const card = load(page);
    const died = new Promise<null>((resolve) => (die = () => resolve(null)));
    const paid = page.payDepositFromWallet<true>({
      order: card,
      getWallet: () => ({ walletFile: WALLET, firstAddress: "", assets: [BTC] }),
      now: () => CREATED_AT + 1000,
      prepare: () =>
        run(
          "prepare",
          () => true,
          () => fail("The fee is unknown."),
        ),
      begin: () => run<PayDeposit.BeginAnswer>("begin", begin, () => ({ ok: false })),
      save: (copy) =>
        run(
          "save",
          () => save(copy),
          () => false,
        ),
      // The failure depends on whether money has left. After a payment, the error is marked as an
      // unknown outcome, which must keep the order locked; before one, it is a plain refusal,
      // after which the order may be paid again.
      send: () => run("send", pay, () => fail(wasPaid() ? lost : "Not enough BTC.")),
      end: (_, token, result) =>
        run(
          "end",
          () => end(token, result),
          () => false,
        ),
      ...changes,
    });
    return Promise.race([paid, died]);
  }

  function begin(): PayDeposit.BeginAnswer {
    // An existing record blocks a new payment and is handed back, so a page whose order knows
    // nothing of the earlier attempt learns of it here.
    if (disk.record) return { ok: false, record: disk.record };
    disk.record = { state: "started", at: 1 };
    return { ok: true, token: "t1" };
  }

  function save(copy: SwapOrder): boolean {
    disk.order = JSON.stringify(copy);
    return true;
  }

  function pay(): string {
    payments.push(`tx${payments.length + 1}`);
    return payments.at(-1)!;
  }

  function end(token: string, { outcome, txId }: PayDeposit.PaymentEnd): boolean {
    assert.equal(token, "t1");
    // A refusal removes the record and so frees the order for another attempt. Any other end keeps
    // it, as "sent" if there is a transaction id and as "unknown" if not.
    if (outcome === "refused") disk.record = null;
    else disk.record = txId ? { state: "sent", at: 1, txId } : { state: "unknown", at: 1 };
    return true;
  }

  const lost = markSendOutcomeUnknown("The connection was reset.");
  const wasPaid = () => payments.length > 0;

  return {
    disk,
    payments,
    load,
    press,
    /** Acts once, during the next such step. */
    during: (step: Step, act: () => void) => (meanwhile = { step, act }),
    strike: (step: Step, time: number, fault: Fault) => (strike = { step, time, fault }),
  };
}

function fail(message: string): never {
  throw new Error(message);
}

test("pays an order once at most, wherever the payment is interrupted", async () => {
  // The last two values are the payments made and the final state after all presses. If the answer
  // of "begin" is lost, the record is on disk but the page has no token, so the order stays unpaid
  // and "unknown". If "begin" merely fails, nothing was recorded and the next press pays.
  const cases: [step: Step, time: number, fault: Fault, payments: number, state: string][] = [
    ["prepare", 1, "dies before", 1, "sent"],
    ["prepare", 1, "fails", 1, "sent"],
    ["begin", 1, "dies before", 1, "sent"],
    ["begin", 1, "dies after", 0, "unknown"],
    ["begin", 1, "answer lost", 0, "unknown"],
    ["begin", 1, "fails", 1, "sent"],
    ["save", 1, "dies before", 0, "unknown"],
    ["save", 1, "dies after", 0, "unknown"],
    ["save", 1, "answer lost", 1, "sent"],
    ["save", 1, "fails", 1, "sent"],
    ["send", 1, "dies before", 0, "unknown"],
    ["send", 1, "dies after", 1, "unknown"],
    ["send", 1, "answer lost", 1, "unknown"],
    ["send", 1, "fails", 1, "sent"],
    ["save", 2, "dies before", 1, "unknown"],
    ["save", 2, "dies after", 1, "sent"],
    ["save", 2, "answer lost", 1, "sent"],
    ["save", 2, "fails", 1, "unknown"],
    ["end", 1, "dies before", 1, "sent"],
    ["end", 1, "dies after", 1, "sent"],
    ["end", 1, "answer lost", 1, "sent"],
    ["end", 1, "fails", 1, "sent"],
  ];
  for (const [step, time, fault, payments, state] of cases) {
    const machine = createMachine();
    machine.strike(step, time, fault);
    const first = loadPage();
    const answer = await machine.press(first);
    // A page that is still there is pressed again without a restart.
    if (answer) await machine.press(first);
    // Two more starts press the button again, which would reveal a second payment.
    for (let restart = 0; restart < 2; restart++) await machine.press(loadPage());

    const page = loadPage();
    const name = `${step} ${time} ${fault}`;
    assert.equal(machine.payments.length, payments, name);
    assert.equal(page.depositPaymentState(machine.load(page)), state, name);
  }
});

test("news about the order during any wait stop the payment", async () => {
  const news: [reply: object, message: RegExp][] = [
    [{ depositAddress: "bc1other" }, /different deposit instructions .* Do not pay it/],
    [{ status: "confirming" }, /can no longer be paid/],
  ];
  // Sending is left out, because news that arrives then comes too late to hold the money back.
  for (const step of ["prepare", "begin", "save"] as const) {
    for (const [reply, message] of news) {
      const machine = createMachine();
      const page = loadPage();
      const order = machine.load(page);
      // The reply changes the very object that the payment is using, so the payment sees it only
      // if it checks the order again after each wait.
      machine.during(step, () => page.applySwapStatusReply(order, reply, CREATED_AT + 1000));
      const result = await machine.press(page, { order });
      assert(result?.outcome === "refused", step);
      assert.match(result.message, message);
      // Even where "begin" had already stored its record, the refusal must remove it again, or the
      // order would stay locked without a payment.
      assert.deepEqual([machine.payments, machine.disk.record], [[], null]);
      assert.equal(page.depositPaymentState(machine.load(page)), "none");
    }
  }
});

test("keeps a payment that the order turns out to have already", async () => {
  const machine = createMachine();
  const page = loadPage();
  const order = machine.load(page);
  const payment = { state: "unknown", at: 5 } as const;
  // The payment appears on the order while "begin" is waiting. The press must give way to it and
  // leave it as it is, not overwrite it with its own.
  machine.during("begin", () => (order.payment = payment));
  const result = await machine.press(page, { order });
  assert.equal(result?.outcome, "refused");
  assert.deepEqual([machine.payments, order.payment], [[], payment]);
});

test("only the wallet that created an order pays it, even if another is opened meanwhile", async () => {
  for (const step of ["prepare", "begin", "save"] as const) {
    const machine = createMachine(sampleOrder({ walletFile: WALLET }));
    let walletFile = WALLET;
    // The function below reads this variable at each call, so a wallet looked up only once, at the
    // start, would miss the switch.
    machine.during(step, () => (walletFile = "/wallets/other.btcw"));
    const getWallet = () => ({ walletFile, firstAddress: "", assets: [BTC] });
    const result = await machine.press(loadPage(), { getWallet });
    assert(result?.outcome === "refused", step);
    assert.match(result.message, /made in the wallet "savings"/);
    assert.deepEqual([machine.payments, machine.disk.record], [[], null]);
  }
});

test("a second press starts nothing", async () => {
  const page = loadPage();
  const machine = createMachine();
  let second: ReturnType<typeof machine.press> | undefined;
  machine.during("prepare", () => {
    // This press loads its own copy of the order, so the two share only the page; the guard can't
    // depend on both holding the same object.
    second = machine.press(page);
  });
  assert.equal((await machine.press(page))?.outcome, "sent");
  const busy = await second;
  assert(busy?.outcome === "skipped");
  assert.equal(busy.reason, "busy");
});

test("a refusal that can't be saved locks the order, and says so", async () => {
  const machine = createMachine();
  // With "end" failing, the record of the started payment stays behind although nothing was sent.
  // The order is therefore locked, and the message has to add that to the reason for the refusal.
  machine.strike("end", 1, "fails");
  const page = loadPage();
  const result = await machine.press(page, { send: async () => fail("Not enough BTC.") });
  assert(result?.outcome === "refused");
  assert.match(result.message, /^Not enough BTC\. .*will not pay this order again/);
  assert.equal(page.depositPaymentState(machine.load(page)), "unknown");
});

test("keeps the page open during the payment, but not for an unanswered question", async () => {
  const page = loadPage();
  const held: boolean[] = [];
  const note = <Answer>(answer: Answer) => {
    // Notes at each step whether the page counts its work as unattended: not while the question is
    // open, yes while sending, and no longer once the payment has ended.
    held.push(page.isWorkUnattended());
    return Promise.resolve(answer);
  };
  const result = await createMachine().press(page, {
    prepare: () => note(true as const),
    send: () => note("tx1"),
  });
  await note(result);
  assert.equal(result?.outcome, "sent");
  assert.deepEqual(held, [false, true, false]);
});
