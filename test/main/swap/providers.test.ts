import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { describeRefusal } from "../../../app/main/swap/refusals.js";
import { exchanges, takePaths } from "../../support/swap-exchanges.js";
import { request } from "../../support/request.js";
import { getConfig, setConfig } from "../../../app/main/config/config.js";
import {
  ProviderError,
  registerBridge,
  type SwapProvider,
} from "../../../app/main/swap/provider.js";
import "../../../app/main/swap/providers/requests.js";
import type { SwapOrderReply } from "../../../app/contract/records/swap.js";
import type { ExchangesBehaviour } from "../../../peers/swap-exchanges/index.js";

const BRIDGE = { id: "dazodadorozur", name: "DazodadOrozur", url: "https://bridge.example" };
const OUT = { coinFrom: "qusd", networkFrom: "zano", coinTo: "usdt", networkTo: "trx" };
const BETWEEN = { coinFrom: "btc", networkFrom: "btc", coinTo: "zano", networkTo: "zano" };
const UPPER_OUT = { coinFrom: "QUSD", networkFrom: "ZANO", coinTo: "USDT", networkTo: "TRX" };
const DOWN = { status: 502 };

const asked: unknown[] = [];
let refusal: Error | null = null;
const answer = (given: unknown) => {
  asked.push(given);
  return refusal ? Promise.reject(refusal) : Promise.resolve({ provider: BRIDGE.id } as never);
};
const bridge: SwapProvider = {
  ...BRIDGE,
  supportsPair: ({ coinFrom }) =>
    coinFrom === "ETH"
      ? Promise.reject(new Error("no rates"))
      : Promise.resolve(coinFrom === "QUSD"),
  quote: answer,
  create: answer,
  status: answer,
  payPreflight: async () => ({ ok: false, message: "Too little." }),
  payoutAssets: () =>
    Promise.resolve(
      ["img/usdt.svg", "gone.svg", "slow.svg"].map((logo) => ({
        ...{ coin: "USDT", network: "TRX", ticker: "USDT", name: "Tether", decimals: 6 },
        ...{ address: "T", networkLabel: "TRC20", logo: `https://bridge.example/${logo}` },
      })),
    ),
  logoDataUrl(path) {
    if (path === "/slow.svg") return new Promise(() => {});
    return path === "/gone.svg" ? Promise.reject(new Error("gone")) : Promise.resolve(path);
  },
};

beforeEach(() => {
  exchanges.behaviour.answers = {};
  exchanges.requests.length = 0;
  asked.length = 0;
  refusal = null;
  setConfig({ qusdBridgeDisabled: false });
});

test("without the bridge the exchanges work alone", async () => {
  const quotes = await request("swap2:quotes", { ...BETWEEN, amount: "0.1" });
  assert.ok(quotes.ok);
  assert.deepEqual(
    quotes.data.quotes.map((row) => row.provider),
    ["exolix", "changenow"],
  );
  const status = await request("swap2:status", { provider: BRIDGE.id, id: "1" });
  assert.equal(status.ok, false);
  assert.deepEqual(takePaths(), ["/desktop/swap/quotes"]);
  registerBridge(bridge);
});

test("keeps the list of providers once the proxy has sent it", async () => {
  const ask = async () => {
    const list = await request("swap2:providers");
    return list.ok ? list.data.providers.map(({ id }) => id) : list.status;
  };
  const route = "/desktop/swap/providers";
  for (const failure of [DOWN, { body: "<html>" }, { status: 200, json: { maintenance: true } }]) {
    exchanges.behaviour.answers = { [route]: failure };
    assert.deepEqual(await ask(), [BRIDGE.id]);
  }
  setConfig({ qusdBridgeDisabled: true });
  assert.equal(await ask(), null);
  exchanges.behaviour.answers = { [route]: DOWN };
  assert.equal(await ask(), 502);

  setConfig({ qusdBridgeDisabled: false });
  const told = [{ id: BRIDGE.id }, null, { id: "exolix" }];
  exchanges.behaviour.answers = { [route]: { status: 200, json: { providers: told } } };
  takePaths();
  const whole = ["exolix", BRIDGE.id];
  assert.deepEqual(await Promise.all([ask(), ask()]), [whole, whole]);
  assert.deepEqual(await ask(), whole);
  assert.deepEqual(takePaths(), [route]);
});

test("the bridge's quote comes first, and doesn't depend on the proxy", async () => {
  const route = "/desktop/swap/quotes";
  const ask = () => request("swap2:quotes", { ...OUT, amount: "100", bridgeSigning: "native" });
  const own = { provider: BRIDGE.id, name: BRIDGE.name, ok: true };

  exchanges.behaviour.answers = { [route]: DOWN };
  const alone = { pair: UPPER_OUT, amount: 100, quotes: [own] };
  assert.deepEqual(await ask(), { ok: true, data: { ...alone, areExchangesSilent: true } });
  assert.deepEqual(asked, [
    { ...UPPER_OUT, amount: 100, side: "send", rateType: undefined, bridgeSigning: "native" },
  ]);
  assert.deepEqual(exchanges.requests[0]?.query, { ...UPPER_OUT, amount: "100" });

  const rows = [
    { provider: "exolix", error: "Busy" },
    { provider: BRIDGE.id, name: "false" },
  ];
  exchanges.behaviour.answers = { [route]: { status: 200, json: { quotes: rows } } };
  const failed = { provider: "exolix", name: "", ok: false, min: 0, max: 0 };
  const busy = { ...failed, refusal: "busy", error: describeRefusal("busy") };
  assert.deepEqual(await ask(), { ok: true, data: { quotes: [own, busy] } });

  refusal = new ProviderError("Not supported", 400);
  exchanges.behaviour.answers = { [route]: DOWN };
  const unasked = await ask();
  assert.equal(!unasked.ok && unasked.status, 502);

  exchanges.behaviour.answers = { [route]: { status: 200, json: { quotes: rows } } };
  refusal = new ProviderError("Too little", 400, { min: 25, minReason: " The fee is high. " });
  const refused = await ask();
  assert.deepEqual(refused.ok && refused.data.quotes[0], {
    ...own,
    ok: false,
    refusal: "low",
    error: "Too little",
    min: 25,
    max: 0,
    minReason: "The fee is high.",
  });
});

test("tells exchanges that fail to answer from those that have no offer", async (t) => {
  const { zavarPartnerProxyBase } = getConfig();
  t.after(() => setConfig({ zavarPartnerProxyBase }));
  const cases: [answer: ExchangesBehaviour["answers"][string], isSilent: boolean][] = [
    ["resets", true],
    [{ status: 503, json: { error: "Busy" } }, true],
    [{ status: 429, json: { error: "Too many requests" } }, true],
    [{ status: 200, json: { maintenance: true } }, true],
    [{ status: 404 }, true],
    [{ status: 200, json: { quotes: [] } }, false],
    [{ status: 400, json: { error: "Pair not supported" } }, false],
  ];
  const ask = async () => {
    const quotes = await request("swap2:quotes", { ...OUT, amount: "100" });
    assert.ok(quotes.ok && quotes.data.quotes[0]?.ok);
    return quotes.data.areExchangesSilent === true;
  };
  for (const [answer, isSilent] of cases) {
    exchanges.behaviour.answers = { "/desktop/swap/quotes": answer };
    assert.equal(await ask(), isSilent, JSON.stringify(answer));
  }
  setConfig({ zavarPartnerProxyBase: "/" });
  assert.equal(await ask(), false, "there are no exchanges without a proxy");
});

test("a pair that the bridge doesn't support fails when the proxy does", async () => {
  exchanges.behaviour.answers = { "/desktop/swap/quotes": DOWN };
  for (const coinFrom of ["BTC", "ETH"]) {
    const quotes = await request("swap2:quotes", { ...BETWEEN, coinFrom, amount: "1" });
    assert.equal(!quotes.ok && quotes.status, 502);
  }
});

test("a page can rely on the fields of a row, whatever an exchange sends", async () => {
  const row = { provider: "exolix", ok: true, amountFrom: "0.5", amountTo: 30, min: null };
  const odd = { max: 1e20, requiresRefundAddress: 1, requiresExternalWallet: "ethereum" };
  const json = { quotes: [{ ...row, ...odd }, null, "busy", { ok: true }] };
  exchanges.behaviour.answers = { "/desktop/swap/quotes": { status: 200, json } };
  const quotes = await request("swap2:quotes", { ...BETWEEN, amount: "0.5", rateType: "float" });
  assert.deepEqual(quotes.ok && quotes.data.quotes, [
    {
      ...{ provider: "exolix", name: "", ok: true, amountFrom: 0.5, amountTo: 30, rate: 0 },
      ...{ rateType: "float", min: 0, max: 1e20, etaMinutes: null, feePct: 0 },
      requiresRefundAddress: true,
    },
  ]);

  exchanges.behaviour.answers = {
    "/desktop/swap/quotes": { status: 200, json: { maintenance: true } },
  };
  const unread = await request("swap2:quotes", { ...BETWEEN, amount: "0.5" });
  assert.equal(!unread.ok && unread.error, "Quote fetch failed");
});

test("an exchange that sends whole pages costs the user no other quote and no time", async () => {
  const refusal = "Min 7 ".repeat(500_000);
  exchanges.behaviour.habits = { exolix: { refusal } };
  const quotes = await request("swap2:quotes", { ...BETWEEN, amount: "0.1" });
  exchanges.behaviour.habits = {};
  const [long, good] = quotes.ok ? quotes.data.quotes : [];
  assert.deepEqual(long && !long.ok && [long.refusal, long.min], ["low", 7]);
  assert.equal(good?.ok, true);

  const error = refusal.slice(0, 250_000);
  exchanges.behaviour.answers = { "/desktop/swap/quotes": { status: 400, json: { error } } };
  const failed = await request("swap2:quotes", { ...BETWEEN, amount: "0.1" });
  assert.equal(!failed.ok && failed.error, describeRefusal("low"));
});

test("makes and follows an order at the chosen exchange", async () => {
  const order = { ...BETWEEN, provider: "changenow", amount: "1000", withdrawalAddress: "ZxOwn" };
  const created = await request("swap2:create", { ...order, side: "receive" });
  assert.ok(created.ok);
  const { id, amountTo } = created.data as SwapOrderReply;
  assert.equal(amountTo, 1000);
  assert.deepEqual(exchanges.requests[0]?.body, {
    ...{ provider: "changenow", coinFrom: "BTC", networkFrom: "BTC", coinTo: "ZANO" },
    ...{ networkTo: "ZANO", amount: "1000", side: "receive", withdrawalAddress: "ZxOwn" },
    ...{ withdrawalExtraId: "", refundAddress: "", refundExtraId: "", rateType: "fixed" },
  });

  exchanges.orders.get(id)!.status = "exchanging";
  const status = { provider: "changenow", id };
  const followed = await request("swap2:status", { ...status, depositHash: " " });
  assert.equal(followed.ok && (followed.data as SwapOrderReply).status, "exchanging");
  assert.deepEqual(exchanges.requests.at(-1)?.query, status);

  exchanges.behaviour.losesReplies = true;
  const lost = await request("swap2:create", order);
  exchanges.behaviour.losesReplies = false;
  assert.equal(!lost.ok && lost.status, 0);
});

test("a bridge that's switched off takes no new orders, but still follows its old ones", async () => {
  setConfig({ qusdBridgeDisabled: true });
  const order = { ...OUT, provider: BRIDGE.id, amount: "20" };
  const created = await request("swap2:create", { ...order, withdrawalAddress: "T" });
  assert.equal(!created.ok && created.error, "DazodadOrozur swaps aren't enabled in this build.");
  assert.deepEqual(await request("swap2:bridgeAssets"), { ok: true, data: { assets: [] } });
  assert.ok((await request("swap2:status", { provider: BRIDGE.id, id: "7" })).ok);
  assert.deepEqual(asked, ["7"]);
  const verdict = { ok: true, data: { ok: false, message: "Too little." } };
  assert.deepEqual(await request("swap2:payPreflight", order), verdict);
  assert.deepEqual(takePaths(), []);
});

test("the bridge's coins have logos if these arrive soon enough", async () => {
  const answer = await request("swap2:bridgeAssets");
  assert.deepEqual(answer.ok && answer.data.assets.map((asset) => asset.icon), [
    "/img/usdt.svg",
    "",
    "",
  ]);
});

test("says what's missing from a request without asking any service", async () => {
  const order = { ...BETWEEN, provider: "exolix", amount: "0", withdrawalAddress: "" };
  const answers = [
    await request("swap2:quotes", { ...BETWEEN, amount: "" }),
    await request("swap2:create", order),
    await request("swap2:payPreflight", order),
    await request("swap2:status", { provider: "exolix", id: "" }),
  ];
  assert.deepEqual(
    answers.map((answer) => !answer.ok && answer.error),
    [
      "Missing required fields for swap quotes",
      "Missing required fields for swap creation",
      "Missing required fields for the payout check",
      "Missing provider or id for swap status",
    ],
  );
  assert.deepEqual(takePaths(), []);
});
