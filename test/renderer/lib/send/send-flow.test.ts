import assert from "node:assert/strict";
import { test, type TestContext } from "node:test";
import {
  createSendFlow,
  SEND_IN_PROGRESS_TEXT,
  SESSION_ENDED_TEXT,
  type SendOptions,
  type SendResult,
} from "../../../../app/renderer/lib/send/send-flow.js";

const yes = async () => true;

/** A page with one payment in its form, and the flow's calls to it in order. */
function setUp(t: TestContext, answer: () => Promise<SendResult | undefined> = async () => ({})) {
  t.mock.method(console, "warn", () => {});
  const events: string[] = [];
  const note =
    (name: string) =>
    (...values: unknown[]) =>
      void events.push([name, ...values].join(" "));
  const page = {
    readForm: () => "payment",
    repeatWarningFor: (payment: string) => (payment === "repeat" ? "careful" : ""),
    showConfirmation: note("confirmation"),
    closeConfirmation() {},
    say: note("say"),
    setSending: note("sending"),
    showSending() {},
    showChecking() {},
    send: async (payment: string, { sessionEnded, repeatConfirmed }: SendOptions) => {
      if (sessionEnded()) throw new Error(SESSION_ENDED_TEXT);
      events.push(repeatConfirmed ? `pay ${payment} again` : `pay ${payment}`);
      return answer();
    },
    describeFailure: (error?: unknown) =>
      error
        ? { outcome: "refused" as const, message: (error as Error).message }
        : { outcome: "unknown" as const, message: "nobody knows" },
    sent: note("sent"),
    closeStatus() {},
    unknown: note("unknown"),
  };
  const flow = createSendFlow(page);
  return { flow, page, events };
}

test("pays a confirmation once, whatever is pressed meanwhile", async (t) => {
  let settle: (result: SendResult) => void;
  const { flow, page, events } = setUp(t, () => new Promise((resolve) => (settle = resolve)));
  page.readForm = () => "repeat";
  flow.offer(flow.read()!);
  const first = flow.confirm(yes);
  await flow.confirm(() => assert.fail("The password was asked for twice"));
  assert.equal(flow.read(), undefined);
  assert.ok(flow.sending);
  settle!({ tx_hash: "ab" });
  await first;
  assert.deepEqual(events, [
    "confirmation repeat careful",
    "sending true",
    "pay repeat again",
    `say ${SEND_IN_PROGRESS_TEXT}`,
    "sent repeat [object Object]",
    "sending false",
  ]);
});

test("every send ends in exactly one outcome", async (t) => {
  const cases = [
    [{ txId: "ab" }, "sent payment [object Object]"],
    [{ txId: "" }, "say nobody knows,unknown payment"],
    [undefined, "say nobody knows,unknown payment"],
    [new Error("too little"), "say too little"],
  ] as const;
  for (const [result, expected] of cases) {
    const { flow, events } = setUp(t, async () => {
      if (result instanceof Error) throw result;
      return result;
    });
    flow.offer("payment");
    await flow.confirm(yes);
    assert.equal(events.slice(3, -1).join(), expected);
  }
});

test("an error after a payment doesn't make it look failed", async (t) => {
  const { flow, page, events } = setUp(t, async () => ({ txId: "ab" }));
  page.sent = () => {
    throw new Error("An element is missing");
  };
  flow.offer("payment");
  await flow.confirm(yes);
  assert.deepEqual(events.slice(3), ["sending false"]);
});

test("pays nothing without the password or after the session", async (t) => {
  const { flow, events } = setUp(t);
  flow.offer("payment");
  await flow.confirm(async () => false);
  flow.offer("payment");
  await flow.confirm(async () => {
    flow.abandon();
    return true;
  });
  flow.offer("payment");
  await assert.rejects(flow.confirm(() => Promise.reject(new Error("no dialog"))));
  flow.offer("payment");
  flow.cancel();
  await flow.confirm(() => assert.fail("There is nothing to pay"));
  assert.equal(flow.sending, false);
  assert.equal(
    events.find((event) => /^(pay|say)/.test(event)),
    undefined,
  );
});

test("a lock stops a payment that hasn't been handed over, and the next session says so", async (t) => {
  const { flow, page, events } = setUp(t);
  const { send } = page;
  page.send = async (payment, options) => {
    flow.abandon();
    return send(payment, options);
  };
  flow.offer("payment");
  await flow.confirm(yes);
  const said = () => events.filter((event) => event === `say ${SESSION_ENDED_TEXT}`).length;
  assert.equal(said(), 1);
  flow.abandon();
  // Later listeners may still clear the form, so the message is repeated only after them.
  assert.equal(said(), 1);
  await Promise.resolve();
  assert.equal(said(), 2);
  flow.abandon();
  await Promise.resolve();
  assert.equal(said(), 2);
});

test("editing the form clears its message, but not an unknown outcome", async (t) => {
  const { flow, page, events } = setUp(t);
  page.readForm = () => {
    throw new Error("no amount");
  };
  flow.read();
  flow.edited();
  flow.edited();
  assert.deepEqual(events.splice(0), ["say no amount", "say "]);

  flow.offer("payment");
  await flow.confirm(yes);
  flow.edited();
  assert.deepEqual(events.slice(-3), ["say nobody knows", "unknown payment", "sending false"]);
});
