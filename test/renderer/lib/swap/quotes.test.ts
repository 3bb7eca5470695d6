/*
 * Runs a quote request from the page's `getQuotes` to the main process's providers and back,
 * within one process. The first quotes arrive as a pushed event, the full list as the answer to
 * the request. Gates hold back chosen sources, so that each test decides who answers first.
 */
import assert from "node:assert/strict";
import { EventEmitter, once } from "node:events";
import { test } from "node:test";
import { request } from "../../../support/request.js";
import { exchanges } from "../../../support/swap-exchanges.js";
import type {
  FirstQuotes,
  QuotesAnswer,
  QuotesRequest,
} from "../../../../app/contract/records/swap-requests.js";
import type { SwapQuoteRow } from "../../../../app/contract/records/swap.js";
import { registerBridge, type SwapProvider } from "../../../../app/main/swap/provider.js";
import "../../../../app/main/swap/providers/requests.js";
import { pages } from "../../../../app/main/window/pages.js";
import { getQuotes } from "../../../../app/renderer/lib/swap/providers.js";
import type { DesktopWindow } from "../../../../app/shell/index.js";

const PAIR = { coinFrom: "USDT", networkFrom: "ETH", coinTo: "ZANO", networkTo: "ZANO" };
const PROXY = "/desktop/swap/quotes";

const listeners = new Set<(first: FirstQuotes) => void>();
// An event reaches every listener, whichever request it belongs to.
pages.init({
  isDestroyed: () => false,
  send: (_channel, first) => listeners.forEach((listener) => listener(first as FirstQuotes)),
} as DesktopWindow);
Object.assign(globalThis, {
  zano: {
    swap2Quotes: (given: QuotesRequest) => request("swap2:quotes", given),
    onSwap2FirstQuotes(listener: (first: FirstQuotes) => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  },
});

/** The providers whose answers wait for `letGo`. */
const held = new Set<string>();
const gates = new EventEmitter();
const passGate = async (name: string) => {
  // Only held names wait; the others pass at once.
  if (held.has(name)) await once(gates, name);
};
function letGo(name: string): void {
  // Removed before the event, so a call that comes later passes too instead of waiting for an
  // event already gone.
  held.delete(name);
  gates.emit(name);
}

exchanges.behaviour.beforeAnswer = passGate;
registerBridge({
  id: "dazodadorozur",
  name: "DazodadOrozur",
  supportsPair: () => Promise.resolve(true),
  async quote({ amount }: { amount: number }) {
    await passGate("bridge");
    // A twentieth of the amount: 100 gives 5 and 200 gives 10, so an answer shows which request it
    // belongs to.
    return { provider: "dazodadorozur", amountFrom: amount, amountTo: amount / 20 };
  },
} as unknown as SwapProvider);

function ask(amount: string) {
  const form = new AbortController();
  const shown: string[] = [];
  let answer: Promise<QuotesAnswer>;
  // The promise runs this function at once, so `answer` is set by the time it is used below.
  // `shown` counts repeated calls, which `first` would hide.
  const first = new Promise<string>((resolve) => {
    const onFirstRows = (rows: SwapQuoteRow[]) => {
      shown.push(describe(rows));
      resolve(describe(rows));
    };
    answer = getQuotes({ ...PAIR, amount }, { signal: form.signal, onFirstRows });
  });
  return { form, shown, first, all: answer!.then(({ quotes }) => describe(quotes)) };
}

const describe = (rows: SwapQuoteRow[]) =>
  rows
    .map((row) => `${row.provider} ${row.ok ? row.amountTo.toPrecision(4) : row.error}`)
    .join(", ");

const OWN = "dazodadorozur 5.000";
const EXCHANGES = "exolix 9.950, changenow 9.900";

// The source that isn't held supplies the first rows. The full list has the bridge in front either
// way.
for (const [slow, first] of [
  ["bridge", EXCHANGES],
  [PROXY, OWN],
] as const) {
  test(`the other quotes don't wait for ${slow}`, { timeout: 20_000 }, async () => {
    held.add(slow);
    const asked = ask("100");
    assert.equal(await asked.first, first);
    letGo(slow);
    assert.equal(await asked.all, `${OWN}, ${EXCHANGES}`);
    // The first rows were reported once, and the listener was removed.
    assert.deepEqual([asked.shown.length, listeners.size], [1, 0]);
  });
}

test("drops answers for a previous amount", { timeout: 20_000 }, async () => {
  // Both sources are held before the first request, so nothing can answer it before it is aborted.
  held.add("bridge").add(PROXY);
  const old = ask("100");
  // Attached before the abort, so the rejection never goes unhandled.
  const outcome = assert.rejects(old.all, { name: "AbortError" });
  old.form.abort();
  const asked = ask("200");
  // This releases both requests' bridge quotes; the old one's 5.000 must not show up as the new
  // one's first row.
  letGo("bridge");
  assert.equal(await asked.first, "dazodadorozur 10.00");
  letGo(PROXY);
  assert.equal(await asked.all, "dazodadorozur 10.00, exolix 19.90, changenow 19.80");
  await outcome;
  assert.deepEqual([old.shown, asked.shown.length], [[], 1]);
});
