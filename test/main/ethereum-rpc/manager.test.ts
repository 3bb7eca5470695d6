import assert from "node:assert/strict";
import { type TestContext, test } from "node:test";
import { setImmediate } from "node:timers/promises";
import { bigIntToHex } from "../../../app/main/ethereum-rpc/quantities.js";
import { sendOutcome } from "../../../app/main/ethereum/pending/broadcast-verdict.js";
import { MULTICALL3_ADDRESS } from "../../../app/main/ethereum-rpc/readable-answer.js";
import { RpcManager, type RpcManagerOptions } from "../../../app/main/ethereum-rpc/manager.js";
import { raceEndpoints } from "../../../app/main/ethereum-rpc/probes.js";
import type { Failure } from "../../../peers/ethereum/behaviour.js";
import { answerBlock } from "../ethereum/support.js";
import { type Reply, type Script, startScriptedEndpoint } from "../../support/ethereum-endpoint.js";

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

test("a transaction fails when two hosts say so, or the only one", async (t) => {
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
    const scripts = [balance(revert), balance({ status: 502 }), balance(revert), {}];
    const { manager, asked } = await openManager(t, scripts);
    const failure = { code: "RPC_ERROR", isRevert: true, isUnconfirmed: false };
    await assert.rejects(manager.request("eth_getBalance"), failure);
    assert.deepEqual(asked[3], []);
    const alone = await openManager(t, [balance(revert)]);
    await assert.rejects(alone.manager.request("eth_getBalance"), failure);
  }

  const [revert] = reverts as [Failure];
  const contradicted = await openManager(t, [balance(revert), balance({ result: "0x7" })]);
  assert.equal(await contradicted.manager.request("eth_getBalance"), "0x7");
  for (const other of [{ status: 502 }, { error: "method not found" }]) {
    const doubtful = await openManager(t, [balance(revert), balance(other)]);
    await assert.rejects(doubtful.manager.request("eth_getBalance"), {
      isRevert: true,
      isUnconfirmed: true,
    });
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
    said: "insufficient funds",
  });

  const { manager, adopted, endpoints } = await openManager(t, [
    balance("hangs"),
    balance({ status: 502 }),
  ]);
  await assert.rejects(manager.request("eth_getBalance"), {
    code: "OFFLINE",
    message: `No Ethereum RPC endpoint is reachable — check your internet connection (last error: ${endpoints[1]?.host} answered HTTP 502)`,
  });
  assert.deepEqual(adopted, []);
});

test("says that endpoints turn the wallet away if all that it reaches do so", async (t) => {
  const cases: [replies: Reply[], isTurnedAway: boolean][] = [
    [[{ status: 403 }, { status: 451 }, "resets", "hangs"], true],
    [[{ status: 403 }, { status: 502 }], false],
    [[{ status: 403 }, { body: "<html>Log in</html>" }], false],
    [["resets", "hangs"], false],
  ];
  for (const [replies, isTurnedAway] of cases) {
    const { manager } = await openManager(t, replies.map(balance));
    const error = await manager.request("eth_getBalance").catch((caught: unknown) => caught);
    const { message } = error as Error;
    const text =
      "The Ethereum endpoints answer, but turn this wallet away. A VPN can cause this; try without it. (last error: ";
    assert.equal(message.startsWith(text), isTurnedAway, message);
  }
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

test("a slow endpoint has time to answer right after its chain was checked", async (t) => {
  const options = { timeoutMs: 2_500 };
  const { manager, endpoints } = await openManager(t, [balance({ result: "0x7" })], options);
  Object.assign(endpoints[0]!.behaviour, { answerAfterMs: 1_500 });
  assert.equal(await manager.request("eth_getBalance"), "0x7");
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

const MINUTE_MS = 60_000;

/** A block that the node got this long ago. */
function block(height: number, ageMs = 0): Reply {
  return { result: answerBlock(height, Math.floor((Date.now() - ageMs) / 1_000)) };
}

test("an endpoint is behind when its newest block is old, whatever the others say", () => {
  const urls = ["http://first", "http://second", "http://third"];
  const cases: [agesInMinutes: number[], behind: boolean[]][] = [
    [
      [0, 1, 2],
      [false, false, false],
    ],
    [
      [3, 3, 0],
      [true, true, false],
    ],
    [
      [3, 60, 600],
      [true, true, true],
    ],
  ];
  for (const [ages, behind] of cases) {
    const manager = new RpcManager({ endpoints: urls });
    const noteAll = (height: number) => {
      for (const [at, url] of urls.entries())
        manager.noteBlock(url, height + at * 1_000, Date.now() - ages[at]! * MINUTE_MS);
    };
    noteAll(100);
    assert.deepEqual(
      urls.map((url) => manager.isBehind(url)),
      behind,
    );
    assert.deepEqual(
      manager.endpointsInOrder,
      urls.filter((_, at) => !behind[at]),
    );
  }
  const only = new RpcManager({ endpoints: ["http://only"] });
  only.noteBlock("http://only", 100, 0);
  assert.equal(only.isBehind("http://only"), false);
});

test("on a computer whose clock is wrong, the endpoints that get new blocks are believed", (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: 1_800_000_000_000 });
  const [stuck, good] = ["http://stuck", "http://good"] as const;
  const manager = new RpcManager({ endpoints: [stuck, good] });
  const areBehind = (stuckHeight: number, goodHeight: number) => {
    manager.noteBlock(stuck, stuckHeight, 1_700_000_000_000);
    manager.noteBlock(good, goodHeight, 1_700_000_000_000);
    return [stuck, good].map((url) => manager.isBehind(url));
  };
  assert.deepEqual(areBehind(50, 100), [true, true]);
  t.mock.timers.tick(15_000);
  assert.deepEqual(areBehind(51, 101), [false, false]);
  t.mock.timers.tick(MINUTE_MS);
  assert.deepEqual(areBehind(51, 105), [false, false]);
  t.mock.timers.tick(2 * MINUTE_MS);
  assert.deepEqual(areBehind(51, 120), [true, false]);
});

test("ignores an endpoint that is behind, even while no other answers", async (t) => {
  const { manager, urls, asked, adopted, endpoints } = await openManager(t, [
    { eth_call: block(0x10, 3 * MINUTE_MS), ...balance({ result: "0x0" }) },
    { eth_call: block(0x20), ...balance({ result: "0x7" }) },
  ]);
  assert.equal(await manager.findUpToDate(), true);
  assert.equal(await manager.request("eth_getBalance"), "0x7");
  assert.deepEqual(adopted, [urls[1]]);

  endpoints[1]!.behaviour.fails = { status: 503 };
  assert.equal(await manager.findUpToDate(), false);
  await assert.rejects(manager.request("eth_getBalance"), { code: "OFFLINE", message: /HTTP 503/ });
  assert.ok(!asked[0]!.includes("eth_getBalance"));
});

test("asks the spare endpoints only while none of the others works", async (t) => {
  const script = { eth_call: block(0x20), ...balance({ result: "0x7" }) };
  const spares = await Promise.all([script, script].map((each) => startScriptedEndpoint(t, each)));
  const spareUrls = spares.map(({ url }) => url);
  const { manager, urls, endpoints } = await openManager(t, [script], { spares: spareUrls });
  const [paid] = endpoints;
  const countSpareRequests = () =>
    spares.flatMap(({ requests }) => Object.values(requests)).reduce((sum, each) => sum + each, 0);
  assert.equal(await manager.findUpToDate(), true);
  assert.equal(await manager.request("eth_getBalance"), "0x7");
  assert.equal(countSpareRequests(), 0);

  const oldBlock = block(0x10, 10 * MINUTE_MS) as { result: unknown };
  const troubles = [{ fails: { status: 402 } }, { lies: { eth_call: () => oldBlock.result } }];
  for (const trouble of troubles) {
    Object.assign(paid!.behaviour, trouble);
    assert.equal(await manager.findUpToDate(), true);
    assert.deepEqual(manager.endpoints, [...urls, ...spareUrls]);
    assert.equal(await manager.request("eth_getBalance"), "0x7");
    assert.ok(spareUrls.includes(manager.currentEndpoint));

    Object.assign(paid!.behaviour, { fails: undefined, lies: undefined });
    await manager.findUpToDate();
    while (manager.endpoints.length > 1) await setImmediate();
    assert.deepEqual([manager.endpoints, manager.currentEndpoint], [urls, urls[0]]);
  }
});

test("drops an answer when its endpoint turns out to be behind meanwhile", async (t) => {
  const { manager, urls, endpoints } = await openManager(t, [
    balance({ result: "0x0" }),
    balance({ result: "0x7" }),
  ]);
  endpoints[0]!.behaviour.answerAfterMs = 50;
  const reading = manager.request("eth_getBalance");
  manager.noteBlock(urls[0]!, 16, Date.now() - 3 * MINUTE_MS);
  assert.equal(await reading, "0x7");
});

test("one endpoint that invents blocks confirms no payments early", async (t) => {
  const read = async (heights: number[]) => {
    const scripts = heights.map((height) => ({
      eth_blockNumber: { result: bigIntToHex(BigInt(height)) },
    }));
    const { manager, urls } = await openManager(t, scripts);
    for (const [at, url] of urls.entries()) manager.noteBlock(url, heights[at]!, Date.now());
    return manager.readHeight();
  };
  assert.equal(await read([0x400, 0x10, 0x11]), 0x11);
  assert.equal(await read([0x12, 0x10, 0x10]), 0x12);
});

test("a lone endpoint is used while it is out of date, which is known, unlike with others to compare", async (t) => {
  const readOutdated = async (ages: number[], options?: Partial<RpcManagerOptions>) => {
    const scripts = ages.map((ageMs) => ({
      eth_call: block(0x20, ageMs),
      eth_blockNumber: { result: "0x20" },
    }));
    const { manager } = await openManager(t, scripts, options);
    assert.equal(await manager.readHeight(), 0x20);
    const since = manager.outdatedSince;
    return since === null ? null : Math.round((Date.now() - since) / MINUTE_MS);
  };
  assert.equal(await readOutdated([60 * MINUTE_MS]), 60);
  assert.equal(await readOutdated([4 * MINUTE_MS]), null, "the computer's clock may be fast");
  assert.equal(await readOutdated([-60 * MINUTE_MS]), null);
  assert.equal(await readOutdated([60 * MINUTE_MS, 60 * MINUTE_MS]), null);
  const spares = ["http://127.0.0.1:1"];
  assert.equal(await readOutdated([60 * MINUTE_MS], { spares }), null);
});

test("one endpoint that is up to date is enough, however long the others take", async (t) => {
  const { manager, endpoints } = await openManager(t, [
    { eth_call: block(0x20) },
    { eth_call: block(0x20) },
  ]);
  endpoints[0]!.behaviour.answerAfterMs = 5_000;
  const started = performance.now();
  assert.equal(await manager.findUpToDate(), true);
  endpoints[1]!.behaviour.answerAfterMs = 5_000;
  assert.equal(await manager.findUpToDate({ waitMs: 100 }), false);
  assert.ok(performance.now() - started < 4_500);
});

test("leaves an endpoint that timed out alone for some minutes, unless no other answers", async (t) => {
  t.mock.timers.enable({ apis: ["Date"], now: Date.now() });
  const { manager, asked, urls, endpoints } = await openManager(t, [
    balance("hangs"),
    balance({ result: "0x7" }),
  ]);
  const countBalances = () =>
    asked.map((methods) => methods.filter((each) => each === "eth_getBalance").length);
  await manager.request("eth_getBalance");
  assert.deepEqual(manager.awakeEndpoints, [urls[1]]);
  await manager.request("eth_getBalance");
  assert.deepEqual(countBalances(), [1, 2]);

  endpoints[1]!.behaviour.fails = { status: 502 };
  await assert.rejects(manager.request("eth_getBalance"), { code: "OFFLINE" });
  assert.deepEqual(countBalances(), [2, 3]);
  t.mock.timers.tick(5 * MINUTE_MS);
  assert.deepEqual(manager.awakeEndpoints, urls);
});

test("an endpoint that never answered is left alone until it reports its newest block", async (t) => {
  let silent: string | undefined;
  const { manager, urls, endpoints } = await openManager(
    t,
    [{ eth_call: block(0x20) }, { eth_call: block(0x20) }],
    {
      fetchImpl: (url, init) =>
        url === silent ? Promise.reject(new DOMException("", "TimeoutError")) : fetch(url, init),
    },
  );
  silent = urls[0]!;
  await assert.rejects(manager.requestTo(silent, "eth_getBalance"));
  assert.deepEqual(manager.awakeEndpoints, [urls[1]]);
  silent = undefined;
  endpoints[1]!.behaviour.fails = { status: 502 };
  assert.equal(await manager.findUpToDate(), true);
  assert.deepEqual(manager.awakeEndpoints, urls);
});

test("a slow endpoint is asked again as soon as no other answers", async (t) => {
  const dead: Failure[] = [{ status: 502 }, "resets", { error: "Internal error", code: -32_603 }];
  for (const failure of dead) {
    const { manager, urls, endpoints } = await openManager(t, [
      balance("hangs"),
      balance({ result: "0x7" }),
    ]);
    await manager.request("eth_getBalance");
    assert.deepEqual(manager.awakeEndpoints, [urls[1]]);
    endpoints[1]!.behaviour.fails = failure;
    await assert.rejects(manager.requestTo(urls[1]!, "eth_getBalance"));
    assert.deepEqual(manager.awakeEndpoints, urls);
  }
});

test("waits for a busy endpoint only briefly if another one can answer", async (t) => {
  const { manager, asked } = await openManager(t, [
    balance({ status: 429 }),
    balance({ result: "0x7" }),
  ]);
  assert.equal(await manager.request("eth_getBalance"), "0x7");
  assert.equal(asked[0]!.filter((method) => method === "eth_getBalance").length, 3);
});

test("waits long for only one endpoint if all are busy", async (t) => {
  const { manager, asked, urls, endpoints } = await openManager(t, [{}, {}]);
  for (const { behaviour } of endpoints) behaviour.fails = { status: 502 };
  for (const url of urls) await assert.rejects(manager.requestTo(url, "eth_getBalance"));
  for (const { behaviour } of endpoints) behaviour.fails = { status: 429 };
  for (const methods of asked) methods.length = 0;
  await assert.rejects(manager.request("eth_getBalance"), /are busy/);
  assert.deepEqual(
    asked.map(({ length }) => length),
    [5, 3],
  );
});

test("asks again for 5 seconds when an endpoint gets too many requests, and says so if that doesn't help", async (t) => {
  const { manager, endpoints } = await openManager(t, [balance({ result: "0x7" })]);
  const [endpoint] = endpoints;
  endpoint!.behaviour.fails = { status: 429 };
  const reading = manager.request("eth_getBalance");
  while (endpoint!.requests.eth_chainId !== 4) await setImmediate();
  endpoint!.behaviour.fails = undefined;
  assert.equal(await reading, "0x7");

  endpoint!.behaviour.fails = { error: "over rate limit", code: -32_016 };
  await assert.rejects(manager.request("eth_getBalance"), {
    code: "OFFLINE",
    message: "The Ethereum endpoints are busy. Try again in a minute",
  });
});

test("believes that an endpoint finds transactions until a block has one that it doesn't find", async (t) => {
  const { manager, urls, endpoints, asked } = await openManager(t, [{}]);
  let transactions = [] as string[];
  let found: object | null = null;
  endpoints[0]!.behaviour.lies = {
    eth_getBlockByNumber: () => ({ transactions }),
    eth_getTransactionByHash: () => found,
  };
  const isBelieved = () => manager.findsTransactions(urls[0]!);
  assert.equal(await isBelieved(), true);
  transactions = ["0x01"];
  assert.equal(await isBelieved(), false);
  transactions = [];
  assert.equal(await isBelieved(), false);
  transactions = ["0x02"];
  found = {};
  assert.equal(await isBelieved(), true);
  const requests = asked[0]!.length;
  assert.equal(await isBelieved(), true);
  assert.equal(asked[0]!.length, requests, "one proof is enough");
});
