// The views of the Bitcoin page.
import { createViews, type ViewTraits } from "../lib/page/views.js";

const VIEWS = {
  welcome: { item: "navAccount", isPreWallet: true },
  addWallet: { item: "navAccount", isPreWallet: true },
  restoreWallet: { item: "navAccount", isPreWallet: true },
  seedBackup: { item: "navAccount", isPreWallet: true },
  account: { item: "navAccount" },
  send: { item: "btnOpenSend" },
  receive: { item: "btnOpenReceive" },
  swap: { item: "navSwap" },
  settings: { item: "navSettings" },
} satisfies Record<string, ViewTraits>;

export const { switchView, onViewShown } = createViews<keyof typeof VIEWS>(VIEWS);
