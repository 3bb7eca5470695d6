// The real application on its Bitcoin page, above a Bitcoin network of one server.
import type { TestContext } from "node:test";
import type { Page } from "puppeteer-core";
import manifest from "../../package.json" with { type: "json" };
import { startElectrum } from "../../peers/electrum/index.js";
import { startApplication } from "./application.js";

export async function startBitcoinApplication(
  t: Pick<TestContext, "after">,
  {
    electrum,
    config = {},
    dataFolder,
  }: {
    electrum?: Awaited<ReturnType<typeof startElectrum>>;
    config?: object;
    dataFolder?: string;
  } = {},
) {
  const network = electrum ?? (await startElectrum());
  if (!electrum) t.after(() => network.stop());
  const application = await startApplication(t, {
    dataFolder,
    config: {
      selectedChain: "bitcoin",
      whatsNewSeenVersion: manifest.version,
      _networkSelectionSeen: true,
      bitcoin: { network: "signet", electrumServers: [network.server] },
      ...config,
    },
  });
  // The windows of tests that run side by side take the focus from each other.
  const devTools = await application.page.createCDPSession();
  await devTools.send("Emulation.setFocusEmulationEnabled", { enabled: true });
  return { ...application, network };
}

/** Fills the open Send form and confirms what it comes to. */
export async function pay(page: Page, address: string, amount: string): Promise<void> {
  await page.locator("#sendAddress").fill(address);
  await page.locator("#sendAmount").fill(amount);
  await page.click("#btnSend");
  await page.waitForSelector("#sendConfirmDialog[open]");
  await page.click("#btnConfirmSend");
}
