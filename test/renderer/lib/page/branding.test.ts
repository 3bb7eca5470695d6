import assert from "node:assert/strict";
import { test } from "node:test";
import type * as brandingModule from "../../../../app/renderer/lib/page/branding.js";
import type * as nodeFlagsModule from "../../../../app/renderer/lib/node-flags.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const branding: typeof brandingModule;
declare const nodeFlags: typeof nodeFlagsModule;

test("a chain page wears its own chain's name, mark and accent, and never another's", async () => {
  const page = await openPage("start/select-network.html");
  await loadModule(page, "lib/page/branding.ts", "branding");
  const seen = await page.evaluate(() => {
    document.body.innerHTML = `<img id="zanoLogo"><b class="title"></b><i id="brandTagline"></i>`;
    branding.applyChainBranding("monero");
    const unknown = branding.applyChainBranding("litecoin");
    const logo = document.querySelector("img")!;
    return [
      unknown,
      document.documentElement.dataset.chain,
      logo.getAttribute("src"),
      logo.alt,
      document.body.textContent,
      document.title,
    ];
  });
  assert.deepEqual(seen, [
    null,
    "monero",
    "../assets/zuderud-eviduv-orange.svg",
    "Zuderud Eviduv",
    "Zuderud EviduvPrivate Monero wallet",
    "Zuderud Eviduv",
  ]);
});

test("every page has the colours of all networks", async () => {
  const page = await openPage("start/select-network.html");
  await loadModule(page, "lib/page/branding.ts", "branding");
  const faults = await page.evaluate(() => {
    const found: string[] = [];
    for (const { chain, accent } of Object.values(branding.BRAND)) {
      document.documentElement.dataset.chain = chain;
      const style = getComputedStyle(document.documentElement).getPropertyValue("--accent");
      if (style !== accent) found.push(`${chain}: ${style} for ${accent}`);
    }
    return found;
  });
  assert.deepEqual(faults, []);
});

test("a node's flag is a packaged picture that names the country", async () => {
  const page = await openPage("start/splash.html");
  await loadModule(page, "lib/node-flags.ts", "nodeFlags");
  const flags = ["de", "globe", "kr", "mx", "nl", "sg", "us", "za"];
  const seen = await page.evaluate(async (names) => {
    const images = names.map((flag) => nodeFlags.makeFlagImg({ flag, country: `In ${flag}` })!);
    await Promise.all(images.map((image) => image.decode()));
    return [nodeFlags.makeFlagImg({}), ...images.map(({ alt, title }) => alt === title && alt)];
  }, flags);
  assert.deepEqual(seen, [null, ...flags.map((flag) => `In ${flag}`)]);
});
