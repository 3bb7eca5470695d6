// The user's Zano wallets, each one click away.
import { h, render } from "preact";
import { readConfiguration } from "../../lib/page/configuration.js";
import { isSameWalletFile } from "../../lib/session/same-wallet-file.js";
import { $, setText } from "../../lib/ui/dom.js";
import { createRowKeys } from "../../lib/ui/row-keys.js";
import { onViewShown } from "../views.js";
import { openWalletFromLauncher } from "./open-wallet.js";
import { WelcomeWallets } from "./welcome-markup.js";

/**
 * Draws the wallet buttons again whenever the welcome view is shown, from a fresh wallet list and
 * configuration. Picking a wallet hands its file to openWalletFromLauncher. The key handler sits
 * on the list element and looks the buttons up through a function, so it needs no new binding
 * after a redraw.
 */
export function initWelcome(): void {
  onViewShown((view) => {
    if (view === "welcome") void renderWelcomeWallets();
  });
  const list = $("welcomeWalletList");
  list.addEventListener(
    "keydown",
    createRowKeys(() => [...list.querySelectorAll("button")]),
  );
}

async function renderWelcomeWallets(): Promise<void> {
  // Each read has its own fallback, so a configuration that can't be read doesn't keep the wallets
  // from being listed.
  const [entries, config] = await Promise.all([
    zano.listWallets().catch(() => []),
    readConfiguration().catch(() => null),
  ]);
  const isLastUsed = (walletFile: string) =>
    isSameWalletFile(walletFile, config?.lastWalletPath ?? "");
  // The last used wallet gets 0 and the others 1, so it leads. With "beta" last used, "gamma",
  // "Alpha" and "beta" become beta, Alpha, gamma.
  const rank = ({ walletFile }: { walletFile: string }) => Number(!isLastUsed(walletFile));
  const wallets = entries.toSorted(
    (a, b) => rank(a) - rank(b) || a.name.localeCompare(b.name, undefined, { sensitivity: "base" }),
  );
  const list = $("welcomeWalletList");
  const onPick = (walletFile: string) => void openWalletFromLauncher(walletFile);
  render(h(WelcomeWallets, { wallets, isLastUsed, onPick }), list);
  list.hidden = !wallets.length;
  setText($("welcomeHeading"), wallets.length ? "Your wallets" : "Welcome to Zuderud Eviduv");
  $("welcomeSubtitle").toggleAttribute("hidden", wallets.length > 0);
}
