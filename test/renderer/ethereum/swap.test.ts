/*
 * Runs the page's own swap and payment modules in a browser page against a stubbed engine, and
 * checks what a swap may spend, when a deposit gets paid and how its fate is reported. openSwaps
 * brings the page to an unlocked wallet, and the small helpers then read a holding, judge an
 * order, pay it or answer its confirmation. The engine's canned answers and its list of calls are
 * the shared state of a page: tests change the answers between steps, then look in the calls for
 * what was really sent. A payment has to be started without awaiting it wherever a dialog must be
 * answered, since it settles only after the answer.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { CURATED_TOKENS } from "../../../app/contract/ethereum-tokens.js";
import type {
  EthereumState,
  EthSendPreview,
  TokenBalance,
} from "../../../app/contract/records/ethereum.js";
import type { SwapOrder } from "../../../app/renderer/lib/swap/order/order.js";
import {
  ACCOUNTS,
  openEthereumModules,
  openUnlockedPage,
  PASSWORD,
  WALLET,
} from "../../support/ethereum-page.js";
import { sampleOrder } from "../lib/swap/sample-order.js";
import type * as modules from "./swap-modules.js";

/**
 * Exists only inside the page, under the name that openSwaps passes to openEthereumModules. It can
 * therefore be used only in callbacks that run there.
 */
declare const ether: typeof modules;

/**
 * Stands for the deposit address in orders and plans, and also for the contract address of
 * falseUsdc.
 */
const DEPOSIT = "0x52908400098527886E0F7030069857D2E4169EE7";
const HASH = `0x${"ab".repeat(32)}`;
const GWEI = 10n ** 9n;
const ETHER = 10n ** 18n;

/**
 * 250000000 units at 6 decimals are 250 USDT. The tests rely on the first curated mainnet token
 * being USDT and the second USDC.
 */
const usdt: TokenBalance = { ...CURATED_TOKENS.mainnet[0]!, balanceAtomic: "250000000" };
/** Any contract can claim this symbol. */
const falseUsdc: TokenBalance = {
  ...CURATED_TOKENS.mainnet[1]!,
  address: DEPOSIT,
  custom: true,
  balanceAtomic: "999000000",
};
/**
 * The costs cover the fee alone: 21,000 gas at 20 gwei is 420,000,000,000,000 wei, or 0.00042 ETH.
 * The confirmation adds the amount of 0.5 ETH to that and says 0.50042 ETH.
 */
const plan: EthSendPreview = {
  planId: "plan-1",
  type: "eth",
  to: DEPOSIT,
  amountAtomic: String(ETHER / 2n),
  symbol: "ETH",
  decimals: 18,
  gasLimit: "21000",
  maxFeePerGas: String(20n * GWEI),
  maxPriorityFeePerGas: String(GWEI),
  maxCostWei: "420000000000000",
  expectedCostWei: "230000000000000",
  nonce: 3,
  sweep: false,
  feeReasons: [],
  waitsFor: null,
};
/**
 * The amount is 100.5 USDT at 6 decimals, while the fee fields inherited from the plan stay in
 * ether. That is why the confirmation's total names two currencies.
 */
const usdtPlan: EthSendPreview = {
  ...plan,
  type: "token",
  amountAtomic: "100500000",
  symbol: "USDT",
  decimals: 6,
  token: usdt,
};

/** An account with one ether and 250 USDT. */
async function openSwaps({
  answers = {},
  record = {},
}: { answers?: Record<string, unknown>; record?: Partial<EthereumState> } = {}): Promise<Page> {
  // One fee for every tier, so the expected reserves below don't depend on which tier the code
  // picks.
  const fees = { maxFeePerGas: String(10n * GWEI), maxPriorityFeePerGas: String(GWEI) };
  const tiers = { slow: fees, normal: fees, fast: fees, gasLimitEthTransfer: "21000" };
  // A test's own answers are spread last and so replace these defaults, method by method.
  const page = await openEthereumModules("swap-modules.ts", "ether", {
    config: { spendConfirm: false },
    answers: {
      estimateFee: { ok: true, tiers },
      prepareSend: { ok: true, ...plan },
      send: { ok: true, hash: HASH, maxCostWei: plan.maxCostWei, nonce: 3 },
      ...answers,
    },
  });
  const balance = { wei: String(ETHER), tokens: [usdt, falseUsdc] };
  const state = { status: "running", walletFile: WALLET, network: "mainnet", accountIndex: 0 };
  // The wallet file and password are set before the record is pushed, so that the record reaches a
  // wallet that already counts as unlocked.
  await page.evaluate(
    async (walletFile, password, pushed) => {
      await ether.loadKeptItems();
      ether.initWalletDisplay();
      ether.initBalances();
      ether.initHistory();
      ether.initSend();
      ether.state.currentWalletFile = walletFile;
      ether.setSessionPassword(password);
      engine.push(pushed as never);
      // The password was set directly and not through the unlock form, so the overlay has to be
      // hidden by hand.
      document.getElementById("unlockOverlay")!.classList.add("hidden");
    },
    WALLET,
    PASSWORD,
    { ...state, accounts: ACCOUNTS, balance, ...record },
  );
  return page;
}

/**
 * The pair goes into both the order and its deposit, which would otherwise keep the sample's coins
 * and disagree with the order.
 */
function makeOrder(coin: string, amount: string): SwapOrder {
  const pair = { coinFrom: coin, networkFrom: "ETH", coinTo: "QUSD", networkTo: "ZANO" };
  const order = sampleOrder({ ...pair, startedAt: Date.now() });
  return { ...order, deposit: { ...order.deposit!, ...pair, address: DEPOSIT, amount } };
}

/**
 * BigInts inside an object can't cross from the page to the test, so the amounts travel as decimal
 * strings.
 */
const getHolding = (page: Page, coinFrom: string) =>
  page.evaluate((coin) => {
    const holding = ether.swapWallet.getHolding({ coinFrom: coin, networkFrom: "ETH" });
    // An absent holding is returned as it is, so a test can insist on null.
    if (!holding) return holding;
    const { maxAtomic, sureAtomic, ...rest } = holding;
    return {
      ...rest,
      maxAtomic: String(maxAtomic),
      ...(sureAtomic !== undefined && { sureAtomic: String(sureAtomic) }),
    };
  }, coinFrom);

/**
 * Takes the wallet's snapshot at the time of the call, so the same order can be judged again after
 * a push.
 */
const judge = (page: Page, order: SwapOrder) =>
  page.evaluate(
    (asked) => ether.depositPayability(asked, ether.depositPayer.getWallet()).code,
    order,
  );

/** Returns the transaction's id, "backed out", or the error's message. */
const pay = (page: Page, order: SwapOrder) =>
  page.evaluate(async (asked) => {
    // The assets come from the current wallet too, so the deposit is matched with what the account
    // holds now.
    const { getWallet, prepare, send } = ether.depositPayer;
    const deposit = ether.depositInstructions(asked, getWallet().assets);
    try {
      // The promise stays open while the user has dialogs to answer. A falsy result means that the
      // payment was given up, and then nothing is passed to send.
      const prepared = await prepare(deposit, asked, () => null);
      return prepared ? await send(prepared) : "backed out";
    } catch (error) {
      // A thrown error becomes plain text, which a test can match like the other outcomes.
      return (error as Error).message;
    }
  }, order);

/**
 * An entry of the engine's list is the method's name followed by its arguments.
 */
const calls = (page: Page, method: string) =>
  page.evaluate((name) => engine.calls.filter(([called]) => called === name), method);

/**
 * The text is read before the click, while the dialog is still open. It is textContent, which puts
 * nothing between neighbouring elements, hence patterns such as "fee0.00023 ETH".
 */
const answerConfirmation = async (page: Page, answer: "pay" | "cancel") => {
  const dialog = (await page.waitForSelector("#extPayConfirmDialog[open]"))!;
  const text = await dialog.evaluate((element) => element.textContent);
  await page.click(`#extPayConfirmDialog [value="${answer}"]`);
  return text;
};

test("offers ether less the fee, and only the tokens that the wallet knows", async () => {
  const page = await openSwaps();
  const held = { holdsNone: false, hasOtherAccounts: true };
  const ethHeld = { ticker: "ETH", decimals: 18, balanceText: "1 ETH", ...held };
  // Before the fees are known the whole balance is offered, and feePending says that this will
  // still change.
  assert.deepEqual(await getHolding(page, "ETH"), {
    ...ethHeld,
    maxAtomic: String(ETHER),
    sureAtomic: String(ETHER),
    feeReserved: false,
    feePending: true,
  });
  // With 10 gwei in each tier, the reserve for a new address is 2 × 210,000 × 10 gwei = 0.0042
  // ETH, which leaves 0.9958 ETH. The sure amount reserves 2 × 410,000 × 10 gwei = 0.0082 ETH and
  // leaves 0.9918 ETH.
  await page.evaluate(() => ether.refreshFeeTiers());
  assert.deepEqual(await getHolding(page, "ETH"), {
    ...ethHeld,
    // For a payment to a new address.
    maxAtomic: String(ETHER - 2n * 210_000n * 10n * GWEI),
    // For a payment of the USDT.
    sureAtomic: String(ETHER - 2n * (210_000n + 200_000n) * 10n * GWEI),
    feeReserved: true,
    feePending: false,
  });
  const usdtHeld = {
    ticker: "USDT",
    decimals: 6,
    balanceText: "250 USDT",
    maxAtomic: "250000000",
    ...held,
  };
  assert.deepEqual(await getHolding(page, "USDT"), { ...usdtHeld, feeNote: "" });
  // falseUsdc has the right symbol but another contract address, so matching by symbol alone would
  // offer its 999 units here.
  assert.equal(await getHolding(page, "USDC"), null, "a token of that name was taken for it");

  // The same reserve as above. The spendable ether is 5 wei more than that, so exactly 5 can be
  // offered although the full balance is still one ether.
  const reserve = 2n * 210_000n * 10n * GWEI;
  await page.evaluate((balance) => engine.push({ balance }), {
    wei: String(ETHER),
    spendableWei: String(reserve + 5n),
    tokens: [{ ...usdt, spendableAtomic: "7000000" }],
  });
  const [ethLeft, usdtLeft] = [await getHolding(page, "ETH"), await getHolding(page, "USDT")];
  assert.deepEqual([ethLeft?.maxAtomic, usdtLeft?.maxAtomic], ["5", "7000000"], "pending payments");

  await page.evaluate((token) => {
    engine.push({ balance: { wei: "0", tokens: [token] } });
  }, usdt);
  // Enough even if the fee rises before the ether arrives.
  const feeNote = "You need about 0.004 more ETH in this wallet to pay the network fee.";
  assert.deepEqual(await getHolding(page, "USDT"), { ...usdtHeld, feeNote });
  // Unlike the zero balance just before, null means that nothing has been read yet, so there is no
  // holding to describe.
  await page.evaluate(() => engine.push({ balance: null }));
  assert.equal(await getHolding(page, "ETH"), null, "an unknown balance was taken for none");
});

test("a hidden token can pay a swap", async () => {
  const tokens = [{ ...usdt, hidden: true as const }];
  // The record is spread after the default balance in openSwaps, so this one replaces it and the
  // account has no visible token.
  const page = await openSwaps({ record: { balance: { wei: String(ETHER), tokens } } });
  assert.equal((await getHolding(page, "USDT"))?.balanceText, "250 USDT");
  assert.equal(await judge(page, makeOrder("USDT", "100.5")), "payable");
});

test("a payout goes to the active account", async () => {
  const page = await openSwaps();
  const seen = await page.evaluate(() => {
    const addresses: string[] = [];
    // The address is read inside the listener, which shows that it is already up to date when
    // listeners are told.
    ether.swapWallet.onChange(() => addresses.push(ether.swapWallet.getAddress()));
    engine.push({ accountIndex: 1 });
    // Both the file and the password are cleared, as for a closed wallet. No payout address may
    // remain then.
    ether.state.currentWalletFile = "";
    ether.setSessionPassword();
    // A step may notify more than once. The set drops repeats and keeps the order of first
    // appearance.
    return [...new Set(addresses)];
  });
  assert.deepEqual(seen, [ACCOUNTS[1]!.address, ""]);
});

test("pays a deposit as its confirmation says", async () => {
  const cases: [order: SwapOrder, plan: EthSendPreview, tokenAddress: string, said: RegExp][] = [
    [
      makeOrder("ETH", "0.5"),
      plan,
      "",
      /0\.5 ETH.*Likely network fee0\.00023 ETH.*Max network fee0\.00042 ETH.*0\.50042 ETH/,
    ],
    [makeOrder("USDT", "100.5"), usdtPlan, usdt.address, /100\.5 USDT \+ 0\.00042 ETH/],
  ];
  // A new page for each case, so that its list of calls starts empty and the exact comparisons
  // below hold.
  for (const [order, answered, tokenAddress, said] of cases) {
    const page = await openSwaps({ answers: { prepareSend: { ok: true, ...answered } } });
    assert.equal(await judge(page, order), "payable");
    // A held method gets no reply until engine.answer names it. This keeps the payment under way
    // long enough to see its status dialog.
    await page.evaluate(() => engine.held.push("send"));
    const paid = pay(page, order);
    assert.match(await answerConfirmation(page, "pay"), said);
    assert.ok(await page.waitForSelector("#sendStatusDialog[open]"), "the page can be left");
    await page.evaluate(() => engine.answer("send"));
    assert.equal(await paid, HASH);
    assert.equal(await page.$("#sendStatusDialog[open]"), null);
    const request = { toAddress: DEPOSIT, amountAtomic: answered.amountAtomic, tier: "normal" };
    // Strict comparison tells a missing key from an undefined one, so tokenAddress is added only
    // for the token.
    const asked = tokenAddress ? { ...request, tokenAddress } : request;
    assert.deepEqual(await calls(page, "prepareSend"), [["prepareSend", asked]]);
    // Only the plan's id goes to send. The recipient and amount can't be changed after the
    // confirmation.
    assert.deepEqual(await calls(page, "send"), [["send", { planId: "plan-1" }]]);
  }
});

test("warns before a deposit that a node that is out of date may not pass it on", async () => {
  // The node has been out of date for one hour.
  const page = await openSwaps({ record: { outdatedSince: Date.now() - 3_600_000 } });
  const paid = pay(page, makeOrder("ETH", "0.5"));
  const warning = /node is out of date.* may not go out.* swap may have expired by then/;
  assert.match(await answerConfirmation(page, "cancel"), warning);
  assert.equal(await paid, "backed out");
});

test("sends nothing without every confirmation, nor with a plan that differs from the order", async () => {
  const order = makeOrder("ETH", "0.5");
  // A fee of 9 wei over a limit of 5 gives the plan a reason for a second confirmation, which
  // comes after the deposit's own.
  const feeReasons = [{ code: "fee-total-high", feeWei: "9", limitWei: "5" }];
  const unusual = { ...plan, feeReasons, waitsFor: "payment of 2 ETH" };
  const page = await openSwaps({ answers: { prepareSend: { ok: true, ...unusual } } });
  let paid = pay(page, order);
  assert.match(
    await answerConfirmation(page, "cancel"),
    /This deposit has to wait for your earlier payment of 2 ETH, .* order may have expired/,
  );
  assert.equal(await paid, "backed out");

  paid = pay(page, order);
  await answerConfirmation(page, "pay");
  await page.waitForSelector("#feeConfirmDialog[open]");
  // Escape counts as a refusal, even though the deposit itself was confirmed a moment ago.
  await page.keyboard.press("Escape");
  assert.equal(await paid, "backed out", "the unusual fee");

  // Changes the canned answer on the open page, so the calls of all attempts add up for the last
  // check. The void keeps the callback from returning the answer.
  const answerPlan = (change: Partial<EthSendPreview>) =>
    page.evaluate((answer) => void (engine.answers.prepareSend = answer), { ...plan, ...change });
  await answerPlan({});
  paid = pay(page, order);
  await page.waitForSelector("#extPayConfirmDialog[open]");
  // The session's password goes while the dialog is open, so the click on "pay" comes from a
  // wallet that is no longer unlocked.
  await page.evaluate(() => ether.setSessionPassword());
  await answerConfirmation(page, "pay");
  assert.equal(await paid, "backed out", "a locked wallet");

  // The plan pays another address than the order's. No dialog is answered here, so the mismatch
  // has to be found before the user is asked.
  await answerPlan({ to: ACCOUNTS[0]!.address });
  assert.match(await pay(page, order), /prepared a different payment/);
  // Covers all four attempts above, since they share a page.
  assert.deepEqual(await calls(page, "send"), []);
});

test("offers no payment on a test network, or before the account's balance is known", async () => {
  const [inEther, inUsdt] = [makeOrder("ETH", "0.5"), makeOrder("USDT", "100.5")];
  const page = await openSwaps({ record: { network: "sepolia" } });
  assert.deepEqual([await judge(page, inEther), await getHolding(page, "ETH")], ["asset", null]);
  await page.evaluate(() => engine.push({ network: "mainnet", balance: null }));
  // The order's token is now missing from the list. While the balance is unknown, that has to read
  // as "not yet" and not as an asset that the wallet can't pay with.
  await page.evaluate(() => (ether.state.tokens = []));
  assert.equal(await judge(page, inUsdt), "asset-pending");
});

test("a swap from another page replaces a finished one on the card, but not an open one", async () => {
  // Left in storage before the page loads, as another page would leave it.
  const intent = {
    kind: "bridgeDeposit",
    chain: "ethereum",
    ts: Date.now(),
    ownAsset: "USDT:ETH",
    counterAsset: "QUSD:ZANO",
    amount: "25",
    payoutAddress: "ZxPayout",
  };
  // The selector tells which one holds the card: an amount field for a new swap, or the start-over
  // button for the kept order.
  const cases = [
    ["success", "#extFromAmount"],
    ["confirming", "#btnExtSwapStartOver"],
  ] as const;
  for (const [status, expected] of cases) {
    const order = { ...makeOrder("ETH", "0.5"), status };
    const entry = { id: "cross:a1", kind: "cross", orderId: "a1", status, envelope: order };
    // The kept value is itself JSON text. Its onCard names the entry that the card showed last.
    const kept = JSON.stringify({ entries: [entry], onCard: entry.id });
    const page = await openUnlockedPage(
      {},
      {
        storage: { "qw.swapIntent": JSON.stringify(intent) },
        answers: {
          keptRead: { zuderud_eviduv_ethereum_swaps: kept },
          walletsIsOwnAddress: true,
        },
      },
    );
    await page.waitForSelector(`#swapView:not(.hidden) ${expected}`);
    // The intent fills the form only where the old swap was finished, so the remaining checks
    // apply to that case alone.
    if (status !== "success") continue;
    // The field can be there before its value is, so the amount is waited for.
    await page.waitForFunction(
      () => document.querySelector<HTMLInputElement>("#extFromAmount")!.value === "25",
    );
    const payout = await page.$eval(
      "#extDestAddressInput",
      (field) => (field as HTMLInputElement).value,
    );
    assert.equal(payout, "ZxPayout");
    assert.ok(await page.$('[data-rate-type="float"][aria-pressed="true"]'), "no bridge quotes it");
  }
});

test("a deposit only counts as failed if the exchange certainly didn't get it, and as sent if the network has it", async () => {
  const page = await openSwaps();
  // Each case is a history row, the trouble expected for HASH and its confirmations. With sentAs,
  // a row under 0xdd still speaks for HASH; without it, as in the last case, it says nothing about
  // the deposit and both results are null.
  const cases = [
    [{ hash: HASH, status: "failed" }, "failed", 3],
    [{ hash: HASH, status: "replaced" }, null, 3],
    [{ hash: HASH, status: "pending" }, null, 3],
    [{ hash: HASH, status: "pending", broadcastUnconfirmed: true }, "unconfirmed", 3],
    [{ hash: HASH, status: "unsent" }, "unconfirmed", 3],
    [{ hash: HASH, status: "stopped" }, "unconfirmed", 3],
    [{ hash: "0xdd", sentAs: HASH, status: "confirmed" }, null, 3],
    [{ hash: "0xdd", sentAs: HASH, status: "failed" }, "failed", 3],
    [{ hash: "0xdd", status: "failed" }, null, null],
  ] as const;
  for (const [row, ...expected] of cases) {
    const told = await page.evaluate(
      async (hash, given) => {
        ether.state.history = [{ ...given, confirmations: 3 } as never];
        const { findTrouble, getConfirmations } = ether.depositPayer;
        // The null stands for "no trouble", so that an undefined result compares equal to the
        // table's entry.
        return [findTrouble!(hash) ?? null, await getConfirmations(hash)];
      },
      HASH,
      row,
    );
    assert.deepEqual(told, expected);
  }
});
