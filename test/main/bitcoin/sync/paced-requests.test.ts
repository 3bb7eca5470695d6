/*
 * Checks how requests to an Electrum server are held back when it is overloaded, slow or
 * disconnected. Each test puts a small imitation of a server behind `createPacedRequests`, sends
 * more requests than may run at once, and counts what gets through. Pauses pass only when a test
 * ticks the mocked timers, while `settle` lets promises move on between the ticks; a tick before
 * the refusals have settled would find no pause to end.
 */
import assert from "node:assert/strict";
import { afterEach, beforeEach, mock, test } from "node:test";
import { createPacedRequests } from "../../../../app/main/bitcoin/sync/paced-requests.js";
import { answeredError } from "../../../../app/main/request-errors.js";

const METHOD = "blockchain.transaction.get";

// Only `setTimeout` is mocked: `settle` needs the real `setImmediate`.
beforeEach(() => mock.timers.enable({ apis: ["setTimeout"] }));
afterEach(() => mock.timers.reset());

/**
 * Waits until the promise callbacks that are due have run, without moving the mocked time.
 */
const settle = () => new Promise((resolve) => setImmediate(resolve));

test("asks an overloaded server for less, and later", async () => {
  let isBusy = true;
  let underWay = 0;
  let most = 0;
  const asked: string[] = [];
  const ask = createPacedRequests({
    request: async (_method, [param] = []) => {
      asked.push(String(param));
      // Counts the request before its first wait, so `most` is the highest number open at once.
      most = Math.max(most, ++underWay);
      await settle();
      underWay--;
      if (isBusy) throw answeredError("Electrum error: excessive resource usage");
      return param;
    },
  });
  const params = Array.from({ length: 300 }, (_, index) => String(index));
  const answers = Promise.all(params.map((param) => ask(METHOD, param)));
  for (let turn = 0; turn < 10; turn++) await settle();
  assert.equal(asked.length, 150, "nothing more is asked after a refusal");
  assert.equal(most, 150);

  isBusy = false;
  most = 0;
  mock.timers.tick(1_000);
  assert.deepEqual(await answers, params);
  // After the refusal half as many run at once, 75 of 150. The room above that allows for a slight
  // rise as answers arrive.
  assert.ok(most >= 75 && most < 85, `${most} at a time`);
});

test("gives up on a server that answers nothing between five pauses, for all requests at once", async () => {
  const asked: string[] = [];
  let isKind = false;
  const ask = createPacedRequests({
    request: async (_method, [param] = []) => {
      asked.push(String(param));
      if (isKind && param === "kind") return param;
      throw answeredError("Electrum error: server busy");
    },
  });
  const refused = { message: "Electrum error: server busy" };
  // Goes through the pauses one by one: nothing may be asked until a millisecond before the end,
  // and the last tick ends the pause. The turns before it let the refusals arrive, so that the
  // pause has begun.
  const restAll = async (pausesInSeconds: number[]) => {
    for (const seconds of pausesInSeconds) {
      for (let turn = 0; turn < 5; turn++) await settle();
      const before = asked.length;
      mock.timers.tick(seconds * 1_000 - 1);
      await settle();
      assert.equal(asked.length, before, `rests ${seconds} s`);
      mock.timers.tick(1);
    }
  };
  const params = Array.from({ length: 300 }, (_, index) => String(index));
  // The rejections are expected from the start, because they arrive while `restAll` is running and
  // would otherwise count as unhandled.
  const all = Promise.all(params.map((param) => assert.rejects(ask(METHOD, param), refused)));
  // These 31 seconds serve all 300 requests together; a count for each request would take far
  // longer.
  await restAll([1, 2, 4, 8, 16]);
  await all;

  // The next attempt needs no five pauses to find out the same.
  const next = assert.rejects(ask(METHOD, "next"), refused);
  await restAll([16]);
  await next;

  // One answer, and the server has another five pauses.
  isKind = true;
  const kind = ask(METHOD, "kind");
  await restAll([16]);
  assert.equal(await kind, "kind");
  const last = assert.rejects(ask(METHOD, "last"), refused);
  // The pauses start at one second again, which shows that the single answer reset them.
  await restAll([1, 2, 4, 8, 16]);
  await last;
});

test("asks a server for less at a time as its replies get slower", async () => {
  let elapsed = 0;
  // Reply times are measured with `performance.now`, which the mocked timers leave alone.
  const clock = mock.method(performance, "now", () => elapsed);
  // The server handles them one after another, in 100 ms each.
  const queue: (() => void)[] = [];
  const longest: number[] = [];
  const ask = createPacedRequests({
    request: (_method, [param] = []) => {
      // The length includes the new request. As each takes 100 ms, the 60th in the queue waits six
      // seconds.
      longest.push(queue.length + 1);
      return new Promise((resolve) => queue.push(() => resolve(param)));
    },
  });
  const params = Array.from({ length: 600 }, (_, index) => String(index));
  const answers = Promise.all(params.map((param) => ask(METHOD, param)));
  while (queue.length > 0) {
    elapsed += 100;
    queue.shift()!();
    await settle();
  }
  assert.deepEqual(await answers, params);
  // Looks at the last 100 requests only, since the first ones are sent before any reply has shown
  // how slow the server is.
  assert.ok(Math.max(...longest.slice(-100)) <= 60, `${longest.at(-1)} wait`);
  // Resetting the timers doesn't restore this mock.
  clock.mock.restore();
});

test("repeats requests that a lost connection left open on the next one, and only once", async () => {
  const connection = {
    connected: true,
    asked: [] as string[],
    async request(_method: string, [param]: readonly unknown[] = []) {
      connection.asked.push(String(param));
      await settle();
      if (!connection.connected) throw new Error("Electrum connection closed");
      return param;
    },
  };
  // The object itself is passed, so that later changes of `connected` are seen.
  const ask = createPacedRequests(connection);
  const params = Array.from({ length: 200 }, (_, index) => String(index));
  const answers = Promise.all(params.map((param) => ask(METHOD, param)));
  // The connection is lost before the first 150 requests are answered, so all of them fail; the
  // other 50 haven't been asked.
  connection.connected = false;
  for (let turn = 0; turn < 5; turn++) {
    await settle();
    // Longer than the pauses for a busy server, to show that time alone doesn't start the requests
    // again.
    mock.timers.tick(60_000);
  }
  assert.equal(connection.asked.length, 150, "nothing is asked without a connection");
  connection.connected = true;
  ask.goOn();
  assert.deepEqual(await answers, params);
  // 150 before the loss, then those 150 again and the 50 that were waiting.
  assert.equal(connection.asked.length, 350);
});
