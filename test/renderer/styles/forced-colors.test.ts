// High-contrast mode removes backgrounds, and with them any state that only a background shows.
import assert from "node:assert/strict";
import { test } from "node:test";
import { openPage } from "../../support/renderer.js";

interface StateCase {
  /** The control's page, unless it is the Bitcoin page. */
  file?: string;
  selector: string;
  change: (control: Element) => void;
}

const STATES: Record<string, StateCase> = {
  "the current view": {
    selector: "#navSettings",
    change: (item) => (item.ariaCurrent = "page"),
  },
  "a switch that is on": {
    selector: ".switch",
    change: (control) => ((control as HTMLInputElement).checked = true),
  },
  "the chosen fee": {
    selector: ".feeTierBtn[data-tier=slow]",
    change: (card) => (card.querySelector("input")!.checked = true),
  },
  "the pressed button of a group": {
    selector: ".choice > [aria-pressed=false]",
    change: (button) => (button.ariaPressed = "true"),
  },
  "a scan's progress": {
    file: "monero/index.html",
    selector: "#scanBannerBar",
    change: (bar) => (bar as HTMLElement).style.setProperty("--sync-pct", "50%"),
  },
};

for (const [name, { file = "bitcoin/index.html", selector, change }] of Object.entries(STATES)) {
  test(`high contrast shows ${name}`, async () => {
    for (const scheme of ["dark", "light"] as const) {
      const page = await openPage(file, { scheme });
      const devTools = await page.createCDPSession();
      const features = [
        { name: "forced-colors", value: "active" },
        { name: "prefers-color-scheme", value: scheme },
        { name: "prefers-reduced-motion", value: "reduce" },
      ];
      await devTools.send("Emulation.setEmulatedMedia", { features });
      const control = (await page.$(selector))!;
      // Alone on the page, so that it shows whatever view it belongs to.
      await control.evaluate((element) => document.body.replaceChildren(element));
      // Users easily miss a small icon's change of colour, so it doesn't count.
      await control.$$eval(".icon", (icons) => icons.forEach((icon) => icon.remove()));
      const before = await control.screenshot();
      await control.evaluate(change);
      const after = await control.screenshot();
      assert.ok(Buffer.compare(after, before), `It looks the same in the ${scheme} scheme`);
    }
  });
}
