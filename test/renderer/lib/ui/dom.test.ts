import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type * as pageModule from "../../../../app/renderer/lib/ui/dom.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const dom: typeof pageModule;

async function open(markup: string): Promise<Page> {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/ui/dom.ts", "dom");
  await page.evaluate((html) => {
    document.body.innerHTML = html;
  }, markup);
  return page;
}

test("names a missing element in its error, and finds one that was added later", async () => {
  const page = await open("<p id=here></p>");
  const seen = await page.evaluate(() => {
    const look = (id: string) => {
      try {
        return dom.$(id).id;
      } catch (error) {
        return (error as Error).message;
      }
    };
    const before = [look("here"), look("later"), dom.find("later")];
    document.body.innerHTML = "<p id=later></p>";
    return [...before, look("here"), look("later")];
  });
  const missing = (id: string) => `This page has no element "${id}"`;
  assert.deepEqual(seen, ["here", missing("later"), null, missing("here"), "later"]);
});

test("a line that is painted again with the same words isn't read aloud again", async () => {
  const page = await open("<p id=line role=status hidden></p>");
  const changes = await page.evaluate(() => {
    const observer = new MutationObserver(() => {});
    observer.observe(dom.$("line"), { childList: true, characterData: true, subtree: true });
    return ["Offline", "Offline", "Connected", "", ""].map((text) => {
      dom.showLine("line", text);
      return observer.takeRecords().length;
    });
  });
  assert.deepEqual(changes, [1, 0, 1, 1, 0]);
});

test("writes log lines as text, in the colour of the first matching rule", async () => {
  const page = await open("<pre id=log></pre>");
  const lines = await page.evaluate(() => {
    const panel = dom.$("log");
    dom.appendLog(panel, "<b>RPC</b> error\nWarning: slow\nrpc\nRPC");
    dom.appendLog(panel, { stopped: true });
    const coloured = [...panel.children].map((line) => [
      line.textContent,
      (line as HTMLElement).style.color,
    ]);
    return { text: panel.textContent, coloured };
  });
  assert.deepEqual(lines, {
    text: '<b>RPC</b> error\nWarning: slow\nrpc\nRPC\n{\n  "stopped": true\n}',
    coloured: [
      ["<b>RPC</b> error", "var(--bad)"],
      ["Warning: slow", "var(--warning)"],
      ["RPC", "var(--accent-text)"],
      ['  "stopped": true', "var(--muted)"],
    ],
  });
});

test("a full log drops its oldest lines, and never part of one", async () => {
  const page = await open("<pre id=log></pre>");
  const seen = await page.evaluate(() => {
    const panel = dom.$("log");
    const line = `error ${"x".repeat(993)}`;
    const fill = Array.from({ length: 262 }, () => line).join("\n");
    dom.appendLog(panel, fill);
    const full = panel.textContent.length;
    dom.appendLog(panel, line);
    const kept = panel.textContent.split("\n");
    return [full, kept.length, kept.every((text) => text === line), panel.children.length];
  });
  assert.deepEqual(seen, [261_999, 196, true, 196]);
});

test("the log shows its last line, even if its tab opens later", async () => {
  const page = await open("<pre id=log hidden style='height: 60px; overflow: auto'></pre>");
  await page.evaluate(() => {
    dom.appendLog(dom.$("log"), "line\n".repeat(100));
    dom.$("log").hidden = false;
  });
  await page.waitForFunction(() => {
    const { scrollTop, scrollHeight, clientHeight } = dom.$("log");
    return scrollTop > 0 && Math.abs(scrollHeight - clientHeight - scrollTop) < 1;
  });
});

test("a flash names its result to screen readers, and restores the button, however many overlapped", async () => {
  const page = await open("<button id=copy aria-label='Copy address'><svg></svg>Copy</button>");
  const look = () =>
    page.evaluate(() => {
      const button = dom.$("copy");
      const icons = button.querySelectorAll("svg").length;
      return [button.textContent, button.ariaLabel, button.className, icons];
    });
  await page.evaluate(() => {
    dom.flashButtonText(dom.$("copy"), "Copied!", { variant: "success", duration: 20 });
    dom.flashButtonText(dom.$("copy"), "Failed", { duration: 60_000 });
  });
  await new Promise((resolve) => setTimeout(resolve, 40));
  assert.deepEqual(await look(), ["Failed", "Failed", "btn-flash", 0]);
  const flashed = await page.evaluate(() => {
    const button = dom.$("copy");
    dom.flashButtonText(button, "Copied!", { variant: "success", duration: 50 });
    const icons = button.querySelectorAll("svg").length;
    return [button.textContent, button.ariaLabel, button.className, icons];
  });
  assert.deepEqual(flashed, ["Copy", "Copied!", "btn-flash btn-flash-success", 1]);
  await page.waitForSelector("#copy:not(.btn-flash)");
  assert.deepEqual(await look(), ["Copy", "Copy address", "", 1]);
});
