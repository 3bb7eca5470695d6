/*
 * Runs the bitcoin contact book in a browser page and checks it from the outside. `open` loads the
 * page with canned engine answers and a stored book; the tests then click and type as a user
 * would, and small helpers read back the list, the dialog's error line and the recorded write
 * calls. Assertions run in Node, while callbacks handed to the page run in the browser, so values
 * cross over only as arguments and results.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { openBitcoinModules } from "../../support/bitcoin-page.js";
import type * as modules from "./send-modules.js";

/**
 * Exists only inside the page. The declaration lets callbacks passed to `evaluate` type-check
 * here.
 */
declare const btc: typeof modules;
declare global {
  var book: ReturnType<typeof btc.initContacts>;
}

const KEY = "zuderud_eviduv_bitcoin_contacts";
const ALICE = "bc1qar0srrr7xfkvy5l643lydnw9re59gtzzwf5mdq";
const BOB = "1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNa";

/**
 * The id follows from the name, so two contacts with one name need an explicit id to stay
 * distinct.
 */
const contact = (name: string, address: string) => ({
  id: `c_${name}`,
  name,
  address,
  createdAt: 1,
  updatedAt: 1,
});
const bookOf = (...contacts: object[]) => JSON.stringify({ version: 1, contacts });

/**
 * `answers` is spread last, so a test can replace a default answer or add one, such as a failing
 * `keptWrite`.
 */
async function open(book: string, answers: Record<string, unknown> = {}): Promise<Page> {
  const page = await openBitcoinModules("send-modules.ts", "btc", {
    answers: {
      keptRead: { [KEY]: book },
      keptCopy: "/kept/contacts.json.damaged-1",
      validateAddress: { ok: true, type: "wpkh" },
      ...answers,
    },
  });
  await page.evaluate(async () => {
    // The stored text must have arrived before `initContacts` runs, because that call hands back
    // the book itself and not a promise.
    await btc.loadKeptItems();
    globalThis.book = btc.initContacts();
    // `page.click` presses at the element's position, so an overlay lying on top would receive the
    // click instead.
    document.getElementById("unlockOverlay")!.classList.add("hidden");
    btc.switchView("send");
  });
  return page;
}

/**
 * Gives one array per row in document order, normally disc, title and short address, which is why
 * the tests read the name at index 1.
 */
const rows = (page: Page) =>
  page.$$eval("#contactBookList li", (all) =>
    all.map((row) =>
      [...row.querySelectorAll(".disc, .rowTitle, .mono")].map((part) => part.textContent),
    ),
  );
const notices = (page: Page) =>
  page.$$eval("#contactBookList .notice", (all) => all.map(({ textContent }) => textContent));
/**
 * A call with text as its third entry becomes the parsed book and one without becomes its name, so
 * a copy followed by a write reads as "keptCopy" and then an object.
 */
const writes = (page: Page) =>
  page.evaluate(() =>
    engine.calls
      .filter(([name]) => /^kept(Write|Copy)$/.test(name))
      .map(([name, , text]) => (text ? (JSON.parse(text as string) as object) : name)),
  );
const closed = (page: Page) => page.waitForSelector("#contactDialog:not([open])");

async function save(page: Page, name: string, address: string): Promise<void> {
  for (const [id, text] of [
    ["contactNameInput", name],
    ["contactAddressInput", address],
  ] as const) {
    // `page.type` adds to what a field holds, and the edit form may already be filled, so the
    // field is emptied first.
    await page.$eval(`#${id}`, (field) => ((field as HTMLInputElement).value = ""));
    await page.type(`#${id}`, text);
  }
  // Typing leaves the focus in the address field, so Enter is pressed there.
  await page.keyboard.press("Enter");
}

async function readProblem(page: Page): Promise<string> {
  const line = await page.waitForSelector("p#contactDialogError:not([hidden])");
  return line!.evaluate(({ textContent }) => textContent);
}

test("saves a contact with its address in lower case, and fills the form from it", async () => {
  const page = await open("");
  assert.equal(await page.$("#sendContactPicker:not([hidden])"), null);
  await page.click("#btnAddContact");
  await save(page, ` ${"x".repeat(100)}`, ` ${ALICE.toUpperCase()} `);
  await closed(page);
  const [book] = (await writes(page)) as { version: number; contacts: Record<string, unknown>[] }[];
  // The id and the times differ from run to run, so they are split off and checked by pattern and
  // by equality.
  const { id, createdAt, updatedAt, ...kept } = book!.contacts[0]!;
  assert.match(String(id), /^c_[0-9a-f]{16}$/);
  assert.equal(createdAt, updatedAt);
  // The field takes 80 characters, including the space that is trimmed.
  assert.deepEqual(kept, { name: "x".repeat(79), address: ALICE });

  await page.click(".contactPickerTrigger");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  const filled = await page.$eval("#sendAddress", (field) => (field as HTMLInputElement).value);
  assert.equal(filled, ALICE);
  assert.equal(await page.evaluate(() => document.activeElement!.id), "sendAmount");
});

test("finds a contact by its typed name, including its spaces", async () => {
  const page = await open(bookOf(contact("Anna Adams", ALICE), contact("Anna Berg", BOB)));
  await page.click(".contactPickerTrigger");
  // Both names begin with "anna", so only the space and the "b" after it single out Berg.
  await page.keyboard.type("anna b");
  await page.keyboard.press("Enter");
  const filled = await page.$eval("#sendAddress", (field) => (field as HTMLInputElement).value);
  assert.equal(filled, BOB);
  // `$eval` rejects when nothing matches, and the later `assert.rejects` uses that to show that
  // the name has gone once the address is altered.
  const readName = () => page.$eval("#sendContactName:not([hidden])", (name) => name.textContent);
  assert.equal(await readName(), "Anna Berg");
  await page.type("#sendAddress", "x");
  await assert.rejects(readName);
  assert.equal(await page.$eval("#sendAmount", (field) => (field as HTMLInputElement).value), "");
});

test("refuses invalid and duplicate addresses", async () => {
  const page = await open(bookOf(contact("Alice", ALICE), contact("", BOB)));
  assert.deepEqual(await rows(page), [
    ["A", "Alice", "bc1qar0s…zzwf5mdq"],
    ["1", "1A1zP1eP…v7DivfNa", "1A1zP1eP…v7DivfNa"],
  ]);
  await page.click("#btnAddContact");
  // Bech32 allows all upper or all lower case but no mixture. The canned validator accepts
  // everything, so this refusal has to come from the page's own code.
  const mixedCase = ALICE.replace("bc1q", "bc1Q");
  const refusals = [
    ["", "Enter a Bitcoin address."],
    [mixedCase, "That doesn't look like a Bitcoin address."],
    [ALICE.toUpperCase(), "That address is already in your contacts."],
  ] as const;
  for (const [address, problem] of refusals) {
    await save(page, "", address);
    assert.equal(await readProblem(page), problem);
  }
  // The address is new to the book, so only the name can be refused, and it matches "Alice"
  // despite its case.
  await save(page, "alice", "3J98t1WpEZ73CNmQviecrnyiWrnqRhWNLy");
  assert.equal(
    await readProblem(page),
    "Alice is saved with bc1qar0s…zzwf5mdq. To replace that address, edit the contact. For somebody else, choose another name.",
  );
  await page.evaluate(
    () => (engine.answers.validateAddress = { ok: false, reason: "Of another network" }),
  );
  // BOB is already in the book, yet the validator's reason is expected, so validation has to come
  // before the duplicate check.
  await save(page, "", BOB);
  assert.equal(await readProblem(page), "Of another network");
  assert.deepEqual(await writes(page), []);
});

test("a contact can't be renamed to another one's name, but keeps one that two already share", async () => {
  const page = await open(bookOf(contact("Alice", ALICE), contact("Bob", BOB)));
  await page.click("[aria-label='Edit Bob']");
  // Bob keeps his own address here, which leaves the name as the only conflict.
  await save(page, "alice", BOB);
  assert.match(await readProblem(page), /^Alice is saved with .* choose another name\.$/);
  assert.deepEqual(await writes(page), []);

  const shared = await open(
    bookOf(contact("Alice", ALICE), { ...contact("Alice", BOB), id: "c_2" }),
  );
  // Two rows carry this name, and a click takes the first match. The name stays unchanged while
  // the address becomes a new one.
  await shared.click("[aria-label='Edit Alice']");
  await save(shared, "Alice", "3J98t1WpEZ73CNmQviecrnyiWrnqRhWNLy");
  await closed(shared);
});

test("a contact that can't be saved or deleted stays as it was in the list", async () => {
  const page = await open(bookOf(contact("Alice", ALICE)), {
    keptWrite: { error: "The disk is full." },
  });
  await page.click("#btnAddContact");
  await save(page, "Bob", BOB);
  const notSaved = "Your contacts could not be saved. The disk is full.";
  assert.equal(await readProblem(page), notSaved);
  await page.keyboard.press("Escape");
  assert.equal((await rows(page)).length, 1);

  // A double click is no answer to the question that it brings up.
  await page.click("[aria-label='Delete Alice']", { count: 2 });
  await page.waitForSelector("#contactBookList .danger");
  assert.deepEqual(await notices(page), []);
  await page.click("#contactBookList .danger");
  await page.waitForSelector("#contactBookList [role=alert]");
  assert.equal((await notices(page))[0], notSaved);
  assert.equal((await rows(page)).length, 1);

  // Writes succeed from here on, which shows that the earlier failures left the page usable.
  await page.evaluate(() => delete engine.answers.keptWrite);
  await page.click("[aria-label='Edit Alice']");
  await save(page, "Alicia", ALICE);
  await closed(page);
  assert.equal((await rows(page))[0]![1], "Alicia");

  await page.focus("[aria-label='Delete Alicia']");
  await page.keyboard.press("Enter");
  // Two separate presses do confirm, unlike the double click above, provided that the focus is on
  // the confirming button by the second one.
  await page.keyboard.press("Enter");
  await page.waitForSelector("#btnAddContact:focus");
  assert.deepEqual(await rows(page), []);
});

test("a contact that was deleted and added with another address counts as changed", async () => {
  const page = await open(bookOf(contact("Alice", ALICE)));
  await page.click("[aria-label='Delete Alice']");
  await page.click("[aria-label='Click again to delete: Alice']");
  await page.waitForSelector("#btnAddContact:focus");
  await page.click("#btnAddContact");
  await save(page, "Alice", BOB);
  await closed(page);
  // The deletion was written too, so the latest write is the one that counts.
  const { contacts } = (await writes(page)).at(-1) as { contacts: Record<string, unknown>[] };
  assert.equal(contacts.length, 1);
  // The two are noted one after the other.
  assert.ok(Number(contacts[0]!.addressChangedAt) >= Number(contacts[0]!.createdAt));
});

test("reports a damaged contact book, and copies it before overwriting it", async () => {
  // The cases are broken JSON, a list in place of the book, contacts that are no list, and a null
  // entry beside a readable contact.
  for (const book of [
    "{",
    "[]",
    '{"contacts":5}',
    `{"contacts":[null,${JSON.stringify(contact("Alice", ALICE))}]}`,
  ]) {
    const page = await open(book);
    assert.match((await notices(page))[0]!, /^Your contacts can't be read/, book);
    await page.click("#btnAddContact");
    await save(page, "Bob", BOB);
    await closed(page);
    // The copy has to be the first call recorded, or the damaged text would already be
    // overwritten.
    assert.equal((await writes(page))[0], "keptCopy");
    assert.match((await notices(page))[0]!, /kept as \/kept\/contacts\.json\.damaged-1/);
    assert.equal((await rows(page)).at(-1)![1], "Bob");
  }
});

test("offers to save a new recipient until the user declines for good", async () => {
  const page = await open(bookOf(contact("Alice", ALICE)));
  // `void` drops the returned value, so `evaluate` doesn't wait for an answer that the test itself
  // gives later by clicking.
  const offer = (address: string) =>
    page.evaluate((given) => void book.promptSaveRecipient(given), address);
  await offer(ALICE.toUpperCase());
  assert.equal(await page.$("#saveRecipientDialog"), null);
  await offer(BOB);
  await page.click("#btnSaveRecipientAdd");
  await page.waitForSelector("#contactDialog[open]");
  const address = await page.$eval(
    "#contactAddressInput",
    (field) => (field as HTMLInputElement).value,
  );
  assert.equal(address, BOB);
  await page.keyboard.press("Escape");

  // Escape left BOB unsaved, so the same address can be offered again.
  await offer(BOB);
  await page.click("#btnSaveRecipientNever");
  // The refusal must be stored before the next offer, which is expected to open nothing.
  await page.waitForFunction(
    () => localStorage.getItem("zuderud_eviduv_bitcoin_save_recipient_never") === "1",
  );
  await offer(BOB);
  assert.equal(await page.$("#saveRecipientDialog[open]"), null);
});
