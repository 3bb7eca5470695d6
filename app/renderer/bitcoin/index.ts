// The Bitcoin page: what it binds.
import { startPhraseWalletPage } from "../lib/phrase-wallet/start-page.js";
import { initWalletDisplay, renderWallet } from "./account/render-wallet.js";
import { initReceive } from "./receive/index.js";
import { initSeedViews } from "./seed/index.js";
import { initSend } from "./send/send-screen.js";
import { initSettings } from "./settings/index.js";
import { session, state } from "./state.js";
import { onViewShown, switchView } from "./views.js";

void startPhraseWalletPage({
  chain: "bitcoin",
  state,
  session,
  engine: bitcoin,
  views: { switchView, onViewShown },
  renderWallet,
  initSeedViews,
  features: {
    walletDisplay: initWalletDisplay,
    receive: initReceive,
    send: initSend,
    settings: initSettings,
  },
  // A question that nobody answers holds nothing back.
  isIdle: () => !state.sendInProgress,
});
