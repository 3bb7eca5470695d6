/*
 * Checks channels whose handlers are loaded on demand: provide takes a prefix and a loader, and
 * answer has to run the loader before it looks for a handler. Both tests send several requests at
 * once, while loading is still under way.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { setImmediate as pause } from "node:timers/promises";
import { createRequestRegistry } from "../../app/shell/request-registry.js";

test("loads a provided channel's handlers at the first request, and answers in the order of the requests", async () => {
  const registry = createRequestRegistry();
  const sender = { frameUrl: "file:///page.html" };
  const asked: unknown[] = [];
  let loads = 0;
  registry.provide("late:", async () => {
    loads += 1;
    await Promise.resolve();
    registry.handle("late:note", (_, value) => asked.push(value));
  });
  // The three requests start before the handler exists, yet they share one load and keep their
  // order.
  await Promise.all([1, 2, 3].map((value) => registry.answer("late:note", sender, value)));
  assert.deepEqual(asked, [1, 2, 3]);
  assert.equal(loads, 1);
  await assert.rejects(registry.answer("late:other", sender), /No handler registered/);
  await assert.rejects(registry.answer("never:note", sender), /No handler registered/);
});

test("a handler gets no request before everything that loads with it is ready", async () => {
  const registry = createRequestRegistry();
  const sender = { frameUrl: "file:///page.html" };
  const sources = ["exchanges"];
  registry.provide("late:", async () => {
    // The handler is there before its loader has finished. It returns a copy, so an early answer
    // would stay at "exchanges" without "bridge".
    registry.handle("late:sources", () => [...sources]);
    await pause();
    sources.push("bridge");
  });
  const ask = () => registry.answer("late:sources", sender);
  assert.deepEqual(await Promise.all([ask(), ask()]), [sources, sources]);
});
