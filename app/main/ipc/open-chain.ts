import type { Answer, Argument } from "../../contract/channels.js";
import { type Chain, CHAINS, NETWORKS, toChain } from "../../contract/networks.js";
import type { ConfigurationChange } from "../../contract/records/configuration.js";
import { applyConfig, getConfig } from "../config/config.js";
import { lastWalletChange } from "../config/last-wallet.js";
import { wipeKeys } from "../notes/keys.js";
import { isWalletMissing } from "../wallet-path.js";
import { closeWalletOf, loadNetwork } from "../wallets/engines.js";
import { endSession } from "../wallets/password-records.js";
import { clearGrants } from "../wallets/wallet-session.js";
import type { Pages } from "../window/pages.js";

/**
 * Switches to a chain's page. This is the boundary between sessions, even when the chain was already open:
 * afterwards no confirmation counts, and only that chain's wallet may still have its password record.
 */
export async function openChain(
  pages: Pages,
  { selectedChain, walletFile }: Argument<"app:openChain">,
): Promise<Answer<"app:openChain">> {
  const chain = toChain(selectedChain);
  if (!pages.getAvailableChains().includes(chain)) {
    throw new Error("This version of the application has no page for that network yet");
  }
  await loadNetwork(chain);
  const previous = toChain(getConfig().selectedChain);
  applyConfig({
    selectedChain: chain,
    forceNetworkSelect: false,
    _networkSelectionSeen: true,
    ...rememberWallet(chain, walletFile),
  });
  clearGrants();
  CHAINS.filter((other) => other !== chain).forEach(endSession);
  if (previous !== chain) {
    if (previous === "zano") wipeKeys();
    closeWalletOf(previous);
  }
  await pages.loadPage(NETWORKS[chain].page);
  return { ok: true, selectedChain: chain };
}

/** Saves the wallet for the page to open on. A missing one is ignored, and the page opens all the same. */
function rememberWallet(chain: Chain, walletFile?: string | null): ConfigurationChange {
  const lastWalletPath = (walletFile ?? "").trim();
  if (!lastWalletPath || isWalletMissing(lastWalletPath)) return {};
  return lastWalletChange(chain, lastWalletPath);
}
