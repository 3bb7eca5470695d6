// The real application on its Ethereum page, with an Ethereum network of its own.
import type { TestContext } from "node:test";
import manifest from "../../package.json" with { type: "json" };
import { startEthereum } from "../../peers/ethereum/index.js";
import { providePriceBrowser } from "../../peers/ethereum/price-browser.js";
import { type ApplicationOptions, startFocusedApplication } from "./application.js";

type EthereumStandIn = Awaited<ReturnType<typeof startEthereum>>;

export async function startEthereumApplication(
  t: Pick<TestContext, "after">,
  {
    ethereum,
    config,
    ...options
  }: Pick<ApplicationOptions, "config" | "dataFolder" | "standIns"> & {
    ethereum?: EthereumStandIn;
  } = {},
) {
  const network = ethereum ?? (await startEthereum());
  if (!ethereum) t.after(() => network.stop());
  const application = await startFocusedApplication(t, {
    ...options,
    env: providePriceBrowser(network.services),
    config: {
      selectedChain: "ethereum",
      whatsNewSeenVersion: manifest.version,
      _networkSelectionSeen: true,
      ...network.settings,
      ...config,
    },
  });
  return { ...application, network };
}
