// The Bitcoin page's entry point.
import { startPhraseWalletPage } from "../lib/phrase-wallet/start-page.js";
import { initWalletDisplay, renderWallet } from "./account/render-wallet.js";
import { initReceive } from "./receive/index.js";
import { initSend } from "./send/send-screen.js";
import { initSettings } from "./settings/index.js";
import { session, state } from "./state.js";
import { initSwap } from "./swap/index.js";
import { onViewShown, switchView } from "./views.js";

/** Purpose, coin and account: all the wallet's addresses lie below them. */
const ACCOUNT_DEPTH = 4;

void startPhraseWalletPage({
  chain: "bitcoin",
  state,
  session,
  engine: bitcoin,
  views: { switchView, onViewShown },
  renderWallet,
  describeDerivation: (path = "m/84'/0'/0'") =>
    `${path.split("/").slice(0, ACCOUNT_DEPTH).join("/")} · BIP84 native SegWit (bc1…)`,
  features: {
    walletDisplay: initWalletDisplay,
    receive: initReceive,
    send: initSend,
    swap: initSwap,
    settings: initSettings,
  },
  // An open confirmation doesn't keep the wallet from locking.
  isIdle: () => !state.sendInProgress,
});
