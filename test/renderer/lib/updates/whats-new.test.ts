/*
 * Tests the news shown after an update, from comparing versions and collecting notes to the dialog
 * itself. The first three tests call the functions directly or render to a string. The last two
 * load the module into a browser page, where `answers` supplies the main process's replies and
 * `requests` holds the calls made to it.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { h } from "preact";
import { renderToStaticMarkup } from "preact-render-to-string";
import { WhatsNewDialog } from "../../../../app/renderer/lib/updates/application-dialogs.js";
import { compareVersions } from "../../../../app/renderer/lib/updates/versions.js";
import { collectNotesSince, ReleaseList } from "../../../../app/renderer/lib/updates/whats-new.js";
import type * as pageModule from "../../../../app/renderer/lib/updates/whats-new.js";
import { loadModule, openPage } from "../../../support/renderer.js";

declare const whatsNew: typeof pageModule;

test("compares versions by their numbers", () => {
  // Parts are compared as numbers, so 14.10 comes after 14.9, and a part that is left out counts
  // as zero. An empty version or one with a suffix can't be ordered and gives null, which callers
  // must keep apart from the 0 of equal versions.
  const cases: [string, string, number | null][] = [
    ["2.14.9", "2.14.10", -1],
    [" 2.14 ", "2.14.0", 0],
    ["3", "2.99.99", 1],
    ["", "2.14.0", null],
    ["2.14.0", "2.15.0-beta", null],
  ];
  for (const [a, b, order] of cases) assert.equal(compareVersions(a, b), order, `${a} and ${b}`);
});

test("lists only new changes, and none of them twice", () => {
  // The notes repeat on purpose. "Fixes." stands in three releases, once with spaces and a small
  // letter, and must be listed only under the newest of them that is shown. The blank note is
  // dropped, and 2.0.0 is left out because it is later than each current version below.
  const table = {
    "1.9.0": ["Notes.", "Fixes."],
    "1.10.0": ["Swaps.", " fixes. "],
    "1.11.0": ["Fixes."],
    "1.12.0": ["Groups.", " "],
    "2.0.0": ["Not out yet."],
  };
  // Each case has the version seen last, the current one and the expected lines, newest first. The
  // version seen last is left out and the current one included, so going from 1.11.0 to 1.12.0
  // lists 1.12.0 alone.
  const cases: [string, string, string[]][] = [
    ["1.9.0", "1.12.0", ["1.12.0: Groups.", "1.11.0: Fixes.", "1.10.0: Swaps."]],
    ["1.11.0", "1.12.0", ["1.12.0: Groups."]],
    ["1.12.0", "1.12.1", []],
    // If the last version is unknown, the notes cover three releases.
    ["1.9.0-beta", "1.11.0", ["1.11.0: Fixes.", "1.10.0: Swaps.", "1.9.0: Notes."]],
  ];
  for (const [seen, current, expected] of cases) {
    const releases = collectNotesSince(seen, current, table);
    const lines = releases.map(({ version, notes }) => `${version}: ${notes.join(" ")}`);
    assert.deepEqual(lines, expected, `${seen} to ${current}`);
  }
});

test("heads each release with its version, unless there is only one", () => {
  const releases = [
    { version: "1.12.0", notes: ["Groups."] },
    { version: "1.11.0", notes: ["Fixes."] },
  ];
  // Turns each tag into a bar, so the patterns check the texts and their order without depending
  // on the elements used.
  const draw = (list: typeof releases) =>
    renderToStaticMarkup(h(ReleaseList, { releases: list })).replace(/<[^>]+>/g, "|");
  assert.match(draw(releases), /v1\.12\.0\|+Groups\.\|+v1\.11\.0\|+Fixes\./);
  assert.doesNotMatch(draw(releases.slice(0, 1)), /v1/);
});

/** Unlocks the wallet twice on a new page. */
async function unlockTwice(seen: string | undefined, version: string) {
  const page = await openPage("start/get-started.html", {
    answers: {
      appGetVersion: version,
      configGet: { whatsNewSeenVersion: seen, lastWalletPath: "", monero: { lastWalletPath: "" } },
    },
  });
  await loadModule(page, "lib/updates/whats-new.tsx", "whatsNew");
  // The dialog is rendered in Node and handed over as a string, because a function that runs in
  // the page can't reach this file's imports.
  return page.evaluate(
    async (markup) => {
      document.body.innerHTML = markup;
      await whatsNew.maybeShowWhatsNew();
      const dialog = document.querySelector("dialog")!;
      // Takes only what the user could see: nothing while the dialog is closed, and no hidden
      // paragraph or heading. A downgrade therefore yields an empty list.
      const shown = [...dialog.querySelectorAll<HTMLElement>("p, h3")].filter(
        (element) => dialog.open && element.checkVisibility(),
      );
      const texts = shown.map((element) => element.textContent);
      dialog.close();
      // The second unlock must neither open the dialog again nor add another save to `recorded`.
      await whatsNew.maybeShowWhatsNew();
      const recorded = requests
        .filter(([method]) => method === "configSet")
        .map(([, change]) => change);
      return { texts, isOpen: dialog.open, recorded };
    },
    renderToStaticMarkup(h(WhatsNewDialog, {})),
  );
}

test("the dialog opens once after an update, and never after a downgrade", async () => {
  const cases: [string | undefined, string, string[]][] = [
    ["2.14.19", "2.14.20", ["Wallet has been updated to v2.14.20."]],
    ["2.14.20", "99.0.0", ["Wallet has been updated to v99.0.0."]],
    ["2.14.20", "2.14.19", []],
  ];
  for (const [seen, version, texts] of cases) {
    // The running version is recorded in each of these cases, even after a downgrade that shows
    // nothing.
    assert.deepEqual(await unlockTwice(seen, version), {
      texts,
      isOpen: false,
      recorded: [{ whatsNewSeenVersion: version }],
    });
  }
  // The version counts as seen in spite of the spaces around it, so there is nothing to save.
  assert.deepEqual((await unlockTwice(" 2.14.20 ", "2.14.20")).recorded, []);
});

test("shows nothing new on a fresh install", async () => {
  const page = await openPage("start/get-started.html", { answers: { appGetVersion: "2.14.20" } });
  await loadModule(page, "lib/updates/whats-new.tsx", "whatsNew");
  const recorded = await page.evaluate(async () => {
    const fresh = { lastWalletPath: "", monero: { lastWalletPath: "" } };
    // The first three each have a trace of earlier use: a version seen before, or the path of a
    // wallet. Recording the current version for them would hide the news from someone who has just
    // updated. Only the last one is a fresh install.
    const configurations = [
      { ...fresh, whatsNewSeenVersion: "2.14.19" },
      { ...fresh, lastWalletPath: "savings.zan" },
      { ...fresh, monero: { lastWalletPath: "savings" } },
      fresh,
    ];
    for (const config of configurations) {
      await whatsNew.initWhatsNew(config as Parameters<typeof whatsNew.initWhatsNew>[0]);
    }
    return requests;
  });
  // A single question for the version shows that the other three configurations are left alone
  // before any request is made.
  assert.deepEqual(recorded, [
    ["appGetVersion"],
    ["configSet", { whatsNewSeenVersion: "2.14.20" }],
  ]);
});
