// Takes an order from its form to its payment, and lets the application fail at each step in turn.
import assert from "node:assert/strict";
import { mock, test } from "node:test";
import { setImmediate as nextTurn } from "node:timers/promises";
import { runInThisContext } from "node:vm";
import { buildPageScript } from "../../../../support/page-script.js";
import { request } from "../../../../support/request.js";
import "../../../../support/swap-exchanges.js";
import { temporaryFolder } from "../../../../support/temporary-folder.js";
import { markSendOutcomeUnknown } from "../../../../../app/contract/error-marks.js";
import type { KeptKey } from "../../../../../app/contract/kept-items.js";
import "../../../../../app/main/ipc/kept-items.js";
import { createSwapPayRecords } from "../../../../../app/main/swap/payments/pay-records.js";
import "../../../../../app/main/swap/providers/requests.js";
import type * as KeptItems from "../../../../../app/renderer/lib/page/kept-items.js";
import type * as OrderCard from "../../../../../app/renderer/lib/swap-view/order/order-card.js";
import type * as OrderStore from "../../../../../app/renderer/lib/swap/order-store.js";
import type * as PaymentState from "../../../../../app/renderer/lib/swap/order/payment-state.js";
import type * as PayRecords from "../../../../../app/renderer/lib/swap/pay-records.js";
import { sampleChoice, samplePage } from "./sample-page.js";

/**
 * The parts of the page that take part in a payment, bundled into one script. `Page` below has to
 * list the same modules, because the result of the script is cast to it.
 */
const MODULES = [
  "page/kept-items",
  "swap-view/order/order-card",
  "swap/order-store",
  "swap/order/payment-state",
  "swap/pay-records",
];
type Page = typeof KeptItems &
  typeof OrderCard &
  typeof OrderStore &
  typeof PaymentState &
  typeof PayRecords;

const script = await buildPageScript(MODULES);

/** Each page gets its own main process, so that leftovers of earlier pages can't reach it. */
const loadPage = runInThisContext(`(zano) => { ${script}; return page; }`) as (
  zano: Partial<typeof globalThis.zano>,
) => Page;

/**
 * "dies before" stops ahead of the step's work and "dies after" behind it, both without an answer.
 * "answer lost" does the work but reports an error, and "fails" reports an error without having
 * done anything.
 */
const FAULTS = ["dies before", "dies after", "answer lost", "fails"] as const;
interface Strike {
  fault: (typeof FAULTS)[number];
  /** The step at which it strikes, counted over all of the page's requests. */
  at: number;
}

const KEY = "zuderud_eviduv_bitcoin_swaps";
/**
 * Shared by all starts of the application, because money that was sent stays sent after a restart.
 * The length is the number of payments in the current run.
 */
const payments: string[] = [];

/** Restarts the application, which keeps nothing but what is on disk. */
async function startApplication(dir: string, strike?: Strike) {
  const records = createSwapPayRecords({ dir });
  let steps = 0;
  let isDead = false;
  let die!: () => void;
  const died = new Promise<void>((resolve) => (die = resolve)).then(() => (isDead = true));

  // Wraps a request so that it counts as a step and can be struck. With "answer lost" at 3, the
  // third call does its work and then throws `lost`. Once the application is dead, calls return
  // promises that never settle, so none of its code gets any further.
  const step =
    <Value, Answer>(act: (value: Value) => Answer | Promise<Answer>, lost = "No connection") =>
    async (value: Value): Promise<Answer> => {
      if (isDead) return new Promise(() => {});
      const fault = ++steps === strike?.at && strike.fault;
      if (!fault) return act(value);
      if (fault === "fails") throw new Error("Nothing was done");
      if (fault !== "dies before") await act(value);
      if (fault === "answer lost") throw new Error(lost);
      die();
      return new Promise(() => {});
    };

  const write = step((entry: { key: KeptKey; text: string }) =>
    request("kept:write", entry, "bitcoin"),
  );
  // Reading the kept items and listing the payment records change nothing, so they aren't counted
  // as steps and no fault strikes them.
  const zano = {
    keptRead: () => request("kept:read"),
    keptWrite: (key, text) => write({ key, text }),
    swap2Create: step((order) => request("swap2:create", order)),
    swap2Status: step((order) => request("swap2:status", order)),
    swapPayBegin: step(records.begin),
    swapPayEnd: step(records.end),
    swapPayRecords: async () => records.list(),
  } satisfies Partial<typeof globalThis.zano>;

  const page = loadPage(zano);
  await page.loadKeptItems();
  await page.loadPayRecords();
  // If the answer to a payment is lost, its error carries the mark of an unknown outcome. The
  // plain error of "fails" doesn't, which is why that payment may be repeated.
  const send = step(() => {
    payments.push("tx");
    return `tx${payments.length}`;
  }, markSendOutcomeUnknown("The connection was reset."));
  const store = page.createSwapOrderStore(KEY);
  const card = page.createOrderCard({
    page: samplePage({ prepare: step(() => ({})), send: () => send(undefined) }),
    store,
    onChange: () => {},
    onLeft: () => {},
  });

  /** Acts like a user who sees the card and wants the swap. */
  async function swap(): Promise<void> {
    // An order from before a restart comes back here. A new one is created only if the card is
    // still on its form afterwards; otherwise each restart would order, and perhaps pay, a second
    // time.
    await card.restore();
    if (card.getPhase() === "form") await card.create(sampleChoice).catch(() => {});
    card.actions.pay();
    // Leaving is disabled while a payment runs, so this waits for the payment to end. A dead
    // application would keep it disabled for good, hence the first condition.
    while (!isDead && card.getFigures()?.leave.isEnabled === false) await nextTurn();
  }

  return {
    getSteps: () => steps,
    async swap(): Promise<void> {
      // After a death `swap` never finishes, so `died` has to end the wait. An application that
      // got through is stopped afterwards as well, to keep its leftovers from acting beside the
      // next one.
      await Promise.race([swap(), died]);
      die();
      await died;
    },
    /** The payment states of all orders in the history. */
    getPayments: () =>
      store.history.list().map(({ orderId }) => page.depositPaymentState(store.read(orderId)!)),
  };
}

test("sends one payment at most, wherever a step fails, and its order knows", async () => {
  // Nobody advances these timers, so polls and timeouts don't add steps of their own.
  // `setImmediate` stays real, as the waiting loops need it.
  mock.timers.enable({ apis: ["setTimeout", "setInterval"] });
  for (const fault of FAULTS) {
    // The number of steps isn't known in advance. As long as a run reaches step `at`, the limit
    // moves to `at + 1`; the first run that ends before its fault strikes leaves the limit at `at`
    // and ends the loop.
    let steps = 1;
    for (let at = 1; at <= steps; at++) {
      const name = `${fault} ${at}`;
      payments.length = 0;
      const dir = temporaryFolder();
      // Empties the history of the previous run. The payment records need no such reset, since
      // they get a new folder.
      await request("kept:write", { key: KEY, text: '{"entries":[]}' }, "bitcoin");
      const first = await startApplication(dir, { fault, at });
      await first.swap();
      steps = first.getSteps() >= at ? at + 1 : at;
      // Two starts without a fault, in which the user tries to complete the swap again.
      for (let restart = 0; restart < 2; restart++) await (await startApplication(dir)).swap();

      // Another start just reads what is on disk: exactly one order must know of a payment, even
      // if it can't say how that ended.
      const known = (await startApplication(dir)).getPayments().filter((state) => state !== "none");
      assert.equal(known.length, 1, name);
      // A step that is known to have failed is repeated; with the other faults the outcome stays unknown.
      if (fault === "fails") assert.equal(payments.length, 1, name);
      else assert(payments.length <= 1, name);
    }
  }
});
