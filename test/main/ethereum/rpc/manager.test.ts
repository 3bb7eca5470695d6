import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { sendOutcome } from "../../../../app/main/ethereum/broadcast-verdict.js";
import { MULTICALL3_ADDRESS } from "../../../../app/main/ethereum/multicall.js";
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
  const urls = endpoints.map(({ url }) => url);
  /** The methods called on each endpoint. */
  const asked = urls.map((): string[] => []);
  const adopted: string[] = [];
  const manager = new RpcManager({
    endpoints: urls,
    expectChainId: 1,
    // Requests that hang time out at once.
    fetchImpl: (url, init) => {
      const { method } = JSON.parse(init?.body as string) as { method: string };
      const at = urls.indexOf(url as string);
      asked[at]?.push(method);
      const isSilent = scripts[at]?.[method] === "hangs";
      return isSilent ? Promise.reject(new DOMException("", "TimeoutError")) : fetch(url, init);
    },
    onEndpointAdopted: (url) => adopted.push(url),
    ...options,
  });
  return { manager, endpoints, asked, adopted, urls };
}

const balance = (answer: Reply): Script => ({ eth_getBalance: answer });
const sepolia = { eth_chainId: { result: "0xaa36a7" } };

test("switches to the next endpoint when one fails, and keeps using it", async (t) => {
  const failing: Script = {
    "no answer": "hangs",
    "a lost connection": "resets",
    "an error page": { status: 503 },
    "too many requests": { status: 429 },
    "a limit told inside a good answer": { error: "over rate limit", code: -32_016 },
    "a node that lags behind": { error: "header not found" },
    "a login page": { body: "<html>Log in</html>" },
    "no number": { result: "0x" },
    nothing: { result: null },
  };
  const checks = Object.entries(failing).map(async ([name, answer]) => {
    const { manager, adopted, urls, asked } = await openManager(t, [
      balance(answer),
      balance({ result: "0x7" }),
    ]);
    assert.equal(await manager.request("eth_getBalance"), "0x7", name);
    assert.equal(await manager.request("eth_getBalance"), "0x7", name);
    assert.deepEqual(adopted, [urls[1]], name);
    assert.equal(manager.currentEndpoint, urls[1]);
    assert.deepEqual(asked[0], ["eth_chainId", "eth_getBalance"], name);
  });
  await Promise.all(checks);
});

test("doesn't retry a transaction elsewhere when it fails on chain", async (t) => {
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
    const { manager, asked } = await openManager(t, [balance(revert), {}]);
    await assert.rejects(manager.request("eth_getBalance"), { code: "RPC_ERROR", isRevert: true });
    assert.deepEqual(asked[1], []);
  }
});

test("reports a refusal when every endpoint refuses, and being offline when none answers", async (t) => {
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
    message: `No Ethereum RPC endpoint is reachable — check your internet connection (last error: ${endpoints[1]?.host} answered HTTP 502)`,
  });
  assert.equal(manager.currentEndpoint, urls[0]);
});

test("never believes an endpoint of another chain", async (t) => {
  const { manager, asked, urls } = await openManager(t, [
    balance({ status: 502 }),
    { ...sepolia, ...balance({ result: "0x0" }), eth_sendRawTransaction: { result: "0x1" } },
  ]);
  await assert.rejects(manager.request("eth_getBalance"), {
    code: "OFFLINE",
    message: /serves chain 11155111, expected 1\)$/,
  });
  const sent = manager.requestTo(urls[1] ?? "", "eth_sendRawTransaction", ["0x02"]);
  await assert.rejects(sent, (error) => sendOutcome(error) === "unsent");
  assert.deepEqual(asked[1], ["eth_chainId", "eth_chainId"]);
});

test("a probe puts the endpoints that answer first, and keeps the others", async (t) => {
  const { manager, urls, adopted, endpoints } = await openManager(t, [
    { eth_chainId: "stalls" },
    sepolia,
    {},
    {},
  ]);
  Object.assign(endpoints[2]!.behaviour, { answerAfterMs: 300 });
  const started = performance.now();
  const current: string[] = [];
  const onFirstAnswer = () => current.push(manager.currentEndpoint);
  const answered = await manager.probe({ graceMs: 1_500, onFirstAnswer });
  assert.ok(performance.now() - started < 5_000, "a dead endpoint held up the others");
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

test("a probe without any answer changes nothing", async (t) => {
  const { manager, urls } = await openManager(t, [
    { eth_chainId: { status: 502 } },
    { eth_chainId: "resets", ...balance({ result: "0x7" }) },
  ]);
  assert.deepEqual(await manager.probe(), []);
  assert.deepEqual(manager.endpoints, urls);
  assert.deepEqual(await raceEndpoints([]), []);
});

test("asks each endpoint at most once, even with several requests at the same time", async (t) => {
  const { manager, asked } = await openManager(t, [
    balance("hangs"),
    balance({ status: 502 }),
    { ...balance({ status: 502 }), eth_blockNumber: { result: "0x5" } },
  ]);
  await Promise.all([
    assert.rejects(manager.request("eth_getBalance"), { code: "OFFLINE" }),
    manager.request("eth_blockNumber"),
  ]);
  const balances = asked.map((methods) => methods.filter((each) => each === "eth_getBalance"));
  assert.deepEqual(balances, [["eth_getBalance"], ["eth_getBalance"], ["eth_getBalance"]]);
});

test("doesn't return to an endpoint that is no longer offered", async (t) => {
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

test("accepts an empty result only where there can be one", async (t) => {
  const multicall = [{ to: MULTICALL3_ADDRESS, data: "0x82ad56cb" }, "latest"];
  const cases: [method: string, params: unknown[], empty: unknown, isAnswer: boolean][] = [
    ["eth_getTransactionReceipt", ["0x01"], null, true],
    ["eth_getCode", [], "0x", true],
    ["eth_getCode", [], null, false],
    ["eth_call", [{ to: `0x${"5a".repeat(20)}` }, "latest"], "0x", true],
    ["eth_call", multicall, "0x", false],
    ["eth_getTransactionCount", [], "0x", false],
    ["eth_getLogs", [], null, false],
  ];
  for (const [method, params, empty, isAnswer] of cases) {
    const { manager, asked } = await openManager(t, [
      { [method]: { result: empty } },
      { [method]: { status: 503 } },
    ]);
    if (isAnswer) assert.equal(await manager.request(method, params), empty);
    else await assert.rejects(manager.request(method, params), { code: "OFFLINE" });
    assert.equal(asked[1]!.includes(method), !isAnswer, method);
  }
});

test("an endpoint is behind when others know many more blocks, and no single one can invent them", () => {
  const cases: [heights: (number | null)[], behind: number[]][] = [
    [[100], []],
    [[100, 95], []],
    [[100, 94], [1]],
    [[50, null, 100], [0]],
    [
      [40, 100, 50],
      [0, 2],
    ],
    [[100, 10 ** 9, 101], []],
    [[100, 10 ** 9, 101, 50], [3]],
  ];
  for (const [heights, behind] of cases) {
    const urls = heights.map((_, at) => `http://endpoint-${at}`);
    const manager = new RpcManager({ endpoints: urls });
    for (const [at, height] of heights.entries())
      if (height !== null) manager.noteHeight(urls[at]!, height);
    const found = [...urls.keys()].filter((at) => manager.isBehind(urls[at]!));
    assert.deepEqual(found, behind, String(heights));
    const others = urls.filter((_, at) => !behind.includes(at));
    assert.deepEqual(manager.endpointsInOrder, others);
  }
});

test("an endpoint isn't behind forever", (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 1_800_000_000_000 });
  const [first, second] = ["http://first", "http://second"] as const;
  const manager = new RpcManager({ endpoints: [first, second] });
  const areBehind = () => [first, second].map((url) => manager.isBehind(url));
  manager.noteHeight(first, 100);
  manager.noteHeight(second, 50);
  assert.deepEqual(areBehind(), [false, true]);
  manager.noteHeight(second, 99);
  assert.deepEqual(areBehind(), [false, false]);

  // Both follow a chain that replaced the longer one.
  manager.noteHeight(first, 60);
  manager.noteHeight(second, 61);
  assert.deepEqual(areBehind(), [false, false]);

  manager.noteHeight(first, 10 ** 9);
  t.mock.timers.tick(59 * 60_000);
  manager.noteHeight(second, 400);
  assert.deepEqual(areBehind(), [false, true]);
  t.mock.timers.tick(60_000);
  assert.deepEqual(areBehind(), [false, false]);
});

test("two endpoints that are stuck at the same block don't outvote one that goes on", (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 1_800_000_000_000 });
  const urls = ["http://stuck", "http://also-stuck", "http://good"];
  const manager = new RpcManager({ endpoints: urls });
  const pass = (heights: number[]) => {
    t.mock.timers.tick(60_000);
    for (const [at, url] of urls.entries()) manager.noteHeight(url, heights[at]!);
    return urls.map((url) => manager.isBehind(url));
  };
  pass([50, 50, 100]);
  pass([50, 50, 105]);
  assert.deepEqual(pass([50, 50, 110]), [true, true, false]);
  // They go on as well, so the third has invented its blocks.
  pass([55, 55, 115]);
  assert.deepEqual(pass([60, 60, 120]), [false, false, false]);
});

test("ignores an endpoint that is behind, even while no other answers", async (t) => {
  const { manager, urls, asked, adopted, endpoints } = await openManager(t, [
    { eth_blockNumber: { result: "0x10" }, ...balance({ result: "0x0" }) },
    { eth_blockNumber: { result: "0x20" }, ...balance({ result: "0x7" }) },
  ]);
  assert.equal(await manager.compareHeights(), true);
  assert.equal(await manager.request("eth_getBalance"), "0x7");
  assert.deepEqual(adopted, [urls[1]]);

  endpoints[1]!.behaviour.fails = { status: 503 };
  assert.equal(await manager.compareHeights(), false);
  await assert.rejects(manager.request("eth_getBalance"), { code: "OFFLINE", message: /HTTP 503/ });
  assert.ok(!asked[0]!.includes("eth_getBalance"));
});

test("a stuck endpoint stays behind one that went on but can't be reached now", async (t) => {
  const { manager, urls, endpoints } = await openManager(t, [
    { eth_blockNumber: { result: "0x10" } },
    {},
  ]);
  const [stuck, good] = urls as [string, string];
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  manager.noteHeight(stuck, 15);
  manager.noteHeight(stuck, 16);
  t.mock.timers.tick(130_000);
  manager.noteHeight(good, 40);
  endpoints[1]!.behaviour.fails = { status: 503 };
  assert.equal(await manager.compareHeights(), false);
  assert.ok(manager.isBehind(stuck));
});

test("drops an answer when its endpoint turns out to be behind meanwhile", async (t) => {
  const { manager, urls, endpoints } = await openManager(t, [
    balance({ result: "0x0" }),
    balance({ result: "0x7" }),
  ]);
  endpoints[0]!.behaviour.answerAfterMs = 50;
  const reading = manager.request("eth_getBalance");
  manager.noteHeight(urls[0]!, 16);
  manager.noteHeight(urls[1]!, 32);
  assert.equal(await reading, "0x7");
});

test("one endpoint that invents blocks confirms no payments early", async (t) => {
  const atHeight = (height: string): Script => ({ eth_blockNumber: { result: height } });
  const read = async (heights: string[]) => {
    const { manager } = await openManager(t, heights.map(atHeight));
    await manager.compareHeights();
    return manager.readHeight();
  };
  assert.equal(await read(["0x400", "0x10", "0x11"]), 0x11);
  assert.equal(await read(["0x12", "0x10", "0x10"]), 0x12);
});

test("a slow endpoint delays the comparison of heights only for a moment", async (t) => {
  const atHeight = (height: string): Script => ({ eth_blockNumber: { result: height } });
  const started = performance.now();
  const compare = async (scripts: Script[], waitMs?: number) => {
    const { manager, endpoints } = await openManager(t, scripts);
    endpoints[0]!.behaviour.answerAfterMs = 5_000;
    return manager.compareHeights({ waitMs });
  };
  const isTold = await Promise.all([
    compare([atHeight("0x20"), atHeight("0x20")]),
    compare([atHeight("0x20"), atHeight("0x20"), atHeight("0x21")], 60_000),
  ]);
  assert.deepEqual(isTold, [false, true]);
  assert.ok(performance.now() - started < 4_500);
});
