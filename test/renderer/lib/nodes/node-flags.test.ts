import assert from "node:assert/strict";
import { test } from "node:test";
import type * as nodeFlagsModule from "../../../../app/renderer/lib/nodes/node-flags.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const nodeFlags: typeof nodeFlagsModule;

test("a node's flag is a packaged picture that names the country", async () => {
  const page = await openPage("start/splash.html");
  await loadModule(page, "lib/nodes/node-flags.ts", "nodeFlags");
  const flags = ["de", "globe", "kr", "mx", "nl", "sg", "us", "za"];
  const seen = await page.evaluate(async (names) => {
    const images = names.map((flag) => nodeFlags.makeFlagImg({ flag, country: `In ${flag}` })!);
    await Promise.all(images.map((image) => image.decode()));
    return [nodeFlags.makeFlagImg({}), ...images.map(({ alt, title }) => alt === title && alt)];
  }, flags);
  assert.deepEqual(seen, [null, ...flags.map((flag) => `In ${flag}`)]);
});
