// The real application on its Bitcoin page, with a Bitcoin network of one server.
import type { TestContext } from "node:test";
import manifest from "../../package.json" with { type: "json" };
import { startElectrum } from "../../peers/electrum/index.js";
import { startFocusedApplication } from "./application.js";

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
  const application = await startFocusedApplication(t, {
    dataFolder,
    config: {
      selectedChain: "bitcoin",
      whatsNewSeenVersion: manifest.version,
      _networkSelectionSeen: true,
      bitcoin: { network: "signet", electrumServers: [network.server] },
      ...config,
    },
  });
  return { ...application, network };
}
