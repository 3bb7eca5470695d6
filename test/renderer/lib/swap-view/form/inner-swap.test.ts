/*
 * Drives the real swap form with a simulated partner that makes its offers and ends its swaps only
 * when a test emits an event. The form asks the partner through the InnerSwaps object, which
 * records each request for an offer and each start of a swap in `calls` and then waits. Tests can
 * therefore act between a question and its answer, for example by typing another amount. A request
 * must be waiting before its event is emitted, because an emitter doesn't store events for later
 * listeners.
 */
import assert from "node:assert/strict";
import { EventEmitter, once } from "node:events";
import { test } from "node:test";
import type {
  InnerEnd,
  InnerFigures,
  InnerProgress,
  InnerSwaps,
} from "../../../../../app/renderer/lib/swap-view/form/inner-swaps.js";
import type { PairRules } from "../../../../../app/renderer/lib/swap-view/form/pair-rules.js";
import { BTC_ASSET, ETH_ASSET } from "../../../../../app/renderer/lib/swap/swap-assets.js";
import { openForm } from "./form-page.js";

const TIMEOUT = { timeout: 30_000 };

/** A form whose only partner pays two units of the other asset for each, at most 100 at a time. */
function openInnerForm() {
  const partner = new EventEmitter();
  const calls: string[] = [];
  // An empty amount stays empty here; multiplied, it would become "0" and look like a real figure.
  const figure = (amount: string, rate: number): InnerFigures => ({
    receives: amount && String(Number(amount) * rate),
    rate: `1 BTC ≈ ${rate} ETH`,
    max: "100",
  });
  const inner: InnerSwaps = {
    covers: () => true,
    provider: { id: "dazodadorozur", terms: "Atomic on-chain swap", badge: "Native" },
    estimate: (_pair, amount) => figure(amount, 2),
    async getOffer(_pair, amount) {
      calls.push(amount);
      // The amount is part of the event's name, so offers for 10 and 20 can wait side by side and
      // be answered in any order. An Error travels as an ordinary value and is thrown in the next
      // line.
      const [rate] = (await once(partner, `offer ${amount}`)) as [number | Error];
      if (rate instanceof Error) throw rate;
      return figure(amount, rate);
    },
    async swap(_pair, amount, shown, report) {
      calls.push(`swap ${amount} for ${shown}`);
      report({ state: "active", text: "Signing…" });
      const [end, progress] = (await once(partner, "end")) as [InnerEnd, InnerProgress?];
      if (progress) report(progress);
      return end;
    },
    findLost: async () => [],
    refresh: async () => {},
    onChange: () => {},
  };
  const pairs: PairRules = {
    restore: () => ({ from: BTC_ASSET, to: ETH_ASSET }),
    save: () => {},
    getDirection: () => "out",
    pick: (pair) => pair,
    canTurnAround: () => true,
    choose: () => {},
  };
  const form = openForm({ inner, pairs });
  // With 8 decimals this is 250 BTC, more than the partner's 100 per trade, so in these tests the
  // partner's limit applies before the balance does.
  form.wallet.maxAtomic = 25_000_000_000n;
  const getReceived = () => form.getFigures().to.amount;
  /** Waits for the request for this amount, and answers it. */
  async function offer(amount: string, rate: number | Error): Promise<void> {
    // Without this wait, the event could be emitted before the form has asked, and the request
    // would then never be answered.
    await form.until(() => partner.listenerCount(`offer ${amount}`) > 0);
    partner.emit(`offer ${amount}`, rate);
    await form.until(({ quotes }) => !quotes.isLoading);
  }
  return { ...form, partner, calls, getReceived, offer };
}

test(
  "shows an estimate at once, and the actual offer before the swap can start",
  TIMEOUT,
  async () => {
    const form = openInnerForm();
    form.actions.typeAmount("send", "10");
    const { quotes, start, terms, to } = form.getFigures();
    assert.deepEqual([to.amount, to.isReadOnly, start.isEnabled], ["20", true, false]);
    assert.deepEqual([quotes.rows[0]?.amount, terms[0]?.value], ["20 ETH", "1 BTC ≈ 2 ETH"]);
    await form.until(() => form.calls.length === 1);
    form.actions.typeAmount("send", "20");
    // The answer for 10 comes after 20 was typed. It would show 15, but the form must end with 38,
    // which is 20 at the rate of 1.9.
    form.partner.emit("offer 10", 1.5);
    await form.offer("20", 1.9);
    assert.deepEqual([form.getReceived(), form.getFigures().start.isEnabled], ["38", true]);

    form.actions.typeAmount("send", "250");
    const { from, note } = form.getFigures();
    assert.deepEqual([from.amount, note.text], ["100", "Limited to 100 BTC per trade."]);
    await form.offer("100", new Error("The swap server is away."));
    assert.equal(form.getFigures().quotes.problem, "The swap server is away.");
  },
);

test("the outcome of a swap decides what stays in the form", TIMEOUT, async () => {
  const form = openInnerForm();
  const swap = async (...end: [InnerEnd, InnerProgress?]) => {
    form.actions.start();
    // Typing while the swap is running must change nothing: the form is held and still shows 10.
    form.actions.typeAmount("send", "11");
    const { isHeld, progress, from } = form.getFigures();
    assert.deepEqual([isHeld, progress?.text, from.amount], [true, "Signing…", "10"]);
    form.partner.emit("end", ...end);
    return form.until((figures) => !figures.isHeld);
  };
  form.actions.typeAmount("send", "10");
  await form.offer("10", 2);

  // A swap that stops with a new offer puts 15 in place of 20 and can start again at once, without
  // another request. The next start therefore passes 15 as the shown amount, as the list of calls
  // at the end confirms.
  const offer = { receives: "15", rate: "", max: "100" };
  const changed = await swap({ outcome: "stopped", offer });
  assert.deepEqual([changed.to.amount, changed.start.isEnabled], ["15", true]);
  assert.equal(changed.progress, undefined);

  // With an unknown outcome the amounts are emptied, so the same swap can't be started again by a
  // mere click, while the message stays.
  const text = "The swap may have gone through.";
  const unknown = await swap({ outcome: "unknown" }, { state: "unknown", text });
  assert.deepEqual([unknown.from.amount, unknown.to.amount], ["", ""]);
  assert.deepEqual([unknown.start.isEnabled, unknown.progress?.text], [false, text]);

  form.actions.typeAmount("send", "10");
  await form.offer("10", 2);
  await swap({
    outcome: "sent",
    txId: "f00d",
    explorerUrl: "https://explorer.example/f00d",
    sent: "10 BTC",
    received: "20 ETH",
  });
  assert.deepEqual(form.getResult(), {
    received: "20 ETH",
    sent: "10 BTC",
    provider: "DazodadOrozur",
    orderId: "f00d",
    explorerUrl: "https://explorer.example/f00d",
  });
  form.reset();
  assert.equal(form.getResult(), null);
  assert.deepEqual(form.calls, ["10", "swap 10 for 20", "swap 10 for 15", "10", "swap 10 for 20"]);
});
