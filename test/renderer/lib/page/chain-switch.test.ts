import assert from "node:assert/strict";
import { test } from "node:test";
import type * as chainSwitchModule from "../../../../app/renderer/lib/page/chain-switch.js";
import type { SwapIntent } from "../../../../app/renderer/lib/page/chain-switch.js";
import { loadModule, openPage, type PageSetting } from "../../../support/renderer.js";

declare const chainSwitch: typeof chainSwitchModule;

async function open(setting?: PageSetting) {
  const page = await openPage("closing-panel/closing-panel.html", setting);
  await loadModule(page, "lib/page/chain-switch.ts", "chainSwitch");
  return page;
}

const intent: SwapIntent = {
  kind: "bridgeDeposit",
  ownAsset: "QUSD:ZANO",
  counterAsset: "USDC:ETH",
  amount: "12.5",
  payoutAddress: "ZxExample",
};

test("an action on another chain carries the way back", async () => {
  const page = await open({ answers: { openChain: { ok: true } } });
  const seen = await page.evaluate(async () => {
    await chainSwitch.switchChainWithIntent("monero", "create");
    return {
      requests,
      storage: { ...localStorage },
      action: chainSwitch.consumeWelcomeIntent("monero"),
      origin: chainSwitch.consumeReturnChain("monero"),
      left: Object.keys(localStorage),
    };
  });
  assert.deepEqual(seen, {
    requests: [["openChain", "monero", null]],
    storage: {
      "qw.pageTransition": "1",
      "qw.welcomeIntent": "monero:create",
      "qw.returnChain": "monero:zano",
    },
    action: "create",
    origin: "zano",
    left: ["qw.pageTransition"],
  });
});

test("an action on the current chain has no way back", async () => {
  const page = await open({ answers: { openChain: { ok: true } } });
  const stored = await page.evaluate(async () => {
    document.documentElement.dataset.chain = "bitcoin";
    await chainSwitch.switchChainWithIntent("bitcoin", "restore");
    return localStorage.getItem("qw.returnChain");
  });
  assert.equal(stored, null);
});

test("reading a saved action removes it, whichever page it is for", async () => {
  const page = await open();
  for (const note of ["bitcoin:create", "monero", ""]) {
    const seen = await page.evaluate((text) => {
      localStorage.setItem("qw.welcomeIntent", text);
      return [chainSwitch.consumeWelcomeIntent("monero"), localStorage.getItem("qw.welcomeIntent")];
    }, note);
    assert.deepEqual(seen, ["", null], note);
  }
});

test("a refused change of page says why, and leaves neither a veil nor notes for the next page", async () => {
  const page = await open({ hasMotion: true });
  const seen = await page.evaluate(async () => {
    const switching = chainSwitch.switchChain("ethereum", "/wallets/main.ethw");
    const isCovered = document.documentElement.className;
    await switching;
    const reason = document.querySelector("#stuckPageDialog[open]")!.textContent;
    await chainSwitch.switchChainWithIntent("monero", "create");
    const { length } = localStorage;
    return { isCovered, reason, left: [document.documentElement.className, length], requests };
  });
  assert.match(seen.reason, /could not be opened.*What went wrong: \S/);
  assert.deepEqual(
    { ...seen, reason: "" },
    {
      isCovered: "pageLeaving",
      reason: "",
      left: ["", 0],
      requests: [
        ["openChain", "ethereum", "/wallets/main.ethw"],
        ["openChain", "monero", null],
      ],
    },
  );
});

test("the veil has the same colour as the window behind it", async () => {
  for (const theme of ["dark", "light"]) {
    const page = await openPage("bitcoin/index.html", { storage: { "qw.theme.pref": theme } });
    const [veil, ground] = await page.evaluate(() =>
      ["::after", null].map(
        (part) => getComputedStyle(document.documentElement, part).backgroundColor,
      ),
    );
    assert.equal(veil, ground, theme);
  }
});

test("a chain takes over a half-filled swap for five minutes", async () => {
  const page = await open({ answers: { openChain: { ok: true } } });
  const readAfter = (ms: number, reader: "ethereum" | "bitcoin") =>
    page.evaluate(
      async (swap, later, chain) => {
        const now = Date.now();
        Date.now = () => now;
        await chainSwitch.switchChainWithSwapIntent("ethereum", swap);
        Date.now = () => now + later;
        const found = chainSwitch.consumeSwapIntent(chain);
        return [found?.amount, localStorage.getItem("qw.swapIntent")];
      },
      intent,
      ms,
      reader,
    );
  assert.deepEqual(await readAfter(299_999, "ethereum"), ["12.5", null]);
  for (const ms of [300_000, -300_000]) {
    assert.deepEqual(await readAfter(ms, "ethereum"), [null, null]);
  }
  assert.deepEqual(await readAfter(0, "bitcoin"), [null, null]);
});

test("changes pages even without page storage", async () => {
  const page = await open({ answers: { openChain: { ok: true } } });
  const seen = await page.evaluate(async () => {
    Object.defineProperty(globalThis, "localStorage", {
      get() {
        throw new Error("Access is denied");
      },
    });
    await chainSwitch.switchChainWithIntent("monero", "create");
    const notes = [
      chainSwitch.consumeWelcomeIntent("monero"),
      chainSwitch.consumeSwapIntent("zano"),
    ];
    return [requests.length, ...notes];
  });
  assert.deepEqual(seen, [1, "", null]);
});
