import type { ConfigurationChange } from "../../contract/records/configuration.js";
import { findUnreadSettings, getConfig, onConfigChange, setConfig } from "../config/config.js";
import { configChangeRefusal, configForWindow } from "../config/setting-access.js";
import { handle } from "../handle.js";
import { hasGrantFor } from "../wallets/password-records.js";
import { validateLoopbackBindIp, validateRpcPort } from "../wallets/validators.js";
import { chainOfUrl } from "../window/app-pages.js";
import { pages } from "../window/pages.js";

onConfigChange((config) => pages.getWindow()?.send("config:changed", configForWindow(config)));

handle("config:get", () => withFailure("config read failed", () => configForWindow(getConfig())));

handle("config:findUnread", findUnreadSettings);

handle("config:set", (change, { frameUrl }) => {
  checkRpcPlaces(change ?? {});
  const chain = pages.getLoadedChain();
  const hasGrant = chain !== null && hasGrantFor(chain);
  const refusal = configChangeRefusal(change, getConfig(), {
    hasGrant,
    page: chainOfUrl(frameUrl),
  });
  if (refusal !== null) throw new Error(refusal);

  // A page sends back the address in use, which in a development run doesn't come from the file.
  const accepted = { ...change };
  delete accepted.zavarPartnerProxyBase;
  return withFailure("config write failed", () => configForWindow(setConfig(accepted)));
});

function withFailure<T>(failure: string, operation: () => T): T {
  try {
    return operation();
  } catch (error) {
    throw new Error(`${failure}: ${(error as Error).message}`, { cause: error });
  }
}

/** Throws with sentences for the user, who typed these values in Settings. */
function checkRpcPlaces({ monero, ...zano }: ConfigurationChange): void {
  for (const place of [zano, monero]) {
    if (place?.walletRpcBindIp !== undefined) validateLoopbackBindIp(place.walletRpcBindIp);
  }
  if (zano.walletRpcBindPort !== undefined) validateRpcPort(zano.walletRpcBindPort);
}
