// The exchanges behind the operator's proxy, for the application's own requests.
import { after } from "node:test";
import { setConfig } from "../../app/main/config/config.js";
import { startSwapExchanges } from "../../peers/swap-exchanges/index.js";

export const exchanges = await startSwapExchanges();
after(() => exchanges.stop());
setConfig({ zavarPartnerProxyBase: `${exchanges.url}// ` });

/** The paths requested since the last call. */
export function takePaths(): string[] {
  return exchanges.requests.splice(0).map(({ path }) => path);
}
