import assert from "node:assert/strict";
import { test } from "node:test";
import type * as themeModule from "../../../../app/renderer/lib/page/theme.js";
import type { Page } from "puppeteer-core";
import { loadModule, openPage, type PageSetting } from "../../../support/renderer.js";

declare const theme: typeof themeModule;
declare global {
  var heard: string[];
}

async function open(setting: PageSetting) {
  const page = await openPage("closing-panel/closing-panel.html", setting);
  await loadModule(page, "lib/page/theme.ts", "theme");
  await page.evaluate(() => {
    globalThis.heard = [];
    theme.bootstrapTheme();
    theme.onThemeChange(() => {
      throw new Error("A control that can't repaint itself");
    });
    theme.onThemeChange((shown, preference) => heard.push(`${shown} by ${preference}`));
  });
  return page;
}

const shown = (page: Page) =>
  page.evaluate(() => {
    const { theme: effective, themePref } = document.documentElement.dataset;
    return `${effective} by ${themePref}, stored ${localStorage.getItem("qw.theme.pref")}`;
  });

const setScheme = (page: Page, value: string) =>
  page.emulateMediaFeatures([{ name: "prefers-color-scheme", value }]);

test("with an unknown saved preference the page follows the system, also when that changes", async () => {
  const page = await open({ storage: { "qw.theme.pref": "sepia" }, scheme: "light" });
  assert.equal(await shown(page), "light by system, stored system");
  await setScheme(page, "dark");
  await page.waitForFunction(() => heard.length > 0);
  assert.equal(await shown(page), "dark by system, stored system");
  assert.deepEqual(await page.evaluate(() => heard), ["dark by system"]);
});

test("the toggle sets an explicit theme, which the system no longer changes", async () => {
  const page = await open({ scheme: "dark" });
  assert.equal(await page.evaluate(() => theme.toggleTheme()), "light");
  assert.equal(await shown(page), "light by light, stored light");
  await setScheme(page, "light");
  await setScheme(page, "dark");
  assert.equal(await shown(page), "light by light, stored light");
  assert.deepEqual(await page.evaluate(() => heard), ["light by light"]);
});

test("rebuilds the scrollbars only when the visible theme changes", async () => {
  const page = await open({ scheme: "dark" });
  const rebuilds = await page.evaluate(() =>
    (["dark", "system", "light"] as const).map((preference) => {
      theme.applyTheme(preference);
      return document.documentElement.classList.contains("sbThemeRebuild");
    }),
  );
  assert.deepEqual(rebuilds, [false, false, true]);
  await page.waitForFunction(() => !document.documentElement.classList.contains("sbThemeRebuild"));
});
