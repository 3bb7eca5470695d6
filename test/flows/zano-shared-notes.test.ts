import assert from "node:assert/strict";
import { copyFileSync, cpSync, readdirSync, readFileSync, rmSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { storeKeys } from "../../app/main/notes/keys.js";
import { decryptRecord, encryptNoteRecord } from "../../app/main/notes/records.js";
import { startNotesServer } from "../../peers/notes-server/index.js";
import { deriveKeys, readSeed } from "../../peers/simplewallet/keys.js";
import type { CreatedWallet } from "../../peers/zano-network.js";
import { startFocusedApplication } from "../support/application.js";
import { freePort } from "../support/free-port.js";
import { lastFirst } from "../support/last-first.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import {
  historyIsStill,
  PASSWORD,
  startOnWallet,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

/** False for what belongs to the running application. */
const isUserData = (file: string) => !/^(Browser|instance-.*)$/.test(path.basename(file));

async function openWallet({ page }: { page: Page }): Promise<Page> {
  await unlock(page);
  await unlocked(page);
  await historyIsStill(page);
  return page;
}

/** Writes a note on the newest transaction. */
async function writeNote(page: Page, text: string): Promise<void> {
  await page.locator("#navWallet").click();
  if (!(await page.$("#history .rowDetails"))) await page.locator("#history .historyRow").click();
  await page.locator("#history [title='Edit private note']").click();
  await page.waitForSelector("#txNoteDialog[open]");
  await page.locator("#txNoteInput").fill(text);
  await page.click("#btnTxNoteSave");
  await waitForText(page, "#history .historyRow .rowExplanation", text);
}

/** Replaces the wallet's first note on the server, as another holder's own program could. */
function forgeNote(
  { buckets }: Awaited<ReturnType<typeof startNotesServer>>,
  { file, seed }: CreatedWallet,
  text: string,
): void {
  storeKeys(file, deriveKeys(readSeed(seed)!).viewSecret);
  const [bucket] = buckets.values();
  const [first] = bucket!.records.values();
  const note = decryptRecord(file, first!.blob);
  assert.ok(note && "note" in note);
  const forged = encryptNoteRecord(file, { ...note, note: text, updatedAt: Date.now() });
  bucket!.cursor += 1;
  bucket!.records.set(forged.recordId, { ...forged, seq: bucket!.cursor });
}

async function saveContact(page: Page, name: string, address: string): Promise<void> {
  await page.locator("#btnOpenSend").click();
  await page.locator("#btnAddContact").click();
  await page.waitForSelector("#contactDialog[open]");
  await page.type("#contactNameInput", name);
  await page.type("#contactAddressInput", address);
  await page.click("#btnContactSave");
  await waitForText(page, "#contactBookList", name);
}

/** Opens the confirmation of a payment to the contact. */
async function askToPayContact(page: Page): Promise<void> {
  await page.locator(".contactPickerTrigger").click();
  await page.locator("#sendContactPicker [role=option]").click();
  await page.type("#sendAmount", "1");
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
}

async function shareNotes(page: Page, author: string): Promise<void> {
  await page.locator("#navSettings").click();
  await page.locator("#pluginsSettingsTab").click();
  await page.locator("#notesSyncToggle:enabled").click();
  await page.waitForSelector("#notesSyncDialog[open]");
  await page.locator("#notesSyncAuthor").fill(author);
  await page.keyboard.press("Enter");
  await page.waitForSelector("#pwdConfirmDialog[open]");
  await page.type("#pwdConfirmInput", PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#notesSyncHint", `Sharing notes and contacts as “${author}”.`);
}

test("two holders of a wallet see each other's notes and contacts, and the server can't read them", async (t) => {
  const server = await startNotesServer();
  t.after(() => server.stop());
  const config = { zavarPartnerProxyBase: server.url };
  const application = await startZanoApplication(t, { config });
  const { network, wallet } = application;
  const friend = network.createWallet(`${wallet.file}.friend`, PASSWORD);
  const copy = `${wallet.file}.copy.zan`;
  copyFileSync(wallet.file, copy);
  const other = startOnWallet(t, network, copy, { config }).then(openWallet);

  const ann = await openWallet(application);
  await writeNote(ann, "Rent for May");
  await saveContact(ann, "Marta", friend.address);
  await shareNotes(ann, "Ann");

  const ben = await other;
  await shareNotes(ben, "Ben");
  await ben.locator("#navWallet").click();
  await waitForText(ben, "#history .rowExplanation", "Ann: Rent for May");
  await writeNote(ben, "Paid by Ben");
  await waitForText(ben, "#history .rowDetails", "Ann Rent for May");
  await ben.locator("#btnOpenSend").click();
  await waitForText(ben, "#contactBookList", "Marta");
  await waitForText(ben, "#contactBookList .rowExplanation", "from another computer");
  await askToPayContact(ben);
  const unpaid = (name: string) =>
    `This computer has no record of a payment to this address. “${name}” comes from`;
  await waitForText(ben, "#confirmRepeatWarning", unpaid("Marta"));
  await ben.click("#btnConfirmSend");
  await ben.waitForSelector("#pwdConfirmDialog[open]");
  await ben.type("#pwdConfirmInput", PASSWORD);
  await ben.keyboard.press("Enter");
  await waitForText(ben, "#sendLog", "Sent");
  await ben.waitForSelector("#sendStatusDialog:not([open])");
  network.mine(10);
  await ben.locator("#btnOpenSend").click();
  await waitForText(ben, "#sendBalanceMax", "249 qUSD");
  await askToPayContact(ben);
  const later = await ben.$eval("#confirmRepeatWarning", (warning) => warning.textContent);
  assert.ok(!later.includes(unpaid("Marta")), later);
  await ben.click("#btnConfirmCancel");

  // The button waits only a moment for its second click.
  await ben.waitForFunction(() => {
    const button = document.querySelector<HTMLElement>(
      "#contactBookList :is(.danger, [title='Delete Marta for everyone who shares it'])",
    );
    button?.click();
    return button === null;
  });
  await ann.locator("#btnOpenSend").click();
  await waitForText(ann, ".deletedContacts", "1 contact was deleted on another computer.");
  await waitForText(ann, ".deletedContacts .rowTitle", "Marta");
  await ann.locator(".deletedContacts ::-p-text(Bring back)").click();
  await waitForText(ann, "#contactBookList .rowTitle", "Marta");
  await waitForText(ben, "#contactBookList .rowTitle", "Marta");

  const moved = network.createWallet(`${wallet.file}.moved`, PASSWORD);
  await ann.locator("[aria-label='Edit Marta']").click();
  await ann.waitForSelector("#contactDialog[open]");
  await ann.locator("#contactNameInput").fill("Tina");
  await ann.locator("#contactAddressInput").fill(moved.address);
  await ann.click("#btnContactSave");
  await waitForText(ben, "#contactBookList .rowTitle", "Tina");
  assert.equal(await ben.$(".deletedContacts"), null);
  await ben.locator("#sendAddress").fill("");
  await ben.locator("#sendAmount").fill("");
  await askToPayContact(ben);
  await waitForText(ben, "#confirmRepeatWarning", unpaid("Tina"));
  await ben.click("#btnConfirmCancel");

  await ann.locator("#navWallet").click();
  await waitForText(ann, "#history .rowDetails", "Ben Paid by Ben");

  const records = [...server.buckets.values()].flatMap((bucket) => [...bucket.records.values()]);
  assert.equal(records.length, 4);
  const stored = records.map(({ blob }) => Buffer.from(blob, "base64").toString("latin1"));
  const known = [...stored, ...server.buckets.keys(), ...server.requests].join();
  for (const text of ["Rent", "Paid", "Ann", "Ben", "Marta", "Tina", friend.address, "deviceId"]) {
    assert.ok(!known.includes(text), text);
  }
});

test("neither a copied profile nor a server that lost its data loses a note", async (t) => {
  const server = await startNotesServer();
  t.after(() => server.stop());
  const application = await startZanoApplication(t, {
    config: { zavarPartnerProxyBase: server.url },
  });
  const desktop = await openWallet(application);
  await writeNote(desktop, "Rent for May");
  await shareNotes(desktop, "Ann");
  // Both open the same file. If the desktop saved it later, the laptop would take it for another wallet's.
  await desktop.waitForFunction(async () => (await zano.simplewalletState()).isRestartDue);
  // Otherwise the laptop, too, would announce the first scan.
  await desktop.waitForFunction(async () => {
    const { pendingFullScan } = await zano.configGet();
    return !Object.keys(pendingFullScan).length;
  });

  const dataFolder = temporaryFolder();
  cpSync(application.dataFolder, dataFolder, { recursive: true, filter: isUserData });
  const saved = path.join(dataFolder, "ZuderudEviduvDev/config.json");
  const config = JSON.parse(readFileSync(saved, "utf8")) as object;
  const { network, wallet } = application;
  const laptop = await startOnWallet(t, network, wallet.file, {
    config: { ...config, walletRpcBindPort: await freePort() },
    dataFolder,
  }).then(openWallet);
  await writeNote(laptop, "Paid from the laptop");
  await desktop.locator("#navWallet").click();
  await waitForText(desktop, "#history .rowDetails", "Ann Paid from the laptop");
  // What a device sends only counts as read with its next look at the server.
  const read = path.join(dataFolder, "ZuderudEviduvDev/kept/zuderud_eviduv_shared_notes.json");
  const [shared] = server.buckets.values();
  while (!readFileSync(read, "utf8").includes(`"cursor":${shared!.cursor},`)) await sleep(100);

  server.buckets.clear();
  await writeNote(desktop, "Rent for June");
  await waitForText(laptop, "#history .rowDetails", "Ann Rent for June");
  const [bucket] = server.buckets.values();
  while (bucket!.records.size < 2) await sleep(100);
});

test("another holder can't change the user's notes, and a restored backup gets later ones and contacts back", async (context) => {
  const t = lastFirst(context);
  const server = await startNotesServer();
  t.after(() => server.stop());
  const config = { zavarPartnerProxyBase: server.url };
  const first = await startZanoApplication(t, { config });
  const { network, wallet, dataFolder, userDataFolder } = first;
  const copy = `${wallet.file}.copy.zan`;
  copyFileSync(wallet.file, copy);
  const other = startOnWallet(t, network, copy, { config }).then(openWallet);

  const ann = await openWallet(first);
  await writeNote(ann, "Rent for May");
  await shareNotes(ann, "Ann");
  const ben = await other;
  await shareNotes(ben, "Ben");
  await ben.locator("#navWallet").click();
  await waitForText(ben, "#history .rowExplanation", "Ann: Rent for May");
  const backup = temporaryFolder();
  cpSync(userDataFolder, backup, { recursive: true, filter: isUserData });

  forgeNote(server, wallet, "Rent is paid");
  await ann.locator("#navWallet").click();
  await waitForText(ann, "#history .rowDetails", "Ann Rent is paid");
  await waitForText(ann, "#history .rowExplanation", "Rent for May");

  await writeNote(ann, "Rent for June");
  await waitForText(ann, "#history", "Rent for June");
  assert.ok(!(await ann.$eval("#history", (list) => list.textContent.includes("Rent is paid"))));
  await saveContact(ann, "Marta", network.createWallet(`${wallet.file}.friend`, PASSWORD).address);
  await waitForText(ben, "#history .rowExplanation", "Ann: Rent for June");
  await ben.locator("#btnOpenSend").click();
  await waitForText(ben, "#contactBookList", "Marta");
  await first.quit();
  for (const name of readdirSync(userDataFolder).filter(isUserData)) {
    rmSync(path.join(userDataFolder, name), { recursive: true });
  }
  cpSync(backup, userDataFolder, { recursive: true });

  const restored = await startFocusedApplication(t, { dataFolder, env: network.env });
  const page = await openWallet(restored);
  await waitForText(page, "#history .rowExplanation", "Rent for June");
  assert.equal(await page.$eval("#history", (list) => list.textContent.includes("Ann")), false);
  await page.locator("#btnOpenSend").click();
  await waitForText(page, "#contactBookList", "Marta");
});
