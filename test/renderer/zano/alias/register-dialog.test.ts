import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { findAccessibilityFaults, loadModule, openPage } from "../../../support/renderer.js";
import { ZANO_MARKUP } from "../../../support/zano-markup.js";
import type * as fixture from "../fixture/alias-registration.js";

declare const alias: typeof fixture;
declare global {
  /** Ends the pending look-up of a name, by that name. */
  var resolveName: Record<string, () => void>;
}

const address = `Zx${"D".repeat(95)}`;

/** An unlocked wallet without an alias. A name beginning with "slow" waits for `resolveName`. */
async function openRegistration({ spendConfirm = true, registration = {} } = {}) {
  const page = await openPage("showcase/showcase.html");
  await page.evaluate(
    (markup, spendConfirm, registration) => {
      document.body.innerHTML = markup;
      globalThis.resolveName = {};
      const methods: Record<string, (argument: never) => unknown> = {
        configGet: () => ({ spendConfirm }),
        keptRead: () => ({}),
        keptWrite: () => {},
        simplewalletState: () => ({ status: "running" }),
        sessionVerify: () => ({ ok: true }),
        getAliasByAddress: () => ({ ok: true, aliases: [] }),
        walletsFindZanoWallet: () => null,
        getAliasReward: () => ({ ok: true, reward: "110000000000" }),
        async resolveAlias(name: string) {
          if (name.startsWith("slow")) {
            await new Promise<void>((resolve) => (resolveName[name] = resolve));
          }
          if (name.startsWith("taken")) return { ok: true, alias: name, address: "ZxOther" };
          return { ok: false, notFound: !name.startsWith("error"), error: "" };
        },
        walletRpc: ({ method }: { method: string }) =>
          method === "register_alias" ? registration : { ok: false, error: "Not here" },
      };
      requests = [];
      globalThis.zano = new Proxy({} as typeof zano, {
        get: (_, method: string) => async (argument: never) => {
          requests.push([method, argument]);
          return methods[method]!(argument);
        },
      });
    },
    ZANO_MARKUP,
    spendConfirm,
    registration,
  );
  await loadModule(page, path.resolve("test/renderer/zano/fixture/alias-registration.ts"), "alias");
  await page.evaluate(async (walletAddress) => {
    await alias.loadKeptItems();
    alias.initAlias();
    alias.state.currentWalletFile = "/w/a.zan";
    alias.setSessionPassword("secret");
    alias.state.walletAddress = walletAddress;
    document.getElementById("receiveView")!.classList.remove("hidden");
    await alias.showAliases();
  }, address);
  await page.click("#btnReceiveRegisterAlias");
  return page;
}

const read = (page: Page, selector: string) =>
  page.$eval(selector, (element) => (element as HTMLInputElement).value ?? element.textContent);

async function retype(page: Page, name: string, expected: string): Promise<void> {
  await page.click("#aliasRegInput", { count: 3 });
  await page.type("#aliasRegInput", name);
  await page.waitForFunction(
    (text) => document.querySelector("#aliasRegStatus")!.textContent === text,
    {},
    expected,
  );
}

const countRegistrations = (page: Page) =>
  page.evaluate(
    () => requests.filter(([, call]) => JSON.stringify(call)?.includes("register_alias")).length,
  );

test("offers only a free name at a known price for registration", async () => {
  const page = await openRegistration();
  const cases = [
    ["abcde", "Aliases under 6 characters are reserved for the Zano Core Team."],
    ["a".repeat(26), "Aliases can be at most 25 characters."],
    ["marta_1", "Use lowercase a-z, 0-9, dots and hyphens only."],
    ["taken-1", "@taken-1 is already taken."],
    ["error-1", "Couldn't check availability — try again."],
  ] as const;
  for (const [name, said] of cases) {
    await retype(page, name, said);
    assert.ok(await page.$("#btnAliasRegContinue:disabled"), name);
  }
  await retype(page, "@Marta.1", "@marta.1 is available");
  assert.equal(await read(page, "#aliasRegInput"), "@marta.1");
  const cost = await page.$$eval("#aliasRegisterDialog dd", (all) =>
    all.map((dd) => dd.textContent),
  );
  assert.deepEqual(cost, ["0.11 ZANO", "0.01 ZANO", "0.12 ZANO"]);

  // A late answer must not be taken for the name typed since.
  await retype(page, "slow-1", "Checking @slow-1…");
  await page.waitForFunction(() => resolveName["slow-1"]);
  await retype(page, "taken-2", "@taken-2 is already taken.");
  await page.evaluate(async () => {
    resolveName["slow-1"]!();
    await new Promise((resolve) => setTimeout(resolve, 50));
  });
  assert.equal(await read(page, "#aliasRegStatus"), "@taken-2 is already taken.");
  assert.ok(await page.$("#btnAliasRegContinue:disabled"));
});

test("registers nothing before the user has reviewed it and typed the password", async () => {
  const registration = { ok: true, data: { result: { tx_id: "ab" } } };
  const page = await openRegistration({ registration });
  const faults = await findAccessibilityFaults(page);
  await retype(page, "marta-1", "@marta-1 is available");
  await page.keyboard.press("Enter");
  faults.push(...(await findAccessibilityFaults(page)));
  assert.equal(await read(page, "#aliasRegConfirmAddress"), address);
  assert.equal(await read(page, "#aliasRegConfirmCost"), "0.12 ZANO  (burn 0.11 + fee 0.01)");
  await page.keyboard.press("Enter");
  assert.equal(await read(page, "#aliasRegInput"), "marta-1");
  await page.click("#btnAliasRegContinue");
  await page.click("#btnAliasRegSubmit");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.keyboard.press("Escape");
  await page.waitForSelector("#btnAliasRegSubmit");
  assert.equal(await countRegistrations(page), 0);

  await page.click("#btnAliasRegSubmit");
  await page.type("#pwdConfirmInput", "secret\n");
  await page.waitForSelector(`#aliasRegisterDialog a[href$="/transaction/ab"]`);
  faults.push(...(await findAccessibilityFaults(page)));
  assert.deepEqual(faults, []);
  await page.keyboard.press("Enter");
  assert.equal(await page.$("#aliasRegisterDialog[open]"), null);
  assert.match(await read(page, "#settingsAliasRow"), /@marta-1 is being registered/);
  assert.equal(await page.$("#btnReceiveRegisterAlias:not([hidden] *)"), null);
});

test("a double click on Continue doesn't pay, even if no password is needed", async () => {
  const registration = { ok: false, error: "not_enough_money" };
  const page = await openRegistration({ spendConfirm: false, registration });
  await retype(page, "marta-1", "@marta-1 is available");
  await page.click("#btnAliasRegContinue");
  // The second click may land on the button that pays, depending on the dialog's layout.
  await page.hover("#btnAliasRegSubmit");
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  assert.ok(await page.$("#btnAliasRegSubmit"));
  await page.click("#btnAliasRegSubmit");
  await page.waitForFunction(() =>
    document.querySelector("#aliasRegisterDialog")!.textContent.includes("burns 0.11 ZANO"),
  );
  assert.equal(await countRegistrations(page), 1);
});

test("without enough ZANO, the dialog leads to a swap that buys some", async () => {
  const registration = { ok: false, error: "not_enough_money" };
  const page = await openRegistration({ spendConfirm: false, registration });
  await page.evaluate(() => alias.initSwap());
  await retype(page, "marta-1", "@marta-1 is available");
  await page.click("#btnAliasRegContinue");
  await page.click("#btnAliasRegSubmit");
  await (await page.waitForSelector("#btnAliasRegGetZano"))!.click();
  await page.waitForSelector("#swapView:not(.hidden) #extToCoin");
  const pair = await page.$$eval("#extFromCoin, #extToCoin", (buttons) =>
    buttons.map((button) => button.textContent.trim()),
  );
  assert.match(pair.join(" to "), /^BTC.* to ZANO$/);
  assert.equal(await page.$("#aliasRegisterDialog[open]"), null);
});

test("doesn't offer a registration again after the user has dismissed it", async () => {
  const page = await openRegistration();
  await page.keyboard.press("Escape");
  await page.click("#receiveAliasNudge [aria-label=Dismiss]");
  await page.evaluate(() => alias.showAliases());
  assert.equal(await page.$("#receiveAliasNudge:not([hidden])"), null);
});
