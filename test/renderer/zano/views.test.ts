/*
 * Tests how the Zano page switches views and decides which controls are usable, in a browser page
 * with reduced markup. open() replaces the page's body and then loads the module as the global
 * views. Enabling rests on two independent states, the wallet's readiness and the page being busy,
 * which the later tests combine in different orders. Results are collected inside the page and
 * compared in Node.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as pageModule from "../../../app/renderer/zano/views.js";
import { loadModule, openPage, type PageSetting } from "../../support/renderer.js";

declare const views: typeof pageModule;

/**
 * The 60-second entrance is still running whenever a test looks, so getAnimations can find it.
 * data-busy-disable marks the controls that wait while the page is busy.
 */
const MARKUP = `
  <style>.view { animation: arrive 60s }  @keyframes arrive { from { opacity: 0 } }</style>
  <button id="navWallet" class="navItem"></button><button id="navSwap" class="navItem"></button>
  <button id="navSettings" class="navItem"></button>
  <button id="btnOpenSend" class="navItem"></button><button id="btnOpenReceive" class="navItem"></button>
  <button id="btnWalletSend"></button><button id="btnWalletReceive"></button>
  <button id="btnRefreshHistory" data-busy-disable></button>
  <button id="btnStartWallet"></button><button id="btnStopWallet"></button>
  <p id="sidebarStatus"></p><p id="sidebarSyncBar"></p><button id="sidebarSwitchNode"></button>
  <input id="amount" data-busy-disable>
  ${["wallet", "send", "receive", "swap", "settings", "welcome", "addWallet", "restoreWallet"]
    .map((key) => `<section id="${key}View" class="view hidden"></section>`)
    .join("")}
  <p id="currentWalletPathDisplay"></p>
  <button class="settingsTab" data-tab="wallet"></button>
  <button class="settingsTab" data-tab="log"></button>
  <div class="settingsTabPanel" data-tab="wallet"></div>
  <div class="settingsTabPanel" data-tab="log"></div>`;

/**
 * The markup goes in before the module loads, so its elements are there even for code that runs on
 * loading.
 */
async function open(setting?: PageSetting) {
  const page = await openPage("start/get-started.html", setting);
  await page.evaluate((html) => {
    document.body.innerHTML = html;
  }, MARKUP);
  await loadModule(page, "zano/views.ts", "views");
  return page;
}

test("one view shows at a time, with its navigation item", async () => {
  const page = await open();
  const seen = await page.evaluate(() => {
    const heard: string[] = [];
    // This listener throws first, and the one registered after it must still hear of each view.
    views.onViewShown(() => {
      throw new Error("The launcher is broken");
    });
    views.onViewShown((view) => heard.push(view));
    const ids = (selector: string) =>
      [...document.querySelectorAll(selector)].map(({ id }) => id).join(" ");
    // Joining the IDs of all visible views would reveal a second one left open. addWallet has no
    // navigation item, so its middle entry is empty.
    const shown = (["welcome", "send", "addWallet"] as const).map((view) => {
      views.switchView(view);
      return [
        ids(".view:not(.hidden)"),
        ids("[aria-current=page]"),
        document.body.classList.contains("welcomeMode"),
      ];
    });
    return { heard, shown };
  });
  assert.deepEqual(seen, {
    heard: ["welcome", "send", "addWallet"],
    shown: [
      ["welcomeView", "navWallet", true],
      ["sendView", "btnOpenSend", false],
      ["addWalletView", "", true],
    ],
  });
});

test("a view plays its entrance each time it comes back, and only then", async () => {
  const page = await open({ hasMotion: true });
  const isSameArrival = await page.evaluate(() => {
    // A restarted entrance is a new Animation object, so comparing identity tells whether it
    // played again.
    const arrival = () => document.getElementById("walletView")!.getAnimations()[0];
    views.switchView("wallet");
    const first = arrival();
    // Showing the current view again must not restart its entrance.
    views.switchView("wallet");
    const stayed = arrival() === first;
    // Hiding the view ends its animation, which is why returning creates a different one.
    views.switchView("send");
    const isGone = arrival() === undefined;
    views.switchView("wallet");
    return [stayed, isGone, arrival() === first];
  });
  assert.deepEqual(isSameArrival, [true, true, false]);
});

test("Settings show the wallet file, or a dash", async () => {
  // The path is trimmed, and an empty setting or no configuration at all gives a dash with no
  // title.
  const cases: [answers: Record<string, unknown>, text: string, title: string][] = [
    [
      { configGet: { lastWalletPath: " /wallets/main.zan " } },
      "/wallets/main.zan",
      "/wallets/main.zan",
    ],
    [{ configGet: { lastWalletPath: "" } }, "—", ""],
    [{}, "—", ""],
  ];
  for (const [answers, text, title] of cases) {
    const page = await open({ answers });
    await page.evaluate(() => views.switchView("settings"));
    // The path is requested after the view opens, so the test waits until the line has text.
    const line = await page.waitForSelector("p#currentWalletPathDisplay:not(:empty)");
    const seen = await line!.evaluate((element) => [element.textContent, element.title]);
    assert.deepEqual(seen, [text, title]);
  }
});

test("a tab of the settings shows its panel, and an unknown one shows none", async () => {
  const page = await open();
  const seen = await page.evaluate(() =>
    ["log", "", "colours"].map((tab) => {
      views.setSettingsActiveTab(tab);
      const panel = document.querySelector<HTMLElement>(".settingsTabPanel:not([hidden])");
      const selected = document.querySelector<HTMLElement>(".settingsTab[aria-selected=true]");
      return [panel?.dataset.tab, selected?.dataset.tab];
    }),
  );
  // undefined inside an array becomes null on its way from the page to Node.
  assert.deepEqual(seen, [
    ["log", "log"],
    ["log", "log"],
    [null, null],
  ]);
});

test("the connection's phase decides which actions are enabled", async () => {
  const page = await open();
  // The steps build on each other. Scanning without a percentage keeps the earlier 40%, connecting
  // clears it, and offline ignores the 3 it is given. gate: false leaves the actions enabled
  // during a scan.
  const steps: [Parameters<typeof views.setConnectionStatus>[0], disabled: string, bar: string][] =
    [
      [{ phase: "connected" }, "btnStartWallet", ""],
      [{ phase: "scanning", pct: 40, gate: false }, "btnStartWallet", "40%"],
      [{ phase: "scanning" }, "actions btnStartWallet", "40%"],
      [{ phase: "connecting" }, "actions btnStartWallet", ""],
      [{ phase: "offline", pct: 3 }, "actions btnStopWallet hidden", ""],
    ];
  for (const [status, disabled, bar] of steps) {
    const seen = await page.evaluate((given) => {
      views.setConnectionStatus(given);
      const ids = [...document.querySelectorAll("button:disabled")].map(({ id }) => id).join(" ");
      // These four buttons follow each other in the markup, so their IDs can be shortened to
      // "actions". Disabling just some of them would leave the full IDs and fail the comparison.
      const actions = "navSwap btnOpenSend btnWalletSend btnRefreshHistory";
      const progress = document.getElementById("sidebarSyncBar")!;
      const hidden = document.getElementById("sidebarSwitchNode")!.hidden ? " hidden" : "";
      return [
        ids.replace(actions, "actions") + hidden,
        progress.style.getPropertyValue("--sync-pct"),
        progress.className,
        document.getElementById("sidebarStatus")!.className,
      ];
    }, status);
    const name = `status-${status.phase}`;
    assert.deepEqual(seen, [disabled, bar, name, name]);
  }
});

test("an action is enabled only if the page is idle and the wallet ready", async () => {
  const page = await open();
  const seen = await page.evaluate(() => {
    // The three controls differ in what holds them: btnOpenSend waits for the wallet, amount waits
    // for the page, and btnRefreshHistory waits for both.
    const look = () =>
      ["btnRefreshHistory", "btnOpenSend", "amount"].filter((id) =>
        document.getElementById(id)!.matches(":disabled"),
      );
    views.setWalletUiGates(false);
    views.setUiBusy(true, "Rescanning the blockchain…");
    const busy = look();
    views.setUiBusy(false);
    const free = look();
    views.setUiBusy(true);
    // The wallet becomes ready during the busy time. That frees btnOpenSend at once, but
    // btnRefreshHistory must wait for the page as well.
    views.setWalletUiGates(true);
    const readyWhileBusy = look();
    views.setUiBusy(false);
    return [busy, free, readyWhileBusy, look()];
  });
  assert.deepEqual(seen, [
    ["btnRefreshHistory", "btnOpenSend", "amount"],
    ["btnRefreshHistory", "btnOpenSend"],
    ["btnRefreshHistory", "amount"],
    [],
  ]);
});

test("controls that are added or enabled on a busy page wait too, and ones disabled meanwhile stay so", async () => {
  const page = await open();
  const seen = await page.evaluate(async () => {
    const amount = document.querySelector<HTMLInputElement>("#amount")!;
    const refresh = document.querySelector<HTMLButtonElement>("#btnRefreshHistory")!;
    views.setUiBusy(true);
    // The row is added after the page became busy, so it has to be noticed and disabled later.
    document.body.insertAdjacentHTML("beforeend", `<button id="row" data-busy-disable></button>`);
    const row = document.querySelector<HTMLButtonElement>("#row")!;
    // Giving way once lets pending microtasks run, among them the callbacks of mutation observers.
    await Promise.resolve();
    const look = () => [row, amount, refresh].map(({ disabled }) => disabled);
    const drawn = look();
    // Enabling amount is held back until the page is idle. refresh is already disabled by the busy
    // state, yet this second disabling has to be remembered, so it alone stays disabled at the
    // end.
    amount.disabled = false;
    refresh.disabled = true;
    await Promise.resolve();
    const changed = look();
    views.setUiBusy(false);
    return [drawn, changed, look()];
  });
  assert.deepEqual(seen, [
    [true, true, true],
    [true, true, true],
    [false, false, true],
  ]);
});
