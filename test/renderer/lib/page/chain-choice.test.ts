import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import type * as pageModule from "../../../../app/renderer/lib/page/chain-choice.js";
import { loadModule, openPage } from "../../../support/renderer.js";
import { NO_WALLETS } from "../../../support/wallet-chooser.js";

declare const chainChoice: typeof pageModule;
declare global {
  /** Resolves to what the page did, or "nothing". */
  var flow: Promise<string>;
}

const some = { ...NO_WALLETS, zano: [{ name: "savings" }] };

type Entry = "addWalletWithChainChoice" | "createWalletWithChainChoice";

/** Starts the flow as a click on an "add wallet" button does, on the page of `chain`. */
async function start(
  entry: Entry,
  listAllWallets: object | undefined,
  chain = "zano",
): Promise<Page> {
  const answers = { openChain: { ok: true }, ...(listAllWallets && { listAllWallets }) };
  const page = await openPage("start/get-started.html", { answers });
  await loadModule(page, "lib/page/chain-choice.tsx", "chainChoice");
  await page.evaluate(
    (called, current) => {
      document.documentElement.dataset.chain = current;
      let done = "nothing";
      const onCreateHere = async () => void (done = "create here");
      const onRestoreHere = async () => void (done = "restore here");
      const running = chainChoice[called]({ onCreateHere, onRestoreHere });
      globalThis.flow = running.then(() => localStorage.getItem("qw.welcomeIntent") ?? done);
    },
    entry,
    chain,
  );
  return page;
}

/** Clicks an answer in the open dialog. Returns its title and the answer that Enter would choose. */
async function answer(page: Page, value: string): Promise<string> {
  const button = await page.waitForSelector(`dialog[open] button[value="${value}"]`);
  return button!.evaluate((element) => {
    const title = element.closest("dialog")!.querySelector("h2")!.textContent;
    const suggested = (document.activeElement as HTMLButtonElement).value;
    element.click();
    return `${title}: ${suggested}`;
  });
}

test("doesn't ask for the network while there are no wallets", async () => {
  const adding = await start("addWalletWithChainChoice", NO_WALLETS, "monero");
  assert.equal(await answer(adding, "restore"), "Add a Monero wallet: create");
  assert.equal(await adding.evaluate(() => flow), "restore here");

  const creating = await start("createWalletWithChainChoice", NO_WALLETS);
  assert.equal(await creating.evaluate(() => flow), "create here");
});

test("asks for the network if there are wallets, and lets the user go back to that question", async () => {
  const page = await start("addWalletWithChainChoice", some);
  const seen = [];
  for (const value of ["ethereum", "back", "monero", "restore"]) {
    seen.push(await answer(page, value));
  }
  assert.deepEqual(seen, [
    "Add a wallet: zano",
    "Add an Ethereum wallet: create",
    "Add a wallet: zano",
    "Add a Monero wallet: create",
  ]);
  assert.equal(await page.evaluate(() => flow), "monero:restore");
  const last = await page.evaluate(() => requests.at(-1)!.slice(0, 2));
  assert.deepEqual(last, ["openChain", "monero"]);
});

test("an incomplete list of wallets doesn't count as none", async () => {
  for (const wallets of [undefined, { ...NO_WALLETS, ethereum: undefined }]) {
    const page = await start("createWalletWithChainChoice", wallets, "bitcoin");
    assert.equal(await answer(page, "bitcoin"), "Add a wallet: bitcoin");
    assert.equal(await page.evaluate(() => flow), "create here");
  }
});

test("dismissing a question ends the whole flow", async () => {
  const ways = [
    (page: Page) => page.keyboard.press("Escape"),
    (page: Page) => page.mouse.click(5, 5),
    (page: Page) => page.click("#walletActionDialog .dialogButtons > :last-child"),
  ];
  for (const dismiss of ways) {
    const page = await start("addWalletWithChainChoice", some);
    await answer(page, "zano");
    await page.waitForSelector("#walletActionDialog[open]");
    await dismiss(page);
    assert.equal(await page.evaluate(() => flow), "nothing");
  }
});
