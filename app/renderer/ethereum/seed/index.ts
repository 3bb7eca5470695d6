// Shows the recovery phrase of the open wallet: once it is new, and later on request.
import { createSeedReveal } from "../../lib/seed/seed-reveal.js";
import { currentSession, getSessionPassword, onSessionChange, state } from "../state.js";
import { SECRETS } from "./seed-dialogs.js";

/** Answers how to show the phrase without another question. */
export function initSeedViews(): () => Promise<void> {
  const { revealSeedDialog } = createSeedReveal({
    secrets: SECRETS,
    fetchSecrets,
    getSessionPassword,
    getWalletFile: () => state.currentWalletFile,
    currentSession,
    onSessionChange,
  });
  return () => revealSeedDialog();
}

async function fetchSecrets() {
  const [{ mnemonic, passphraseProtected }, { address, path }] = await Promise.all([
    eth.showSeed(),
    eth.receiveAddress().catch(() => ({ address: "", path: "m/44'/60'/0'/0/0" })),
  ]);
  return {
    values: { seed: mnemonic, address, derivation: `${path} · BIP44` },
    passphraseProtected,
  };
}
