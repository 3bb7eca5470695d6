// Thirty wallets on four networks, and the ways to open each of them.
import { rmSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import manifest from "../../package.json" with { type: "json" };
import { NETWORKS } from "../../app/contract/networks.js";
import { startFocusedApplication } from "../support/application.js";
import { pickWallet } from "../support/wallet-chooser.js";
import { waitForText } from "../support/zano-application.js";

/**
 * Thirty in total. The constant type keeps the chain names literal, so they can index NETWORKS.
 */
const WALLET_COUNTS = [
  ["zano", 12],
  ["monero", 8],
  ["bitcoin", 7],
  ["ethereum", 3],
] as const;

test("opens one wallet among thirty with one click, and says if it no longer exists", async (t) => {
  // Numbering starts at 0, so the files run from "zano 0" to "zano 11" and from "ethereum 0" to
  // "ethereum 2".
  const files = WALLET_COUNTS.flatMap(([chain, length]) =>
    Array.from({ length }, (_, index) => {
      const { walletsFolder, walletFileEnding } = NETWORKS[chain];
      return path.join("Zuderud Eviduv", walletsFolder, `${chain} ${index}${walletFileEnding}`);
    }),
  );
  // The contents aren't real wallets, which is enough because the test stops at the password
  // prompt. The only Bitcoin server is a port on this computer.
  const { page, dataFolder } = await startFocusedApplication(t, {
    config: {
      selectedChain: "bitcoin",
      _networkSelectionSeen: true,
      whatsNewSeenVersion: manifest.version,
      bitcoin: { network: "signet", electrumServers: [{ host: "127.0.0.1", port: 1 }] },
    },
    files: Object.fromEntries(files.map((file) => [file, "locked"])),
  });
  // Compares the whole name without its ending, so "zano 1" wouldn't find "zano 10".
  const fileOf = (name: string) =>
    path.join(
      dataFolder,
      files.find((file) => path.parse(file).name === name)!,
    );

  const listed = (count: number) =>
    page.waitForFunction(
      (wanted) => document.querySelectorAll("#welcomeWalletList li").length === wanted,
      {},
      count,
    );
  await listed(30);
  // Deleted after the list was drawn, so the entry can still be clicked and the loss is noticed on
  // opening.
  rmSync(fileOf("ethereum 1"));
  await page.locator("#welcomeWalletList ::-p-text(ethereum 1)").click();
  await waitForText(page, "#walletGoneDialog", "“ethereum 1” is no longer at");
  await page.keyboard.press("Enter");

  await page.click("#btnWalletSwitch");
  await page.waitForSelector(".walletMenu.open");
  rmSync(fileOf("zano 7"));
  // This matches part of a text, and no other name contains "zano 7", whereas "zano 1" would also
  // fit "zano 10".
  await page.locator(".walletMenu ::-p-text(zano 7)").click();
  await waitForText(page, "#walletGoneDialog", "“zano 7” is no longer at");
  await page.keyboard.press("Enter");
  // Both missing wallets have left the list: 30 − 2 = 28.
  await listed(28);

  await pickWallet(page, fileOf("ethereum 2"));
  // The start was on Bitcoin, so opening this wallet must also change the network.
  await page.waitForSelector("html[data-chain=ethereum] #unlockOverlay:not(.hidden)");
  await waitForText(page, "#unlockWalletLabel", "ethereum 2");
});
