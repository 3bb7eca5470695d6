// The real application on its Ethereum page, above an Ethereum network of its own.
import type { TestContext } from "node:test";
import type { Page } from "puppeteer-core";
import manifest from "../../package.json" with { type: "json" };
import { COINGECKO_URL } from "../../app/bridge/build-settings.js";
import { startEthereum } from "../../peers/ethereum/index.js";
import { startApplication } from "./application.js";

export type EthereumStandIn = Awaited<ReturnType<typeof startEthereum>>;

export async function startEthereumApplication(
  t: Pick<TestContext, "after">,
  {
    ethereum,
    config = {},
    dataFolder,
  }: { ethereum?: EthereumStandIn; config?: object; dataFolder?: string } = {},
) {
  const network = ethereum ?? (await startEthereum());
  if (!ethereum) t.after(() => network.stop());
  const application = await startApplication(t, {
    dataFolder,
    config: {
      selectedChain: "ethereum",
      whatsNewSeenVersion: manifest.version,
      _networkSelectionSeen: true,
      ...network.settings,
      ...config,
    },
  });
  const { page } = application;
  // The windows of tests that run side by side take the focus from each other.
  const devTools = await page.createCDPSession();
  await devTools.send("Emulation.setFocusEmulationEnabled", { enabled: true });
  await providePrices(page, network);
  return { ...application, network };
}

/** The page asks the price source itself. */
async function providePrices(page: Page, { services }: EthereumStandIn): Promise<void> {
  const devTools = await page.createCDPSession();
  const answer = async (requestId: string, url: string) => {
    const response = await services.fetch(url);
    await devTools.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: response.status,
      responseHeaders: [{ name: "Access-Control-Allow-Origin", value: "*" }],
      body: Buffer.from(await response.arrayBuffer()).toString("base64"),
    });
  };
  devTools.on("Fetch.requestPaused", ({ requestId, request }) => {
    // The page may be gone before its answer.
    answer(requestId, request.url).catch(() => {});
  });
  await devTools.send("Fetch.enable", { patterns: [{ urlPattern: `${COINGECKO_URL}/*` }] });
}
