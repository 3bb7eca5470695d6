// Shows the recovery phrase of the open wallet: once it is new, and later on request.
import { createSeedReveal } from "../../lib/seed/seed-reveal.js";
import { currentSession, getSessionPassword, onSessionChange, state } from "../state.js";
import { SECRETS } from "./seed-dialogs.js";

/** Purpose, coin and account: below them lie all the wallet's addresses. */
const ACCOUNT_DEPTH = 4;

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
    bitcoin.showSeed(),
    bitcoin.receiveAddress().catch(() => ({ address: "", path: "m/84'/0'/0'" })),
  ]);
  const account = path.split("/").slice(0, ACCOUNT_DEPTH).join("/");
  const derivation = `${account} · BIP84 native SegWit (bc1…)`;
  return { values: { seed: mnemonic, address, derivation }, passphraseProtected };
}
