// The Zano Companion setting. Its secret gives access to the wallet without the spend confirmation, so a page
// never sees it, and turning the setting on or copying the secret always requires a fresh password.
import { AUTHORIZATION_REQUIRED_ERROR } from "../../../contract/error-marks.js";
import type { CompanionState } from "../../../contract/records/zano.js";
import { desktop } from "../../../shell/index.js";
import { getConfig, setConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { hasGrantFor } from "../../wallets/password-records.js";
import { getCompanionProxyState, stopCompanionProxy } from "../companion/proxy.js";
import { generateCompanionSecret } from "../program/access-token.js";

const refusal = { ok: false as const, error: AUTHORIZATION_REQUIRED_ERROR };

handle("companion:getState", describeState);

handle("companion:setEnabled", ({ enabled }) => {
  const { companionEnabled, companionSecret } = getConfig();
  if (enabled && !companionEnabled && !hasGrantFor("zano")) return refusal;
  setConfig({
    companionEnabled: Boolean(enabled),
    ...(enabled && !companionSecret && { companionSecret: generateCompanionSecret() }),
  });
  if (!enabled) stopCompanionProxy();
  return describeState();
});

handle("companion:regenerateSecret", () => {
  setConfig({ companionSecret: generateCompanionSecret() });
  return describeState();
});

handle("companion:copySecret", async () => {
  if (!hasGrantFor("zano")) return refusal;
  const { companionSecret } = getConfig();
  if (!companionSecret) return { ok: false, error: "Turn on Zano Companion first." };
  await desktop.writeClipboard(companionSecret);
  return { ok: true };
});

function describeState(): CompanionState {
  const { companionEnabled, companionPort } = getConfig();
  const port = getCompanionProxyState().port ?? companionPort;
  return { ok: true, enabled: companionEnabled, port, bindIp: "127.0.0.1" };
}
