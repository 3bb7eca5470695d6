import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { sendOutcome } from "../../../../app/main/ethereum/broadcast-verdict.js";
import { RpcManager, type RpcManagerOptions } from "../../../../app/main/ethereum/rpc/manager.js";
import { raceEndpoints } from "../../../../app/main/ethereum/rpc/probes.js";
import {
  type Reply,
  type Script,
  startScriptedEndpoint,
} from "../../../support/ethereum-endpoint.js";

/** A manager over endpoints that behave like this, in this order. */
async function openManager(
  t: TestContext,
  scripts: Script[],
  options: Partial<RpcManagerOptions> = {},
) {
  const endpoints = await Promise.all(scripts.map((script) => startScriptedEndpoint(t, script)));
  const adopted: string[] = [];
  const manager = new RpcManager({
    endpoints: endpoints.map(({ url }) => url),
    expectChainId: 1,
    timeoutMs: 1_500,
    probeTimeoutMs: 1_500,
    onEndpointAdopted: (url) => adopted.push(url),
    ...options,
  });
  return { manager, endpoints, adopted, urls: endpoints.map(({ url }) => url) };
}

const balance = (answer: Reply): Script => ({ eth_getBalance: answer });
const sepolia = { eth_chainId: { result: "0xaa36a7" } };

test("the next endpoint answers for one that fails, and stays in use", async (t) => {
  const failing: Script = {
    "no answer": "hangs",
    "a lost connection": "resets",
    "an error page": { status: 503 },
    "too many requests": { status: 429 },
    "a limit told inside a good answer": { error: "over rate limit", code: -32_016 },
    "a node that lags behind": { error: "header not found" },
    "a login page": { body: "<html>Log in</html>" },
  };
  const checks = Object.entries(failing).map(async ([name, answer]) => {
    const { manager, adopted, urls, endpoints } = await openManager(t, [
      balance(answer),
      balance({ result: "0x7" }),
    ]);
    assert.equal(await manager.request("eth_getBalance"), "0x7", name);
    assert.equal(await manager.request("eth_getBalance"), "0x7", name);
    assert.deepEqual(adopted, [urls[1]], name);
    assert.equal(manager.currentEndpoint, urls[1]);
    assert.equal(endpoints[0]?.requests.eth_getBalance, 1, name);
  });
  await Promise.all(checks);
});

test("a transaction that fails on chain is not tried elsewhere", async (t) => {
  const reverts = [
    {
      error: "execution reverted: ERC20: transfer amount exceeds balance",
      code: 3,
      data: "0x08c379a0",
    },
    { error: "Reverted 0x" },
    { error: "custom error 0x1234", code: 3 },
  ];
  for (const revert of reverts) {
    const { manager, endpoints } = await openManager(t, [balance(revert), {}]);
    await assert.rejects(manager.request("eth_getBalance"), { code: "RPC_ERROR", isRevert: true });
    assert.deepEqual(endpoints[1]?.requests, {});
  }
});

test("what every endpoint refuses is told as a refusal, what none answers as being offline", async (t) => {
  const refused = await openManager(t, [
    balance({ error: "insufficient funds" }),
    balance("hangs"),
  ]);
  await assert.rejects(refused.manager.request("eth_getBalance"), {
    code: "RPC_ERROR",
    isRevert: false,
    message: "insufficient funds",
  });

  const { manager, urls, endpoints } = await openManager(t, [
    balance("hangs"),
    balance({ status: 502 }),
  ]);
  await assert.rejects(manager.request("eth_getBalance"), {
    code: "OFFLINE",
    message: `No Ethereum RPC endpoint is reachable (last error: ${endpoints[1]?.host} answered HTTP 502)`,
  });
  assert.equal(manager.currentEndpoint, urls[0]);
});

test("an endpoint of another chain is never believed", async (t) => {
  const { manager, endpoints, urls } = await openManager(t, [
    balance({ status: 502 }),
    { ...sepolia, ...balance({ result: "0x0" }), eth_sendRawTransaction: { result: "0x1" } },
  ]);
  await assert.rejects(manager.request("eth_getBalance"), {
    code: "OFFLINE",
    message: /serves chain 11155111, expected 1\)$/,
  });
  const sent = manager.requestTo(urls[1] ?? "", "eth_sendRawTransaction", ["0x02"]);
  await assert.rejects(sent, (error) => sendOutcome(error) === "unsent");
  assert.deepEqual(endpoints[1]?.requests, { eth_chainId: 2 });
});

test("a probe puts the endpoints that answer to the front and keeps the others", async (t) => {
  const { manager, urls, adopted, endpoints } = await openManager(t, [
    { eth_chainId: "hangs" },
    sepolia,
    {},
    {},
  ]);
  Object.assign(endpoints[2]!.behaviour, { answerAfterMs: 200 });
  const started = performance.now();
  const current: string[] = [];
  const onFirstAnswer = () => current.push(manager.currentEndpoint);
  const answered = await manager.probe({ graceMs: 600, onFirstAnswer });
  assert.ok(performance.now() - started < 1_400, "a dead endpoint held up the others");
  const [dead, foreign, second, first] = urls;
  assert.deepEqual(current, [first]);
  assert.deepEqual(
    answered.map(({ url }) => url),
    [first, second],
  );
  assert.deepEqual(manager.endpoints, [first, second, dead, foreign]);
  assert.equal(manager.currentEndpoint, first);
  assert.deepEqual(adopted, []);
});

test("a probe that nobody answers changes nothing", async (t) => {
  const { manager, urls } = await openManager(t, [
    { eth_chainId: { status: 502 } },
    { eth_chainId: "resets", ...balance({ result: "0x7" }) },
  ]);
  assert.deepEqual(await manager.probe(), []);
  assert.deepEqual(manager.endpoints, urls);
  assert.deepEqual(await raceEndpoints([]), []);
});

test("requests at the same time ask each endpoint once at most", async (t) => {
  const { manager, endpoints } = await openManager(t, [
    balance("hangs"),
    balance({ status: 502 }),
    { ...balance({ status: 502 }), eth_blockNumber: { result: "0x5" } },
  ]);
  const reading = manager.request("eth_getBalance");
  await manager.request("eth_blockNumber");
  await assert.rejects(reading, { code: "OFFLINE" });
  const asked = endpoints.map(({ requests }) => requests.eth_getBalance);
  assert.deepEqual(asked, [1, 1, 1]);
});

test("an endpoint that is no longer offered isn't taken up again", async (t) => {
  const { manager, urls, endpoints } = await openManager(t, [balance({ result: "0x7" }), {}]);
  const newer = urls.slice(1);
  endpoints[0]!.behaviour.answerAfterMs = 50;
  const probing = manager.probe();
  const reading = manager.request("eth_getBalance");
  assert.equal(manager.useEndpoints(newer), true);
  assert.equal(manager.useEndpoints(newer), false);
  await probing;
  assert.equal(await reading, "0x7");
  assert.deepEqual([manager.endpoints, [manager.currentEndpoint]], [newer, newer]);
});
