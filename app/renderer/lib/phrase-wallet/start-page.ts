// The page of a network whose wallets have BIP39 phrases, and which the main process opens without a
// wallet program.
import type { SeedForDisplay } from "../../../contract/records/phrase-wallet.js";
import { setConnectionPhase } from "../page/connection-pill.js";
import { type SessionPage, startSessionPage } from "../wallet-page/session-page.js";
import { NEW_WALLET_SECRETS } from "./new-wallet-views.js";
import { createPhraseWalletMakers, initWordsToggle, type NewWalletEngine } from "./new-wallets.js";
import { SECRETS } from "./seed-dialogs.js";

type Page = SessionPage<string>;

type Engine = Page["engine"] &
  NewWalletEngine & {
    showSeed: () => Promise<SeedForDisplay>;
    receiveAddress: () => Promise<{ address: string; path: string }>;
  };

interface PhraseWalletPage extends Pick<
  Page,
  "chain" | "state" | "session" | "views" | "renderWallet" | "features" | "isIdle" | "afterUnlock"
> {
  /** The page's bridge object. */
  engine: Engine;
  /** Describes the derivation path for restoring the wallet elsewhere; without `path`, that of a new wallet. */
  describeDerivation: (path?: string) => string;
}

export function startPhraseWalletPage(page: PhraseWalletPage): Promise<void> {
  const { engine } = page;

  async function fetchSecrets() {
    const [{ mnemonic, passphraseProtected }, receiving] = await Promise.all([
      engine.showSeed(),
      engine.receiveAddress().catch(() => null),
    ]);
    const derivation = page.describeDerivation(receiving?.path);
    return {
      values: { seed: mnemonic, address: receiving?.address ?? "", derivation },
      passphraseProtected,
    };
  }

  return startSessionPage({
    ...page,
    features: { wordsToggle: initWordsToggle, ...page.features },
    setConnectionPhase,
    formSecrets: NEW_WALLET_SECRETS,
    createMakers: (sessions) => createPhraseWalletMakers({ ...page, sessions }),
    seed: { secrets: SECRETS, fetchSecrets },
  });
}
