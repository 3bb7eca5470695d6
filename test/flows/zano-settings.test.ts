import assert from "node:assert/strict";
import { cpSync, mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { startFocusedApplication } from "../support/application.js";
import { refuseToClose } from "../support/refuse-to-close.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import {
  PASSWORD,
  startZanoApplication,
  unlock,
  unlocked,
  waitForText,
} from "../support/zano-application.js";

const PLUGIN = {
  "plugin.json": JSON.stringify({
    name: "greeter",
    version: "1.0.0",
    ipcNamespace: "greetings",
    main: "main.mjs",
    renderer: "page.js",
    nav: [{ id: "hello", label: "Greeter" }],
  }),
  "main.mjs": `export function register({ ipc }) {
    ipc.handle("greet", (name) => "Hello " + name);
  }`,
  "page.js": `import { findZano } from "./balances.js";
  export async function mount(container, api) {
    const { totalAtomic } = findZano(api.getWalletBalances());
    container.textContent = await api.invoke("greet", totalAtomic);
  }`,
  "balances.js": `export const findZano = (balances) =>
    balances.find(({ ticker }) => ticker === "ZANO");`,
};

/** Installs a copy of the application with the plug-in beside it. Returns the program to start. */
function installPlugin(): string {
  const folder = temporaryFolder();
  const application = path.join(folder, "application");
  cpSync("dist", path.join(application, "dist"), { recursive: true });
  cpSync("package.json", path.join(application, "package.json"));
  symlinkSync(path.resolve("node_modules"), path.join(application, "node_modules"), "junction");
  const plugin = path.join(folder, "plugins/greeter");
  mkdirSync(plugin, { recursive: true });
  for (const [name, text] of Object.entries(PLUGIN)) writeFileSync(path.join(plugin, name), text);
  return path.join(application, "dist/app/main/main.js");
}

async function retype(page: Page, id: string, text: string): Promise<void> {
  await page.click(`#${id}`, { count: 3 });
  await page.keyboard.type(text);
  await page.keyboard.press("Tab");
}

test("changed settings apply to the running wallet", async (t) => {
  const { page, network, wallet } = await startZanoApplication(t);
  await unlock(page);
  await unlocked(page);
  await waitForText(page, ".balanceCard", "ZANO40");

  await page.click("#navSettings");
  await page.click("#infoSettingsTab");
  await page.waitForFunction(
    (address) => document.querySelector<HTMLInputElement>("#cfgDaemon")!.value === address,
    {},
    network.nodeAddress,
  );
  const sameNode = network.nodeAddress.replace("127.0.0.1", "localhost");
  await retype(page, "cfgDaemon", sameNode);
  await page.waitForFunction(
    async (address) => {
      const { status, daemonAddress } = await zano.simplewalletState();
      return status === "running" && daemonAddress === address;
    },
    {},
    sameNode,
  );

  await retype(page, "cfgBindPort", "70000");
  await waitForText(page, "#cfgBindPortMessage", "Settings save failed: ");
  assert.notEqual(
    await page.evaluate(async () => (await zano.configGet()).walletRpcBindPort),
    70000,
  );

  await page.click("#walletSettingsTab");
  // Long enough for the test to see the scan, and to end this before the wallet opens again.
  network.misbehave(wallet.address, { scanMs: 5000 });
  await page.click("#btnSettingsRescanWallet");
  await page.locator("#btnConfirmRescan").click();
  await page.locator("#pwdConfirmInput").fill(PASSWORD);
  await page.keyboard.press("Enter");
  await waitForText(page, "#rescanProgressText", "Scanning — ");
  assert.equal(await refuseToClose(page), "beforeunload");
  network.misbehave(wallet.address);
  await page.waitForSelector("#btnRescanCancel:enabled");
  assert.equal(await page.$eval("#rescanProblem", (line) => line.textContent), "");

  await page.waitForFunction(
    async () => Object.keys((await zano.configGet()).pendingFullScan).length === 0,
  );
  await page.click("#navWallet");
  await waitForText(page, ".balanceCard", "ZANO40");
});

test("a plug-in that the user turns on works from the next start", async (t) => {
  const command = [installPlugin()];
  const first = await startZanoApplication(t, { command });
  await unlock(first.page);
  await unlocked(first.page);
  await waitForText(first.page, ".balanceCard", "ZANO40");
  await first.page.click("#navSettings");
  await first.page.click("#pluginsSettingsTab");
  await first.page.locator("#pluginsList .switch").click();
  await first.page.locator("#pwdConfirmInput").fill(PASSWORD);
  await first.page.keyboard.press("Enter");
  await first.page.waitForSelector("#pluginRestartDialog[open]");
  await first.quit();

  const { dataFolder, network } = first;
  const { page } = await startFocusedApplication(t, { dataFolder, command, env: network.env });
  await unlock(page);
  await unlocked(page);
  await waitForText(page, ".balanceCard", "ZANO40");
  await page.click("#pluginNav_greeter_hello");
  await waitForText(page, "#pluginView_greeter", "Hello 40000000000000");
});
