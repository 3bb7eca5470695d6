/*
 * Checks the texts for the updater's events and state, and then the settings row that shows them.
 * The describing functions need no document and are called directly, while the row is tested by
 * loading the same module into a browser page, where a stubbed updater sends events and answers
 * clicks.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { UpdaterEvent, UpdaterStatus } from "../../../../app/contract/records/application.js";
import { PRODUCT_SITE } from "../../../../app/contract/build-settings.js";
import { describeEvent, describeStatus } from "../../../../app/renderer/lib/updates/updater-ui.js";
import type * as pageModule from "../../../../app/renderer/lib/updates/updater-ui.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const updaterUi: typeof pageModule;

const release = { version: "1.2.0", releaseDate: "2026-01-01", autoInstall: true };

test("describes the updater's events", () => {
  // A percentage of 0 is shown, while a missing version is left out. An error is reduced to its
  // first line and limited to 160 characters: 160 pass unchanged, but 161 are cut to 157 and an
  // ellipsis.
  const cases: [UpdaterEvent, string][] = [
    [{ kind: "available", ...release }, "v1.2.0 available — downloading…"],
    [
      { kind: "available", ...release, autoInstall: false },
      `v1.2.0 available — download the latest from ${PRODUCT_SITE}.`,
    ],
    [{ kind: "downloading", version: "1.2.0", percent: 7 }, "Downloading v1.2.0… 7%"],
    [{ kind: "downloading", percent: 0 }, "Downloading… 0%"],
    [{ kind: "error", error: `${"x".repeat(160)}\r\n  at a` }, `Update error: ${"x".repeat(160)}`],
    [{ kind: "error", error: "x".repeat(161) }, `Update error: ${"x".repeat(157)}…`],
  ];
  for (const [event, text] of cases) assert.equal(describeEvent(event), text);
});

test("describes the updater's state", () => {
  // The base that each case below changes. On its own it gives "Up to date." without a time,
  // because no check has been made.
  const idle: UpdaterStatus = {
    currentVersion: "1.0.0",
    isDev: false,
    lastCheckAt: null,
    lastError: null,
    updateAvailable: null,
    downloadPercent: null,
    downloadedVersion: null,
    supported: true,
  };
  const ready = { updateAvailable: release, downloadPercent: 100, downloadedVersion: "1.2.0" };
  // Several facts can hold at once, and the cases fix which one wins: a development build over a
  // missing updater, a finished download over its percentage, and an error over the time of the
  // last check. An update that the user has to download is named even if there is an error.
  const cases: [Partial<UpdaterStatus>, RegExp][] = [
    [{ isDev: true, supported: false }, /^Auto-update is disabled for development builds\.$/],
    [{ supported: false }, /^Auto-updates unavailable on this build\.$/],
    [ready, /^v1\.2\.0 downloaded — ready to install\.$/],
    [{ lastCheckAt: Date.now(), lastError: "offline" }, /^Update error: offline$/],
    [
      { updateAvailable: { ...release, autoInstall: false }, lastError: "offline" },
      /^v1\.2\.0 available — download the latest from /,
    ],
    [{ updateAvailable: release }, /^Downloading v1\.2\.0…$/],
    [{ updateAvailable: release, downloadPercent: 0 }, /^Downloading v1\.2\.0… 0%$/],
    [{ lastCheckAt: Date.now() }, /^Up to date · checked \d/],
    [{}, /^Up to date\.$/],
  ];
  for (const [status, text] of cases) assert.match(describeStatus({ ...idle, ...status }), text);
});

test("the row follows the updater, and a failed restart can be repeated", async () => {
  const page = await openPage("start/get-started.html");
  await loadModule(page, "lib/updates/updater-ui.ts", "updaterUi");
  const seen = await page.evaluate(async () => {
    document.body.innerHTML = `<p id="settingsUpdateStatus"></p>
      <button id="btnCheckForUpdates"></button><button id="btnApplyUpdate" hidden></button>`;
    const line = document.querySelector("p")!;
    const [checkButton, install] = document.querySelectorAll("button");
    // Does nothing until `initUpdaterUi` subscribes; the stub then puts the row's own callback
    // here.
    let send = (_event: UpdaterEvent) => {};
    const updater: Partial<typeof zano> = {
      onUpdaterEvent: (callback) => {
        send = callback;
        return () => {};
      },
      updaterCheck: async () => ({ ok: false, reason: "unavailable" }),
      // Rejects instead of answering with `ok: false`, so the row must turn a thrown error into a
      // message and release the button.
      updaterPrepare: () => Promise.reject(new Error("The disk is full")),
    };
    Object.assign(globalThis, { zano: updater });
    updaterUi.initUpdaterUi();
    // Gives the text and the button's state right after the click, and both again after a timer
    // turn, when the stub's answer has been handled. The first pair shows that the button is
    // disabled at once, the second that it can be used again.
    const click = async (button: HTMLButtonElement) => {
      button.click();
      const before = [line.textContent, button.disabled];
      await new Promise((resolve) => setTimeout(resolve));
      return [...before, line.textContent, button.disabled];
    };

    send({ kind: "downloaded", version: "1.2.0" });
    // An error that comes after the download must not withdraw the offer, so the install button
    // has to be visible still.
    send({ kind: "error", error: "late" });
    const offered = !install!.hidden;
    const steps = [offered, await click(install!), await click(checkButton!)];
    // A new check does withdraw it: the last value is `hidden` itself, so the `true` expected at
    // the end means that the install button is gone.
    send({ kind: "checking" });
    return [...steps, install!.hidden];
  });
  assert.deepEqual(seen, [
    true,
    ["Preparing to restart…", true, "Couldn't restart: The disk is full", false],
    ["Checking for updates…", true, "Auto-updates unavailable.", false],
    true,
  ]);
});
