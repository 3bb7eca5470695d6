/*
 * Checks which URLs count as the application's own pages and what depends on that: IPC handlers
 * that refuse other callers, contacts that answer to one page, and links that leave for the
 * browser. The IPC tests put guardIpc on a fresh registry before they register a handler, then
 * call answer with a made-up sender, so no window is needed.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { pathToFileURL } from "node:url";
import { guardIpc, install, isAppPage, RENDERER_DIR } from "../../../app/main/window/app-pages.js";
import type { PageRules } from "../../../app/shell/index.js";
import { createRequestRegistry } from "../../../app/shell/request-registry.js";

const pages = pathToFileURL(RENDERER_DIR).href;
const appPage = `${pages}/monero/index.html?from=zano#send`;

test("only files inside the pages' folder are application pages", () => {
  // "..hidden.html" starts with two dots but is an ordinary file name, so a check for a leading
  // ".." alone would wrongly refuse it. URL parsing resolves "%2e%2e" like "..", whereas
  // "..%2fmain" remains one segment until it's decoded.
  const cases: [unknown, boolean][] = [
    [appPage, true],
    [`${pages}/..hidden.html`, true],
    [pages, false],
    [`${pages}/`, false],
    [`${pages}-old/index.html`, false],
    [`${pages}/../main/main.js`, false],
    [`${pages}/%2e%2e/main/main.js`, false],
    [`${pages}/..%2fmain/main.js`, false],
    [`file://elsewhere${RENDERER_DIR}/index.html`, false],
    [`https://example.com${RENDERER_DIR}/index.html`, false],
    [path.join(RENDERER_DIR, "index.html"), false],
    ["about:blank", false],
    [null, false],
  ];
  for (const [url, expected] of cases) assert.equal(isAppPage(url), expected, String(url));
});

test("every handler checks its caller on every call", async () => {
  for (const registration of ["handle", "handleOnce"] as const) {
    const calls: unknown[][] = [];
    // Each call gets its own registry, so a handleOnce registration can't have been used up by an
    // earlier answer.
    const guarded = () => {
      const requests = createRequestRegistry();
      guardIpc(requests);
      requests[registration]("area:action", (sender, ...args) => {
        calls.push([sender.frameUrl, ...args]);
        return "answer";
      });
      return requests;
    };
    await assert.rejects(guarded().answer("area:action", { frameUrl: "https://example.com/" }), {
      message: "area:action: refused for https://example.com/",
    });
    await assert.rejects(guarded().answer("area:action", { frameUrl: null }), {
      message: "area:action: refused for a frame that's gone",
    });
    // The refused calls must not have reached the handler at all. All registries of one pass share
    // this array, so the answered call below has to be its only entry.
    assert.deepEqual(calls, []);

    assert.equal(await guarded().answer("area:action", { frameUrl: appPage }, 1, 2), "answer");
    assert.deepEqual(calls, [[appPage, 1, 2]]);
  }
});

test("the Zano contacts answer only to their own page", async () => {
  const requests = createRequestRegistry();
  guardIpc(requests);
  requests.handle("contacts:update", () => "changed");
  const ask = (page: string) =>
    requests.answer("contacts:update", { frameUrl: `${pages}/${page}?from=zano#send` });
  assert.equal(await ask("zano/index.html"), "changed");
  // The last path begins with "zano/" but resolves to the Monero page, so comparing the start of
  // the raw text wouldn't be enough.
  for (const page of [
    "bitcoin/index.html",
    "start/get-started.html",
    "zano/../monero/index.html",
  ]) {
    await assert.rejects(ask(page), /^Error: contacts:update: refused for file:/);
  }
});

test("a refused new window opens in the user's browser only for https", () => {
  const opened: string[] = [];
  let rules: PageRules | undefined;
  install({
    setPageRules: (given) => (rules = given),
    openExternal: async (url) => void opened.push(url),
  });
  const links = [
    "http://a.example/",
    "https://b.example/",
    "file:///etc/passwd",
    "zano:pay",
    "",
    "x",
  ];
  // If install never handed over its rules, the optional call would do nothing, and the comparison
  // below would fail on an empty list.
  for (const link of links) rules?.newWindowRefused(link);
  assert.deepEqual(opened, ["https://b.example/"]);
});
