// The user's wallets on the page's network, each one click away.
import { h, render } from "preact";
import type { WalletEntry } from "../../../bridge/records/application.js";
import type { WindowConfiguration } from "../../../bridge/records/configuration.js";
import { readConfiguration } from "../page/configuration.js";
import { $, setText } from "../ui/dom.js";
import { createRowKeys } from "../ui/row-keys.js";
import { isSameWalletFile } from "./same-wallet-file.js";
import { WelcomeWallets } from "./welcome-markup.js";

export interface WelcomeOptions {
  onViewShown: (listener: (view: string) => void) => void;
  listWallets: () => Promise<WalletEntry[]>;
  /** The path of the wallet used last, or "". */
  getLastWallet: (config: WindowConfiguration) => string;
  openWallet: (walletFile: string) => unknown;
}

/**
 * Called once per page. The key listener sits on the list rather than on its buttons, and asks for
 * the buttons through a callback, so it keeps working after the rows are rendered again.
 */
export function initWelcome(options: WelcomeOptions): void {
  options.onViewShown((view) => {
    if (view === "welcome") void renderWelcomeWallets(options);
  });
  const list = $("welcomeWalletList");
  list.addEventListener(
    "keydown",
    createRowKeys(() => [...list.querySelectorAll("button")]),
  );
}

async function renderWelcomeWallets(options: WelcomeOptions): Promise<void> {
  const { listWallets, getLastWallet, openWallet } = options;
  // Each read handles its own failure, so one can't spoil the other: without the configuration the
  // wallets are still listed, just with no last one known, and without a list the page shows its
  // plain welcome.
  const [entries, config] = await Promise.all([
    listWallets().catch(() => []),
    readConfiguration().catch(() => null),
  ]);
  const lastWallet = config ? getLastWallet(config) : "";
  const isLastUsed = (walletFile: string) => isSameWalletFile(walletFile, lastWallet);
  // The wallet used last gets 0 and the others 1. If "b" was last among a, b and c, the order
  // becomes b, a, c.
  const rank = ({ walletFile }: WalletEntry) => Number(!isLastUsed(walletFile));
  const wallets = entries.toSorted(
    (a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name, undefined, { sensitivity: "base" }),
  );
  const list = $("welcomeWalletList");
  const onPick = (walletFile: string) => void openWallet(walletFile);
  render(h(WelcomeWallets, { wallets, isLastUsed, onPick }), list);
  list.hidden = !wallets.length;
  setText($("welcomeHeading"), wallets.length ? "Your wallets" : "Welcome to Zuderud Eviduv");
  $("welcomeSubtitle").toggleAttribute("hidden", wallets.length > 0);
}
