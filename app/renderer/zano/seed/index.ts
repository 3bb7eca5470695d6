// Shows a wallet's seed: for the user to write down when the wallet is new, and later, with its keys,
// on request.
import { initSeedBackup } from "../../lib/seed/back-up-seed.js";
import { createSeedReveal } from "../../lib/seed/seed-reveal.js";
import { extractSeedWords, readZanoSeed } from "../../lib/seed/zano-seed.js";
import { showUnlockedWallet } from "../session/open-wallet.js";
import { currentSession, getSessionPassword, onSessionChange, state } from "../state.js";
import { onViewShown, switchView } from "../views.js";
import { SECRETS } from "./seed-dialogs.js";

/** What the wallet program prints for a view-only wallet. */
const NO_KEY = /^0+$/;

export function initSeedViews(): void {
  createSeedReveal({
    secrets: SECRETS,
    fetchSecrets,
    getSessionPassword,
    getWalletFile: () => state.currentWalletFile,
    isPasswordSent: true,
    currentSession,
    onSessionChange,
    pendingLabel: "Loading...",
  });
  initSeedBackup({
    state,
    session: { getSessionPassword, currentSession, onSessionChange },
    switchView,
    onViewShown,
    showWallet: showUnlockedWallet,
    fetchSeed: async (password) => ({
      words: await readZanoSeed({ walletFile: state.currentWalletFile, password }),
    }),
  });
}

async function fetchSecrets(password: string) {
  const walletFile = state.currentWalletFile || (await zano.getPaths()).walletPath;
  const wallet = { walletFile, password };
  const { output } = await zano.walletShowSeed(wallet);
  const seed = extractSeedWords(output).join(" ");
  const problem = seed ? "" : describeMissingSeed(output);
  // Like the seed, each pair of keys takes a separate run of the wallet program.
  const later = [
    async () => {
      const keys = await zano.walletShowKeys({ ...wallet, power: "view" });
      return { viewSecret: keys.secret, viewPublic: keys.public };
    },
    async () => {
      const keys = await zano.walletShowKeys({ ...wallet, power: "spend" });
      return { spendSecret: NO_KEY.test(keys.secret) ? "" : keys.secret, spendPublic: keys.public };
    },
  ];
  return { values: { seed, address: state.walletAddress }, later, problem };
}

const describeMissingSeed = (output: string) =>
  output.includes("watch-only wallet")
    ? "A view-only wallet has no seed phrase and no secret spend key."
    : "Could not parse the seed phrase output.";
