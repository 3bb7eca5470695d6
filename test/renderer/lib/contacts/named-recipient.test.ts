// Whom a payment went to, in its opened row.
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { shortenAddress } from "../../../../app/renderer/lib/addresses/shorten-address.js";
import { openBitcoinPage } from "../../../support/bitcoin-page.js";
import { ACCOUNTS, openEthereumPage } from "../../../support/ethereum-page.js";
import { ADDRESS, NODE, openMoneroPage } from "../../../support/monero-page.js";
import { PASSWORD } from "../../../support/phrase-page.js";
import { findAccessibilityFaults } from "../../../support/renderer.js";

/**
 * Monero amounts are counted in units of 10^-12 XMR.
 */
const XMR = 10 ** 12;
const BTC_ADDRESS = "bc1qar0srrr7xfkvy5l643lydnw9re59gtzzwf5mdq";
/**
 * The payment below goes from the first account to this second one.
 */
const ETH_ADDRESS = ACCOUNTS[1]!.address;
const INTEGRATED =
  "4LL9oSLmtpccfufTMvppY6JwXNouMBzSkbLYfpAV5Usx3skxNgYeYTRj5UzqtReoS44qo9mtmXCqY45DJ852K5Jv2bYXZKKQePHES9khPK";
const SUBADDRESS =
  "888tNkZrPN6JsEgekjMnABU4TBzc2Dt29EPAvkRxbANsAnjyPbb3iQ1YBRk1UXcdRsiKc9dhwMVgN5S9cQUiyoogDavup3H";

/** As the wallet program lists it. */
const moneroPayment = (...recipients: string[]) => ({
  txid: "ab",
  amount: XMR,
  height: 90,
  confirmations: 11,
  subaddr_index: { major: 0, minor: 0 },
  ...(recipients.length && {
    destinations: recipients.map((address) => ({ address, amount: XMR })),
  }),
});

/**
 * What a test needs to open one network's page with a payment in its history. The three page
 * openers take the same options, so `openRow` can treat them alike.
 */
interface Network {
  chain: string;
  open: typeof openMoneroPage;
  /** Whom the newest payment went to. */
  address: string;
  /**
   * Replies by method name. The history among them has to contain a payment to `address`.
   */
  answers: Record<string, unknown>;
}

/**
 * Kept apart from the list because the last test reuses it with other replies.
 */
const MONERO: Network = {
  chain: "monero",
  open: openMoneroPage,
  address: SUBADDRESS,
  answers: { get_transfers: { out: [moneroPayment(SUBADDRESS)] } },
};

/**
 * Each history has a single outgoing payment, so the newest row is also the only one and has one
 * recipient. Amounts are strings in the smallest unit: 250000000000000000 with 18 decimals is 0.25
 * ETH.
 */
const NETWORKS: Network[] = [
  MONERO,
  {
    chain: "bitcoin",
    open: openBitcoinPage,
    address: BTC_ADDRESS,
    answers: {
      validateAddress: { ok: true, type: "wpkh" },
      history: {
        ok: true,
        items: [
          {
            txid: "ab",
            height: 90,
            confirmations: 11,
            amountSat: "5000",
            direction: "out",
            toAddress: BTC_ADDRESS,
          },
        ],
      },
    },
  },
  {
    chain: "ethereum",
    open: openEthereumPage,
    address: ETH_ADDRESS,
    answers: {
      validateAddress: { ok: true, address: ETH_ADDRESS },
      history: {
        ok: true,
        accountIndex: 0,
        unavailable: false,
        rows: [
          {
            hash: "0xab",
            kind: "eth",
            direction: "out",
            amountAtomic: "250000000000000000",
            symbol: "ETH",
            decimals: 18,
            from: ACCOUNTS[0]!.address,
            to: ETH_ADDRESS,
            nonce: 1,
            timestamp: 1_798_000_000,
            blockNumber: 90,
            confirmations: 20,
            status: "confirmed",
          },
        ],
      },
    },
  },
];

/**
 * The tests compare exact text, so these two lengths must be the ones that the opened row uses.
 */
const shorten = (address: string) => shortenAddress(address, 10, 8);

/** The unlocked page with the newest payment's row opened. */
async function openRow({ chain, open, answers }: Network): Promise<Page> {
  const page = await open({
    config: {
      [chain]: { lastWalletPath: "/wallets/savings", daemonAddress: NODE },
      whatsNewSeenVersion: "2.14.20",
    },
    answers,
  });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  const row = await page.waitForSelector("#historyList .historyRow");
  // A click from within the page works even if the row is out of view or something lies over it.
  await row!.evaluate((button) => (button as HTMLElement).click());
  return page;
}

/**
 * Only elements without a further div or span inside are read; otherwise a wrapper would repeat
 * the text of its parts. A saved contact gives the name and then the address. The text is read
 * from the document, so the row may be out of sight.
 */
const readRecipients = (page: Page) =>
  page.$$eval(".rowDetails .summary > div", (lines) =>
    lines
      .filter((line) => line.querySelector("dt")!.textContent === "To")
      .flatMap((line) =>
        [...line.querySelectorAll("dd :is(div, span):not(:has(div, span))")].map(
          ({ textContent }) => textContent,
        ),
      ),
  );

/**
 * Fields that aren't given keep their content, which is how the edit below changes a name and
 * leaves the address. Enter is pressed in the field filled last, and the function returns once the
 * dialog has closed.
 */
async function fillContact(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [id, text] of Object.entries(fields)) await page.locator(`#${id}`).fill(text);
  await page.keyboard.press("Enter");
  await page.waitForSelector("#contactDialog:not([open])");
}

// Registers a separate test for each network, so a failure names the network it happened on.
for (const network of NETWORKS) {
  const { chain, address } = network;
  const shown = shorten(address);
  test(`${chain}: an opened row follows the contact book`, async () => {
    const page = await openRow(network);
    assert.deepEqual(await readRecipients(page), [shown]);

    // The row stays open behind the contact book, so the same row is read after each change and
    // has to update without being opened again.
    await page.$eval("#btnOpenSend", (item) => (item as HTMLElement).click());
    await page.click("#btnAddContact");
    await fillContact(page, { contactNameInput: "Alice", contactAddressInput: address });
    assert.deepEqual(await readRecipients(page), ["Alice", shown]);
    await page.click('#contactBookList [aria-label^="Edit"]');
    await fillContact(page, { contactNameInput: "Alice Adams" });
    assert.deepEqual(await readRecipients(page), ["Alice Adams", shown]);
    // Deleting takes a second click to confirm. The picker is hidden once the book is empty, and
    // waiting for that keeps the old name from being read.
    await page.click('#contactBookList [aria-label^="Delete"]');
    await page.click("#contactBookList .danger");
    await page.waitForSelector("#sendContactPicker[hidden]");
    assert.deepEqual(await readRecipients(page), [shown]);
  });
}

// The first text is the list in which the wallet program reports the payment. A payment without
// recipients has no `destinations` at all, and its row then has no recipient.
test("a Monero payment names each recipient once, and none that the program doesn't know", async () => {
  const cases: [list: string, recipients: string[]][] = [
    ["pending", [INTEGRATED]],
    ["failed", [SUBADDRESS]],
    ["out", [SUBADDRESS, INTEGRATED, SUBADDRESS]],
    ["out", [ADDRESS]],
    ["out", []],
    ["in", []],
  ];
  for (const [list, recipients] of cases) {
    const answers = { get_transfers: { [list]: [moneroPayment(...recipients)] } };
    const page = await openRow({ ...MONERO, answers });
    // A set keeps the first of equal addresses and their order, so three recipients of which two
    // are the same give two lines.
    const shown = [...new Set(recipients)].map(shorten);
    assert.deepEqual(await readRecipients(page), shown, list);
    assert.deepEqual(await findAccessibilityFaults(page), []);
  }
});
