/*
 * Kills the application at one chosen step of a swap payment, starts it again and counts the
 * payments that went out. The page's modules are bundled once and evaluated anew at each start,
 * and the pay records are reopened over the same folder, so a new start knows only what was stored
 * before. Steps go through wrappers that can stop for good before or after their work. Each case
 * saves an order, presses pay with the death planned, presses again after a restart, and reads the
 * order's state after another one.
 */
import assert from "node:assert/strict";
import { mock, test } from "node:test";
import { runInThisContext } from "node:vm";
import "../../../../app/main/ipc/kept-items.js";
import type { KeptKey } from "../../../../app/contract/kept-items.js";
import { createSwapPayRecords } from "../../../../app/main/swap/payments/pay-records.js";
import type * as KeptItems from "../../../../app/renderer/lib/page/kept-items.js";
import type * as OrderStore from "../../../../app/renderer/lib/swap/order-store.js";
import type * as PayDeposit from "../../../../app/renderer/lib/swap/order/pay-deposit.js";
import type * as PaymentState from "../../../../app/renderer/lib/swap/order/payment-state.js";
import type * as PayRecords from "../../../../app/renderer/lib/swap/pay-records.js";
import { buildPageScript } from "../../../support/page-script.js";
import { request } from "../../../support/request.js";
import { temporaryFolder } from "../../../support/temporary-folder.js";
import { BTC, sampleOrder } from "./sample-order.js";

const MODULES = [
  "page/kept-items",
  "swap/order-store",
  "swap/order/pay-deposit",
  "swap/order/payment-state",
  "swap/pay-records",
];
type Page = typeof KeptItems &
  typeof OrderStore &
  typeof PayDeposit &
  typeof PaymentState &
  typeof PayRecords;

const script = await buildPageScript(MODULES);

/** The step at which the application dies, and whether the step has been done by then. */
interface Death {
  step: "swapPayBegin" | "keptWrite" | "send" | "swapPayEnd";
  /**
   * Which call of the step is the fatal one, counted from 1; without it, the first.
   */
  time?: number;
  isDone: boolean;
}

const dir = temporaryFolder();
const payments: string[] = [];

/** Restarts the application, which keeps nothing but what is on disk. */
async function startApplication(death?: Death) {
  const records = createSwapPayRecords({ dir });
  let timesLeft = death?.time ?? 1;
  let die!: (value: null) => void;
  const died = new Promise<null>((resolve) => (die = resolve));

  // Wraps a step so that its planned call dies, either before or after the real work, while other
  // calls pass straight through.
  const mortal =
    <Value, Answer>(step: Death["step"], act: (value: Value) => Answer | Promise<Answer>) =>
    async (value: Value): Promise<Answer> => {
      // The countdown moves only when the step matches, because the left side is tested first.
      // With time 2, the first call lowers it to 1 and runs, and the second reaches 0 and dies.
      if (step !== death?.step || --timesLeft !== 0) return act(value);
      if (death.isDone) await act(value);
      die(null);
      // A promise that never settles holds the payment at this step, as a dead process would;
      // returning or throwing would let the page carry on.
      return new Promise(() => {});
    };
  const write = mortal("keptWrite", (entry: { key: KeptKey; text: string }) =>
    request("kept:write", entry, "bitcoin"),
  );
  // The page script is evaluated in this same global context, so it finds this object as its own
  // global.
  globalThis.zano = {
    keptRead: () => request("kept:read"),
    keptWrite: (key, text) => write({ key, text }),
    swapPayBegin: mortal("swapPayBegin", records.begin),
    swapPayEnd: mortal("swapPayEnd", records.end),
    swapPayRecords: async () => records.list(),
  } satisfies Partial<typeof zano> as unknown as typeof zano;

  // The function wrapper gives each evaluation its own variables, so no start inherits memory from
  // an earlier one.
  const page = runInThisContext(`(() => { ${script}; return page; })()`) as Page;
  await page.loadKeptItems();
  assert.equal(await page.loadPayRecords(), true);
  const store = page.createSwapOrderStore("zuderud_eviduv_bitcoin_swaps");
  const send = mortal("send", () => {
    payments.push("tx");
    return `tx${payments.length}`;
  });

  function press() {
    const order = store.readActive()!;
    const paid = page.payDepositFromWallet({
      order,
      save: async (copy) => (await store.write(copy, { onCard: true })).ok,
      getWallet: () => ({ walletFile: "", firstAddress: "", assets: [BTC] }),
      prepare: async () => true,
      send: () => send(undefined),
      begin: page.beginSwapPayment,
      end: page.endSwapPayment,
    });
    // After a death the payment itself never settles, so the race is what lets the test continue.
    return Promise.race([paid, died]);
  }
  return { store, press, getState: () => page.depositPaymentState(store.readActive()!) };
}

test("pays an order once at most, wherever the application dies, and the order knows", async () => {
  mock.timers.enable({ apis: ["setTimeout"] });
  // Once the begin record is stored, a death before sending leaves 0 payments and "unknown", since
  // a restart can't tell whether money left. The second keptWrite comes after the sending: dying
  // before it leaves 1 payment and "unknown", dying after it leaves "sent".
  const cases: [death: Death | undefined, payments: number, state: string][] = [
    [undefined, 1, "sent"],
    [{ step: "swapPayBegin", isDone: false }, 1, "sent"],
    [{ step: "swapPayBegin", isDone: true }, 0, "unknown"],
    [{ step: "keptWrite", isDone: false }, 0, "unknown"],
    [{ step: "keptWrite", isDone: true }, 0, "unknown"],
    [{ step: "send", isDone: false }, 0, "unknown"],
    [{ step: "send", isDone: true }, 1, "unknown"],
    [{ step: "keptWrite", time: 2, isDone: false }, 1, "unknown"],
    [{ step: "keptWrite", time: 2, isDone: true }, 1, "sent"],
    [{ step: "swapPayEnd", isDone: false }, 1, "sent"],
    [{ step: "swapPayEnd", isDone: true }, 1, "sent"],
  ];
  for (const [index, [death, count, state]] of cases.entries()) {
    payments.length = 0;
    // Each case needs its own id, because the folder is shared and a record left by one case would
    // otherwise block the next.
    const order = sampleOrder({ txId: `order${index}`, startedAt: Date.now() });
    await (await startApplication()).store.write(order, { onCard: true });
    await (await startApplication(death)).press();
    await (await startApplication()).press();
    const restarted = await startApplication();
    const name = JSON.stringify(death);
    assert.deepEqual([payments.length, restarted.getState()], [count, state], name);
  }
});
