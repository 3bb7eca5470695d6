/*
 * Drives the contact dialog of the Ethereum page in a browser, with a prepared engine answer for
 * address validation. It unlocks the Send view by hand, enters addresses through one helper that
 * clears the field, types and presses Enter, and reads the engine's recorded calls to see what was
 * asked and stored. The refused entries come first, so that the count of validation calls can be
 * checked while it is still zero.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { openEthereumModules, PASSWORD, WALLET } from "../../support/ethereum-page.js";
import type * as modules from "./send-modules.js";

declare const ether: typeof modules;

const KEY = "zuderud_eviduv_ethereum_contacts";
const ALICE = "0x70997970C51812dc3A010C7d01b50e0d17dc79C8";

test("saves a contact's address with its checksum, and refuses an ENS name", async () => {
  const page = await openEthereumModules("send-modules.ts", "ether", {
    answers: { validateAddress: { ok: true, address: ALICE, hadChecksum: false } },
  });
  await page.evaluate(
    async (walletFile, password) => {
      await ether.loadKeptItems();
      ether.initSend();
      ether.state.currentWalletFile = walletFile;
      ether.setSessionPassword(password);
      document.getElementById("unlockOverlay")!.classList.add("hidden");
      ether.switchView("send");
    },
    WALLET,
    PASSWORD,
  );
  const save = async (address: string) => {
    await page.$eval("#contactAddressInput", (field) => ((field as HTMLInputElement).value = ""));
    await page.type("#contactAddressInput", address);
    await page.keyboard.press("Enter");
  };
  const refuse = async (address: string, reason: RegExp) => {
    await save(address);
    const line = await page.waitForSelector("p#contactDialogError:not([hidden])");
    assert.match(await line!.evaluate(({ textContent }) => textContent), reason);
  };
  const asked = () =>
    page.evaluate(() => engine.calls.filter(([name]) => name === "validateAddress").length);

  await page.click("#btnAddContact");
  await refuse("alice.ETH", /^Save the 0x address, not the ENS name/);
  // Dropping the last character leaves 39 hex digits. Both refusals come from the page itself, as
  // the zero count below shows.
  await refuse(ALICE.slice(0, -1), /expected 0x \+ 40 hex characters/);
  assert.equal(await asked(), 0);
  await save(ALICE.toLowerCase());
  await page.waitForSelector("#contactDialog:not([open])");
  // A recorded call is its name followed by its arguments, so the skipped first item is
  // "keptWrite".
  const [, key, book] = (await page.evaluate(() =>
    engine.calls.find(([name]) => name === "keptWrite"),
  )) as string[];
  assert.equal(key, KEY);
  assert.equal(
    (JSON.parse(book!) as { contacts: { address: string }[] }).contacts[0]!.address,
    ALICE,
  );
  // No name was typed; the expected 7 is the first digit after 0x.
  assert.equal(await page.$eval("#contactBookList .disc", (disc) => disc.textContent), "7");

  await page.click("#btnAddContact");
  await refuse(ALICE.toLowerCase(), /^That address is already in your contacts\.$/);
});
