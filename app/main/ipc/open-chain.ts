import { existsSync } from "node:fs";
import type { Answer, Argument } from "../../bridge/channels.js";
import type { Chain } from "../../bridge/records/application.js";
import type { ConfigurationChange } from "../../bridge/records/configuration.js";
import { stopChain } from "../chain-backends.js";
import { CHAINS, isChain } from "../chains.js";
import { getConfig, setConfig } from "../config.js";
import { CHAIN_PAGES } from "../first-page.js";
import { wipeKeys } from "../notes-sync.js";
import { clearGrants } from "../wallet-session.js";
import type { Pages } from "./pages.js";
import { endSession } from "./password-records.js";

function toChain(value: unknown): Chain {
  return isChain(value) ? value : "zano";
}

/** The page opens on the wallet used last. A wallet that isn't there is no reason to stay. */
function rememberWallet(chain: Chain, walletFile?: string | null): ConfigurationChange {
  const lastWalletPath = (walletFile ?? "").trim();
  // A Monero wallet can be restored from its keys file alone.
  const files = chain === "monero" ? [lastWalletPath, `${lastWalletPath}.keys`] : [lastWalletPath];
  if (!lastWalletPath || !files.some((file) => existsSync(file))) return {};
  return chain === "zano" ? { lastWalletPath } : { [chain]: { lastWalletPath } };
}

/**
 * Changes to a chain's page. This is the boundary between sessions: afterwards no confirmation counts
 * and only that chain's wallet may still have its password record, also when the chain was open before.
 */
export async function openChain(
  pages: Pages,
  { selectedChain, walletFile }: Argument<"app:openChain">,
): Promise<Answer<"app:openChain">> {
  const chain = toChain(selectedChain);
  if (!pages.getAvailableChains().includes(chain)) {
    throw new Error("This version of the application has no page for that network yet");
  }
  const previous = toChain(getConfig().selectedChain);
  setConfig({
    selectedChain: chain,
    forceNetworkSelect: false,
    _networkSelectionSeen: true,
    ...rememberWallet(chain, walletFile),
  });
  clearGrants();
  CHAINS.filter((other) => other !== chain).forEach(endSession);
  if (previous !== chain) {
    if (previous === "zano") wipeKeys();
    stopChain(previous);
  }
  await pages.loadPage(CHAIN_PAGES[chain]);
  return { ok: true, selectedChain: chain };
}
