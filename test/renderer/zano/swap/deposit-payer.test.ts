/*
 * Checks how a swap's deposit is paid from the open wallet, from the first checks through the
 * user's confirmation to the transfer request. The real modules run in a browser page, while the
 * globals `zano` and `program` stand in for the app's bridge and the wallet program. A payment
 * waits for its dialogs, so a test starts it without awaiting it, answers the dialogs and then
 * awaits the result. The last tests cover what the same wallet tells the swap form about balances,
 * fees and the ZANO that should stay behind.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { SEND_OUTCOME_UNKNOWN_TOKEN } from "../../../../app/contract/error-marks.js";
import { NATIVE_PROVIDER_ID } from "../../../../app/contract/native-provider.js";
import type { PayVerdict } from "../../../../app/contract/records/swap.js";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import type { SwapOrder } from "../../../../app/renderer/lib/swap/order/order.js";
import type { SwapAsset } from "../../../../app/renderer/lib/swap/swap-assets.js";
import { formatAddress } from "../../../../peers/zano-address.js";
import { loadModule, openPage } from "../../../support/renderer.js";
import { ZANO_MARKUP } from "../../../support/zano-markup.js";
import { PAYOUT, sampleOrder } from "../../lib/swap/sample-order.js";
import type * as fixture from "../fixture/swaps.js";

/**
 * Only a type for the compiler: the value exists in the page once `loadModule` has put it there,
 * so it can be used only inside `page.evaluate`.
 */
declare const swaps: typeof fixture;
/** The wallet program's answers by method; a string is an error. */
declare const program: Record<string, unknown>;

const own = formatAddress(Buffer.alloc(64, 1));
const deposit = formatAddress(Buffer.alloc(64, 2), "0123456789abcdef");
/**
 * Made from the same 64 bytes as `deposit` but without the id, so it is what splitting that
 * address returns.
 */
const standard = formatAddress(Buffer.alloc(64, 2));
const TX_ID = "ab".repeat(32);

/**
 * Amounts are strings in the smallest unit. Without a third argument the whole balance is
 * unlocked.
 */
const balance = (asset_id: string, total: string, unlocked = total) => ({
  asset_info: { asset_id },
  total,
  unlocked,
});

interface Setting {
  balances?: ReturnType<typeof balance>[];
  spendConfirm?: boolean;
  verdict?: PayVerdict;
}

/** An unlocked wallet with 5 ZANO, 4 of them spendable, and 250 qUSD. */
async function openSwaps({
  balances = [
    balance(ZANO_ASSET_ID, "5000000000000", "4000000000000"),
    balance(QUSD_ASSET_ID, "2500000"),
  ],
  spendConfirm = false,
  verdict = { ok: true },
}: Setting = {}): Promise<Page> {
  const page = await openPage("showcase/showcase.html");
  await page.evaluate(
    (html, own, standard, given, txId) => {
      document.body.innerHTML = html;
      // The markup starts with the unlock screen on top, which would catch the clicks meant for
      // the dialogs.
      document.getElementById("unlockOverlay")!.classList.add("hidden");
      // These globals are set before the module is loaded, so that its code finds them from the
      // start.
      Object.assign(globalThis, {
        program: {
          getaddress: { address: own },
          split_integrated_address: { standard_address: standard },
          getbalance: { balances: given.balances },
          assets_whitelist_get: {},
          assets_whitelist_add: {},
          transfer: { tx_details: { id: txId } },
        },
        zano: {
          simplewalletState: async () => ({ status: "running" }),
          walletCheckNode: async () => {},
          onConfigChange() {},
          configGet: async () => ({ spendConfirm: given.spendConfirm }),
          keptRead: async () => ({}),
          keptWrite: async () => {},
          async swap2PayPreflight(request: object) {
            requests.push(["preflight", request]);
            // Two results in one: the outer `ok` says that the call went through, the inner
            // verdict whether the payment may go ahead.
            return { ok: true, data: given.verdict };
          },
          async walletRpc({ method, params }: { method: string; params: object }) {
            requests.push([method, params]);
            // A method without an entry fails with "refused", so a request that no test expects
            // doesn't pass as a success.
            const answer = program[method] ?? "refused";
            if (typeof answer === "string") return { ok: false, error: answer };
            return { ok: true, data: { result: answer } };
          },
        },
      });
    },
    ZANO_MARKUP,
    own,
    standard,
    { balances, spendConfirm, verdict },
    TX_ID,
  );
  await loadModule(page, path.resolve("test/renderer/zano/fixture/swaps.ts"), "swaps");
  // The balance comes last, because it belongs to the wallet file and the session set just before.
  await page.evaluate(async () => {
    await swaps.loadKeptItems();
    swaps.state.currentWalletFile = "/w/a.zan";
    swaps.setSessionPassword("secret");
    await swaps.refreshBalance();
  });
  return page;
}

function makeOrder(coin: string, amount: string, provider = "exolix"): SwapOrder {
  const pair = { coinFrom: coin, networkFrom: "ZANO", coinTo: "BTC", networkTo: "BTC" };
  const order = sampleOrder({ ...pair, provider, startedAt: Date.now() });
  // The sample's deposit is overwritten with the coin, address and amount of the test, so that the
  // payer sees the same pair in the order and in its deposit.
  return { ...order, deposit: { ...order.deposit!, ...pair, address: deposit, amount } };
}

/** Returns the transaction's id, "backed out", or the error's message. */
const pay = (page: Page, order: SwapOrder) =>
  page.evaluate(async (asked) => {
    const { getWallet, prepare, send, describeFailure } = swaps.depositPayer;
    const deposit = swaps.depositInstructions(asked, getWallet().assets);
    try {
      // `prepare` does the checks and asks the user; an empty result means that the user declined,
      // and then `send` is never called.
      const prepared = await prepare(deposit, asked, () => null);
      return prepared ? await send(prepared) : "backed out";
    } catch (error) {
      // Turns the error into its text inside the page, so that a test can compare refusals and
      // transaction ids alike.
      return describeFailure!(error).text;
    }
  }, order);

/** Accepts or cancels the confirmation, and returns its text. */
async function confirm(page: Page, answer = "pay"): Promise<string> {
  const dialog = (await page.waitForSelector("#extPayConfirmDialog[open]"))!;
  // The text is read before the click, which closes the dialog.
  const text = await dialog.evaluate((element) => element.textContent);
  await page.click(`#extPayConfirmDialog [value="${answer}"]`);
  return text;
}

/**
 * `splice(0)` empties the whole list, including requests for other methods. A second call
 * therefore sees only what came after the first.
 */
const takeRequests = (page: Page, name: string) =>
  page.evaluate(
    (method) =>
      requests.splice(0).flatMap(([called, params]) => (called === method ? [params] : [])),
    name,
  );

test("pays a deposit exactly as confirmed", async () => {
  // 12.5 qUSD are 125000 units, as it has four decimals; 1 ZANO has twelve. The fee of 10000000000
  // units is 0.01 ZANO: it is listed beside an amount in qUSD, but added to one in ZANO, which
  // makes 1.01.
  const cases = [
    ["QUSD", "12.5", "125000", QUSD_ASSET_ID, "12.5 qUSD + 0.01 ZANO"],
    ["ZANO", "1", "1000000000000", ZANO_ASSET_ID, "1.01 ZANO"],
  ] as const;
  for (const [coin, amount, atomic, asset_id, total] of cases) {
    const page = await openSwaps();
    const paid = pay(page, makeOrder(coin, amount));
    const said = await confirm(page);
    assert.ok(said.includes(total) && said.includes(deposit), said);
    assert.equal(await paid, TX_ID);
    // The list has a single entry, so the deposit was requested exactly once.
    assert.deepEqual(await takeRequests(page, "transfer"), [
      {
        destinations: [{ address: deposit, amount: atomic, asset_id }],
        fee: "10000000000",
        mixin: 15,
        hide_receiver: true,
        push_payer: false,
      },
    ]);
    // After a payment the flag must be cleared, or the next one would be refused as still being
    // sent.
    const isLeft = await page.evaluate(() => [
      swaps.state.sendInProgress,
      document.querySelector("dialog[open]") !== null,
    ]);
    assert.deepEqual(isLeft, [false, false]);
  }
});

test("never asks the wallet for a deposit that it can't cover or that the user declined", async () => {
  // 0.005 ZANO and 10 qUSD. The first order, 12.5, exceeds the qUSD; the second, 9, is covered,
  // and fails only because the ZANO is less than the fee of 0.01.
  const poor = [balance(ZANO_ASSET_ID, "5000000000"), balance(QUSD_ASSET_ID, "100000")];
  const page = await openSwaps({ balances: poor });
  assert.match(await pay(page, makeOrder("QUSD", "12.5")), /^Not enough unlocked qUSD/);
  assert.match(
    await pay(page, makeOrder("QUSD", "9")),
    /^Every payment costs 0\.01 ZANO, and this wallet has 0\.005 ZANO/,
  );

  // With `spendConfirm` there are two dialogs, and the user can decline at either: first at the
  // confirmation, then at the password.
  const rich = await openSwaps({ spendConfirm: true });
  let paid = pay(rich, makeOrder("QUSD", "12.5"));
  await confirm(rich, "cancel");
  assert.equal(await paid, "backed out");
  paid = pay(rich, makeOrder("QUSD", "12.5"));
  await confirm(rich);
  await rich.waitForSelector("#pwdConfirmDialog[open]");
  await rich.keyboard.press("Escape");
  assert.equal(await paid, "backed out");
  assert.deepEqual(await takeRequests(rich, "transfer"), []);
});

test("a lost answer is not a refusal, and the next payment to that address warns of it", async () => {
  const page = await openSwaps();
  await page.evaluate((token) => {
    // A string is an error, and the token in it marks an outcome that nobody knows: the transfer
    // may have gone out although no answer came.
    program.transfer = `${token} timeout`;
  }, SEND_OUTCOME_UNKNOWN_TOKEN);
  const order = makeOrder("QUSD", "12.5");
  let paid = pay(page, order);
  await confirm(page);
  assert.match(await paid, /did not confirm this payment, so it may have been sent/);

  // Another id makes this a different order. The warning must appear all the same, since it
  // depends on the address.
  paid = pay(page, { ...order, txId: "a2" });
  assert.match(await confirm(page, "cancel"), /earlier payment of 12\.5 qUSD .* may already/);
  assert.equal(await paid, "backed out");
});

test("asks the bridge what it pays out now, and leaves a lower price to the user", async () => {
  const order = makeOrder("QUSD", "12.5", NATIVE_PROVIDER_ID);
  order.asked = {
    side: "send",
    amount: "12.5",
    depositAmount: "12.5",
    payoutAmount: "0.0002",
    rateType: "float",
    payoutAddress: PAYOUT,
    payoutExtraId: "",
  };
  // Kept equal to the payout in `asked`, so that the order states one price throughout.
  order.envelope.amountTo = 0.0002;
  // Only the refusal that can't be retried advises to start over; "No price." may pass, so the
  // order remains usable.
  const refusals: [PayVerdict, string][] = [
    [
      { ok: false, message: "Too little." },
      "Not sent. Too little. Start over to change the amount.",
    ],
    [{ ok: false, message: "No price.", retryable: true }, "Not sent. No price."],
  ];
  for (const [verdict, expected] of refusals) {
    const page = await openSwaps({ verdict });
    assert.equal(await pay(page, order), expected);
    const { coinFrom, networkFrom, coinTo, networkTo } = order;
    const asked = { provider: NATIVE_PROVIDER_ID, coinFrom, networkFrom, coinTo, networkTo };
    // The bridge is asked once, with the amount of the deposit, before any dialog opens.
    assert.deepEqual(await takeRequests(page, "preflight"), [{ ...asked, amount: "12.5" }]);
  }

  // Without an estimate the confirmation shows the order's own 0.0002 BTC. An estimate of 0.00015
  // replaces it and has to be pointed out as lower.
  const prices: [PayVerdict, string][] = [
    [{ ok: true }, "≈ 0.0002 BTC"],
    [{ ok: true, estimatedOutput: 0.00015 }, "≈ 0.00015 BTC"],
  ];
  for (const [verdict, receives] of prices) {
    const page = await openSwaps({ verdict });
    const paid = pay(page, order);
    const said = await confirm(page, "cancel");
    assert.ok(said.includes(receives), said);
    // Tests both directions: the warning must also be absent when the price hasn't dropped.
    assert.equal(said.includes("less than the 0.0002 BTC"), receives === "≈ 0.00015 BTC");
    assert.equal(await paid, "backed out");
  }
});

test("a payment that began during the bridge's check comes first", async () => {
  const page = await openSwaps();
  await page.evaluate(() => {
    const swap2PayPreflight = async () => {
      // The other payment begins while the check is awaited, so looking at the flag only before
      // the check would miss it.
      swaps.state.sendInProgress = true;
      return { ok: true, data: { ok: true } };
    };
    Object.assign(zano, { swap2PayPreflight });
  });
  const answer = await pay(page, makeOrder("QUSD", "12.5", NATIVE_PROVIDER_ID));
  assert.match(answer, /^A payment is still being sent/);
});

test("tells the form what the wallet can send, and that the fee takes ZANO", async () => {
  const describe = (page: Page, coin: string, network = "ZANO") =>
    page.evaluate(
      (coinFrom, networkFrom) => {
        const holding = swaps.swapWallet.getHolding({ coinFrom, networkFrom });
        // The amount becomes a string because a bigint within an array can't be returned from the
        // page.
        return holding && [holding.balanceText, String(holding.maxAtomic), holding.feeNote];
      },
      coin,
      network,
    );
  const page = await openSwaps();
  // All 4 unlocked ZANO are shown, but the most that can be sent is 3.99, as the fee comes from
  // the same balance. For qUSD nothing is deducted.
  assert.deepEqual(await describe(page, "ZANO"), ["4 ZANO", "3990000000000", ""]);
  assert.deepEqual(await describe(page, "QUSD"), ["250 qUSD", "2500000", ""]);
  // A coin on the ZANO network that the wallet lacks is a holding of zero; a coin of another
  // network is no holding at all.
  assert.deepEqual(await describe(page, "BTCX"), ["0 BTCX", "0", ""]);
  assert.equal(await describe(page, "BTC", "BTC"), null);

  // The balances are known here and contain no ZANO, so the qUSD can be counted but not sent
  // without the fee.
  const poor = await openSwaps({ balances: [balance(QUSD_ASSET_ID, "100000")] });
  const note = "You need 0.01 ZANO in this wallet to pay the network fee.";
  assert.deepEqual(await describe(poor, "QUSD"), ["10 qUSD", "100000", note]);
  await poor.evaluate(() => swaps.state.balancesById.clear());
  assert.equal(await describe(poor, "QUSD"), null, "an unknown balance was taken for none");
});

test("tells only the owner of a wallet without ZANO that qUSD needs some", async () => {
  const advise = (page: Page, assetId = QUSD_ASSET_ID) =>
    page.evaluate((id) => swaps.swapWallet.describeArrival!({ assetId: id } as SwapAsset), assetId);
  // One unit less than the fee of 10000000000, the closest case in which a later payment is
  // impossible.
  const poor = await openSwaps({ balances: [balance(ZANO_ASSET_ID, "9999999999")] });
  const advice = "To send qUSD later, this wallet also needs a little ZANO.";
  assert.deepEqual([await advise(poor), await advise(poor, ZANO_ASSET_ID)], [advice, ""]);
  await poor.evaluate(() => swaps.state.balancesById.clear());
  assert.equal(await advise(poor), "", "an unknown balance was taken for none");
  assert.equal(await advise(await openSwaps()), "");
});

test("warns of a swap that leaves no ZANO for the assets that the wallet has, or gets", async () => {
  const page = await openSwaps({ balances: [balance(ZANO_ASSET_ID, "4000000000000")] });
  // Without `assetId` the coin received has no ZANO asset, as with bitcoin.
  const warn = (send: string, assetId?: string) =>
    page.evaluate(
      (amount, zano, to) => {
        const pair = [zano, to].map((id) => ({ assetId: id }) as SwapAsset);
        return swaps.swapWallet.describeRest!({ from: pair[0]!, to: pair[1]! }, amount);
      },
      send,
      ZANO_ASSET_ID,
      assetId,
    );
  // Of 4 ZANO, sending 3.99 plus the fee of 0.01 leaves nothing to pay for moving the qUSD.
  // Sending 3.98 leaves 0.01, exactly one more fee, so there is no warning.
  assert.equal(await warn("3.99", QUSD_ASSET_ID), "Your qUSD can't be sent without ZANO.");
  assert.equal(await warn("3.98", QUSD_ASSET_ID), "");
  assert.equal(await warn("", QUSD_ASSET_ID), "");
  // For bitcoin, which goes to another wallet, nothing stays behind.
  assert.equal(await warn("3.99"), "");

  const findMax = (assetId: string) =>
    page.evaluate((to) => {
      const zano = { coinFrom: "ZANO", networkFrom: "ZANO" };
      return String(swaps.swapWallet.getHolding(zano, { assetId: to } as SwapAsset)!.sureAtomic);
    }, assetId);
  // The same reserve applies to the suggested maximum: 4 less two fees is 3.98 if qUSD comes in,
  // and 4 less one fee is 3.99 otherwise.
  assert.deepEqual(
    [await findMax(QUSD_ASSET_ID), await findMax("")],
    ["3980000000000", "3990000000000"],
  );
});
