/*
 * Checks which view a wallet page shows first, the prompt for the last wallet or the welcome. Each
 * case starts a new browser page with a stored intent and with callbacks that note their calls,
 * and compares the joined steps with one string. This fixes their order too: features, return
 * chain, view, and then the rest.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type * as pageModule from "../../../../app/renderer/lib/wallet-page/start-wallet-page.js";
import { loadModule, openPage } from "../../../support/renderer.js";
import { ZANO_MARKUP } from "../../../support/zano-markup.js";

declare const start: typeof pageModule;

interface Start {
  intent?: string;
  /** Null if looking for it fails. */
  lastWallet?: string | null;
}

/** The steps of the page's start, in order, while one of its features is broken. */
async function run({ intent = "", lastWallet = "" }: Start): Promise<string> {
  const page = await openPage("start/get-started.html", {
    storage: { "qw.welcomeIntent": intent, "qw.returnChain": "bitcoin:monero" },
    answers: { keptRead: {} },
  });
  await page.evaluate((html) => {
    document.body.innerHTML = html;
  }, ZANO_MARKUP);
  await loadModule(page, "lib/wallet-page/start-wallet-page.ts", "start");
  return page.evaluate(async (found) => {
    const steps: string[] = [];
    // Makes a callback that notes a fixed step. Where the step depends on an argument, as in
    // `promptForWallet`, the callback is made and called at once.
    const note = (step: string) => () => void steps.push(step);
    await start.startWalletPage({
      chain: "bitcoin",
      features: {
        // Stands before `controls`, so that step shows that one broken feature doesn't keep the
        // next from starting.
        broken() {
          throw new Error("No such element");
        },
        controls: note("controls"),
      },
      isUnlocked: () => false,
      isIdle: () => true,
      mayCloseWallet: () => true,
      holdWindow() {},
      lockWallet() {},
      findLastWallet() {
        // A search that fails must count as finding no wallet: the page goes on to the welcome
        // instead of stopping.
        if (found === null) throw new Error("No answer");
        return found;
      },
      promptForWallet: (walletFile) => note(`prompt for ${walletFile}`)(),
      showWelcome: note("welcome"),
      welcomeActions: { create: note("create") },
      setWelcomeReturnChain: (chain) => note(`back to ${chain || "nowhere"}`)(),
      afterFirstView: note("the rest"),
    });
    return steps.join(", ");
  }, lastWallet);
}

/**
 * An intent counts only for the page's own chain, bitcoin. It then goes before the last wallet,
 * and the welcome can lead back to monero. `create` also runs its welcome action, while `open` has
 * none here and ends at the welcome. The intent for zano is passed over, so the last wallet is
 * offered and there is no chain to return to.
 */
const starts: [Start, steps: string][] = [
  [{ lastWallet: "a.btcw" }, "back to nowhere, prompt for a.btcw"],
  [{}, "back to nowhere, welcome"],
  [{ lastWallet: null }, "back to nowhere, welcome"],
  [{ intent: "bitcoin:create", lastWallet: "a.btcw" }, "back to monero, welcome, create"],
  [{ intent: "bitcoin:open", lastWallet: "a.btcw" }, "back to monero, welcome"],
  [{ intent: "zano:create", lastWallet: "a.btcw" }, "back to nowhere, prompt for a.btcw"],
];
for (const [given, steps] of starts) {
  test(`chooses a wallet page's first view: ${JSON.stringify(given)}`, async () => {
    assert.equal(await run(given), `controls, ${steps}, the rest`);
  });
}
