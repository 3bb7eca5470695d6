import assert from "node:assert/strict";
import { test } from "node:test";
import { CHAINS } from "../../../app/contract/networks.js";
import { findAccessibilityFaults, openPage } from "../../support/renderer.js";

for (const theme of ["dark", "light"]) {
  test(`the shared components are accessible in the ${theme} theme of every chain`, async () => {
    for (const chain of CHAINS) {
      const storage = { "qw.theme.pref": theme };
      const page = await openPage(`showcase/showcase.html?chain=${chain}`, { storage });
      assert.deepEqual(await findAccessibilityFaults(page), [], chain);
    }
  });
}

test("the showcase finds every picture", async () => {
  const page = await openPage("showcase/showcase.html");
  // Lazy images load only once they are scrolled into view.
  await page.$$eval("img", (images) => images.forEach((image) => (image.loading = "eager")));
  await page.waitForFunction(() => [...document.images].every(({ complete }) => complete));
  const missing = await page.$$eval("img[src]", (images) =>
    images.filter(({ naturalWidth }) => !naturalWidth).map(({ src }) => src),
  );
  assert.deepEqual(missing, []);
});

test("the frame fits the smallest window", async () => {
  for (const chain of CHAINS) {
    const page = await openPage(`showcase/showcase.html?chain=${chain}`, {
      width: 960,
      height: 600,
    });
    const clipped = await page.evaluate(() =>
      ["html", ".topbar", ".sidebar", "#sidebarAccountCard", "main"].filter((selector) => {
        const { scrollWidth, clientWidth, scrollHeight, clientHeight } =
          document.querySelector(selector)!;
        return scrollWidth > clientWidth || (selector !== "main" && scrollHeight > clientHeight);
      }),
    );
    assert.deepEqual(clipped, [], chain);
  }
});

test("keeps lines short in a wide window, and uses a single column in a narrow one", async () => {
  const measure = async (width: number) => {
    const page = await openPage("showcase/showcase.html", { width });
    return page.$eval("#sendView .columns", (columns) => ({
      width: columns.clientWidth,
      columns: getComputedStyle(columns).gridTemplateColumns.split(" ").length,
    }));
  };
  const wide = await measure(1920);
  assert.ok(wide.width < 1200, `${wide.width} px`);
  assert.equal(wide.columns, 2);
  assert.equal((await measure(960)).columns, 2);
  assert.equal((await measure(900)).columns, 1);
});

test("Tab doesn't leave the unlock prompt", async () => {
  const page = await openPage("showcase/showcase.html");
  await page.click("#navLock");
  const reached = new Set<string>();
  for (let step = 0; step < 12; step++) {
    await page.keyboard.press("Tab");
    reached.add(await page.evaluate(() => document.activeElement!.id));
  }
  for (const id of reached) {
    assert.ok(!id || (await page.$(`#unlockOverlay #${id}`)), `${id} was reached`);
  }
  assert.ok(reached.has("unlockPassword"));
});

test("a dropdown works with the keyboard, and only one is open at a time", async () => {
  const page = await openPage("showcase/showcase.html");
  const state = () =>
    page.$eval("#autoLockSelect", (wrapper) => ({
      value: (wrapper as HTMLElement).dataset.value,
      label: wrapper.querySelector(".assetTriggerLabel")!.textContent,
      open: [...document.querySelectorAll(".assetDropdownPanel:not([hidden])")].map(
        (panel) => panel.closest(".assetDropdownWrapper")!.id,
      ),
      focused: document.activeElement!.textContent.trim(),
      changes: document.body.dataset.changes ?? "",
    }));
  await page.evaluate(() => {
    document.addEventListener("change", ({ target }) => {
      document.body.dataset.changes = `${document.body.dataset.changes ?? ""}${(target as HTMLElement).id}`;
    });
  });
  const idle = { value: "10", label: "10 minutes", open: [], focused: "10 minutes", changes: "" };
  await page.click("#crossChainSelect .assetDropdownTrigger");
  await page.focus("#autoLockSelect .assetDropdownTrigger");
  assert.deepEqual(await state(), idle);
  await page.keyboard.press("Enter");
  await page.keyboard.press("ArrowDown");
  assert.deepEqual(await state(), { ...idle, open: ["autoLockSelect"], focused: "Off" });
  await page.keyboard.press("Escape");
  assert.deepEqual(await state(), idle);
  for (const key of ["Enter", "ArrowDown", "Enter"] as const) await page.keyboard.press(key);
  const picked = { value: "0", label: "Off", focused: "Off", changes: "autoLockSelect" };
  assert.deepEqual(await state(), { ...idle, ...picked });
});
