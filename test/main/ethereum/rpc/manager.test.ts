import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { sendOutcome } from "../../../../app/main/ethereum/broadcast-verdict.js";
import { RpcManager, type RpcManagerOptions } from "../../../../app/main/ethereum/rpc/manager.js";
import { raceEndpoints } from "../../../../app/main/ethereum/rpc/probes.js";
import { does, startEndpoint } from "../../../support/scripted-endpoint.js";

type Script = Parameters<typeof startEndpoint>[1];

/** A manager over endpoints that behave like this, in this order. */
async function openManager(
  t: TestContext,
  scripts: Script[],
  options: Partial<RpcManagerOptions> = {},
) {
  const endpoints = await Promise.all(scripts.map((script) => startEndpoint(t, script)));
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

const balance = (answer: Script[string]): Script => ({ eth_getBalance: answer });
const sepolia = { eth_chainId: does.answer("0xaa36a7") };

test("the next endpoint answers for one that fails, and stays in use", async (t) => {
  const failing = {
    "no answer": does.hang(),
    "a lost connection": does.reset(),
    "an error page": does.status(503),
    "too many requests": does.status(429),
    "a limit told inside a good answer": does.refuse("over rate limit", -32_016),
    "a node that lags behind": does.refuse("header not found"),
    "a login page": does.loginPage(),
  };
  const checks = Object.entries(failing).map(async ([name, answer]) => {
    const { manager, adopted, urls, endpoints } = await openManager(t, [
      balance(answer),
      balance(does.answer("0x7")),
    ]);
    assert.equal(await manager.request("eth_getBalance"), "0x7", name);
    assert.equal(await manager.request("eth_getBalance"), "0x7", name);
    assert.deepEqual(adopted, [urls[1]], name);
    assert.equal(manager.currentEndpoint, urls[1]);
    assert.equal(endpoints[0]?.asked(), 1, name);
  });
  await Promise.all(checks);
});

test("a transaction that fails on chain is not tried elsewhere", async (t) => {
  const reverts = [
    does.refuse("execution reverted: ERC20: transfer amount exceeds balance", 3, "0x08c379a0"),
    does.refuse("Reverted 0x"),
    does.refuse("custom error 0x1234", 3),
  ];
  for (const revert of reverts) {
    const { manager, endpoints } = await openManager(t, [balance(revert), {}]);
    await assert.rejects(manager.request("eth_getBalance"), { code: "RPC_ERROR", isRevert: true });
    assert.equal(endpoints[1]?.calls.length, 0);
  }
});

test("what every endpoint refuses is told as a refusal, what none answers as being offline", async (t) => {
  const refused = await openManager(t, [
    balance(does.refuse("insufficient funds")),
    balance(does.hang()),
  ]);
  await assert.rejects(refused.manager.request("eth_getBalance"), {
    code: "RPC_ERROR",
    isRevert: false,
    message: "insufficient funds",
  });

  const { manager, urls, endpoints } = await openManager(t, [
    balance(does.hang()),
    balance(does.status(502)),
  ]);
  await assert.rejects(manager.request("eth_getBalance"), {
    code: "OFFLINE",
    message: `No Ethereum RPC endpoint is reachable (last error: ${endpoints[1]?.host} answered HTTP 502)`,
  });
  assert.equal(manager.currentEndpoint, urls[0]);
});

test("an endpoint of another chain is never believed", async (t) => {
  const { manager, endpoints, urls } = await openManager(t, [
    balance(does.status(502)),
    { ...sepolia, ...balance(does.answer("0x0")), eth_sendRawTransaction: does.answer("0x1") },
  ]);
  await assert.rejects(manager.request("eth_getBalance"), {
    code: "OFFLINE",
    message: /serves chain 11155111, expected 1\)$/,
  });
  const sent = manager.requestTo(urls[1] ?? "", "eth_sendRawTransaction", ["0x02"]);
  await assert.rejects(sent, (error) => sendOutcome(error) === "unsent");
  assert.equal(endpoints[1]?.asked(), 0);
});

test("a probe puts the endpoints that answer to the front and keeps the others", async (t) => {
  const slow: Script[string] = (response, call) =>
    void setTimeout(() => does.answer("0x1")(response, call), 200);
  const { manager, urls, adopted } = await openManager(t, [
    { eth_chainId: does.hang() },
    sepolia,
    { eth_chainId: slow },
    {},
  ]);
  const started = performance.now();
  const answered = await manager.probe({ graceMs: 600 });
  assert.ok(performance.now() - started < 1_400, "a dead endpoint held up the others");
  const [dead, foreign, second, first] = urls;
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
    { eth_chainId: does.status(502) },
    { eth_chainId: does.reset(), ...balance(does.answer("0x7")) },
  ]);
  assert.deepEqual(await manager.probe(), []);
  assert.deepEqual(manager.endpoints, urls);
  assert.deepEqual(await raceEndpoints([]), []);
});

test("requests at the same time ask each endpoint once at most", async (t) => {
  const { manager, endpoints } = await openManager(t, [
    balance(does.hang()),
    balance(does.status(502)),
    { ...balance(does.status(502)), eth_blockNumber: does.answer("0x5") },
  ]);
  const reading = manager.request("eth_getBalance");
  await manager.request("eth_blockNumber");
  await assert.rejects(reading, { code: "OFFLINE" });
  const asked = endpoints.map(
    ({ calls }) => calls.filter(({ method }) => method === "eth_getBalance").length,
  );
  assert.deepEqual(asked, [1, 1, 1]);
});
