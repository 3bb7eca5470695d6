// The Ethereum page's entry point.
import { startPhraseWalletPage } from "../lib/phrase-wallet/start-page.js";
import { initAccounts } from "./accounts/accounts.js";
import { initBalances } from "./balances/balances.js";
import { initHistory } from "./history/rows.js";
import { initNotices } from "./notices/index.js";
import { initReceive } from "./receive/index.js";
import { initSend } from "./send/send-screen.js";
import { initWalletDisplay, renderWallet } from "./session/render-wallet.js";
import { initSettings } from "./settings/index.js";
import { session, state } from "./state.js";
import { initSwap, takeOverSwap } from "./swap/index.js";
import { onViewShown, switchView } from "./views.js";

// The shared start code gets all that is particular to this chain: its state, session, engine,
// views and features. The page's elements must exist before the features start, because
// `initHistory` draws an empty history at once and looks them up by id. Nothing here waits for the
// returned promise.
void startPhraseWalletPage({
  chain: "ethereum",
  state,
  session,
  engine: eth,
  views: { switchView, onViewShown },
  renderWallet,
  // The default applies only if the path is undefined, and then gives "m/44'/60'/0'/0/0 · BIP44".
  // Null would be printed as text.
  describeDerivation: (path = "m/44'/60'/0'/0/0") => `${path} · BIP44`,
  features: {
    walletDisplay: initWalletDisplay,
    accounts: initAccounts,
    balances: initBalances,
    history: initHistory,
    receive: initReceive,
    notices: initNotices,
    send: initSend,
    swap: initSwap,
    settings: initSettings,
  },
  afterUnlock: takeOverSwap,
  // An open confirmation doesn't keep the wallet from locking.
  isIdle: () => !state.sendInProgress,
});
