// The Bitcoin page's entry point.
import { startPhraseWalletPage } from "../lib/phrase-wallet/start-page.js";
import { initWalletDisplay, renderWallet } from "./account/render-wallet.js";
import { initReceive } from "./receive/index.js";
import { initSend } from "./send/send-screen.js";
import { initSettings } from "./settings/index.js";
import { session, state } from "./state.js";
import { initSwap } from "./swap/index.js";
import { onViewShown, switchView } from "./views.js";

void startPhraseWalletPage({
  chain: "bitcoin",
  state,
  session,
  engine: bitcoin,
  views: { switchView, onViewShown },
  renderWallet,
  describeDerivation,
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

function describeDerivation(path = "m/84'/0'/0'"): string {
  const [, , coin, account] = path.split("/");
  const pathOf = (purpose: number) => `m/${purpose}'/${coin}/${account}`;
  return `${pathOf(84)} for bc1q… addresses (BIP84 native SegWit), ${pathOf(49)} for 3…, ${pathOf(44)} for 1…`;
}
