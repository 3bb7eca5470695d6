import assert from "node:assert/strict";
import { afterEach, beforeEach, mock, test } from "node:test";
import { createPacedRequests } from "../../../../app/main/bitcoin/sync/paced-requests.js";
import { answeredError } from "../../../../app/main/request-errors.js";

const METHOD = "blockchain.transaction.get";

beforeEach(() => mock.timers.enable({ apis: ["setTimeout"] }));
afterEach(() => mock.timers.reset());

const settle = () => new Promise((resolve) => setImmediate(resolve));

test("a server that has had enough is asked for less, and later", async () => {
  let isBusy = true;
  let underWay = 0;
  let most = 0;
  const asked: string[] = [];
  const ask = createPacedRequests({
    request: async (_method, [param] = []) => {
      asked.push(String(param));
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
  assert.equal(asked.length, 100, "nothing more is asked after a refusal");
  assert.equal(most, 100);

  isBusy = false;
  most = 0;
  mock.timers.tick(1_000);
  assert.deepEqual(await answers, params);
  assert.ok(most >= 50 && most < 60, `${most} at a time`);
});

test("a server that keeps refusing isn't asked for ever", async () => {
  let requests = 0;
  const ask = createPacedRequests({
    request: async () => {
      requests++;
      throw answeredError("Electrum error: server busy");
    },
  });
  const refused = assert.rejects(ask(METHOD, "one"), { message: "Electrum error: server busy" });
  for (const seconds of [1, 2, 4, 8, 16]) {
    await settle();
    const before = requests;
    mock.timers.tick(seconds * 1_000 - 1);
    await settle();
    assert.equal(requests, before, `rests ${seconds} s`);
    mock.timers.tick(1);
  }
  await refused;
  assert.equal(requests, 6);
});
