// The welcome view: the user's wallets on every network, each one click away, or the first steps without any.
import { render } from "preact";
import type { Chain } from "../../../contract/networks.js";
import type { WalletLists } from "../../../contract/records/application.js";
import type { GroupListEntry } from "../../../contract/records/groups.js";
import { coalesced } from "../coalesced.js";
import { getGroupsList, GROUPS_CHANGED_EVENT } from "../groups/group-status.js";
import { addWalletOnChain, type FormOpeners, openWalletForm } from "../page/chain-choice.js";
import { chainsFromHere } from "../page/current-chain.js";
import { readLastWallets } from "../page/last-wallets.js";
import { hasNoWallets, readWalletLists } from "../page/wallet-lists.js";
import { revealFolder } from "../settings/reveal-folder.js";
import { $, setText } from "../ui/dom.js";
import type { MenuAction } from "../ui/more-menu.js";
import { createRowKeys } from "../ui/row-keys.js";
import { GroupsStrip } from "./groups-strip.js";
import { LauncherSection } from "./launcher-section.js";
import { openPicked, WALLET_GONE_EVENT } from "./open-picked.js";

export interface WelcomeLauncherOptions extends FormOpeners {
  onViewShown: (listener: (view: string) => void) => void;
  /** Ways to get to a wallet that only this network has. */
  extraActions?: readonly MenuAction[];
}

const REVEAL: Readonly<Record<Chain, () => Promise<unknown>>> = {
  zano: () => zano.revealWalletsFolder(),
  monero: () => monero.revealWalletsFolder(),
  bitcoin: () => bitcoin.revealWalletsFolder(),
  ethereum: () => eth.revealWalletsFolder(),
};

export function initWelcomeLauncher(options: WelcomeLauncherOptions): void {
  const view = $("welcomeView");
  const container = $("welcomeWalletList");
  const firstRunTexts = readTexts();

  const draw = coalesced(async () => {
    const [lists, lastWalletOf, groups] = await Promise.all([
      readWalletLists(),
      readLastWallets(),
      getGroupsList(),
    ]);
    const isFirstRun = hasNoWallets(lists);
    view.dataset.shows = isFirstRun ? "firstRun" : "wallets";
    $("welcomeActions").hidden = !isFirstRun;
    container.hidden = isFirstRun;
    showTexts(isFirstRun ? firstRunTexts : LAUNCHER_TEXTS);
    const launcher = <Launcher {...{ lists, lastWalletOf, groups, options }} redraw={draw} />;
    render(isFirstRun ? null : launcher, container);
  });

  options.onViewShown((shown) => {
    if (shown === "welcome") void draw();
  });
  // The user may have put a wallet's file into the folder in another program.
  for (const change of [GROUPS_CHANGED_EVENT, WALLET_GONE_EVENT, "focus"]) {
    addEventListener(change, () => {
      if (view.checkVisibility()) void draw();
    });
  }
  container.addEventListener(
    "keydown",
    createRowKeys(() => [...container.querySelectorAll<HTMLElement>(".row:enabled")]),
  );
}

interface WelcomeTexts {
  heading: string;
  subtitle: string;
}

const LAUNCHER_TEXTS: WelcomeTexts = {
  heading: "Your wallets",
  subtitle: "Open a wallet, or create one on any network.",
};

function readTexts(): WelcomeTexts {
  return {
    heading: $("welcomeHeading").textContent,
    subtitle: $("welcomeSubtitle").textContent,
  };
}

function showTexts({ heading, subtitle }: WelcomeTexts): void {
  setText($("welcomeHeading"), heading);
  setText($("welcomeSubtitle"), subtitle);
}

interface LauncherProps {
  lists: WalletLists;
  lastWalletOf: (chain: Chain) => string;
  groups: readonly GroupListEntry[];
  options: WelcomeLauncherOptions;
  /** Draws the launcher again with current data. */
  redraw: () => Promise<void>;
}

function Launcher({ lists, lastWalletOf, groups, options, redraw }: LauncherProps) {
  const [ownChain, ...otherChains] = chainsFromHere();
  const countOf = (chain: Chain) => lists[chain]?.length ?? 0;
  const chains = [ownChain!, ...otherChains.sort((a, b) => countOf(b) - countOf(a))];

  return (
    <>
      {groups.length > 0 && <GroupsStrip groups={groups} />}
      <div class="launcherNetworks">
        {chains.map((chain) => (
          <LauncherSection
            key={chain}
            chain={chain}
            wallets={lists[chain]}
            lastFile={lastWalletOf(chain)}
            actions={[
              {
                label: "Restore From Backup",
                onPick: () => openWalletForm("restore", chain, options),
              },
              {
                label: "Reveal Wallet Folder",
                onPick: () => revealFolder(REVEAL[chain], "welcomeNote"),
              },
              ...((chain === ownChain && options.extraActions) || []),
            ]}
            onPick={(walletFile) => void openPicked({ chain, walletFile })}
            onAdd={() => void addWalletOnChain(chain, options)}
            onRetry={() => void redraw()}
          />
        ))}
      </div>
    </>
  );
}
