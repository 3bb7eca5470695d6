// The switcher below the top bar's Wallets button. On every page it lists all of the user's wallets.
import { LayoutGrid, Plus, SlidersHorizontal } from "lucide-static";
import { render } from "preact";
import type { Chain } from "../../../contract/networks.js";
import type { WalletEntry, WalletLists } from "../../../contract/records/application.js";
import type { ActiveGroup, MemberTarget } from "../../../contract/records/groups.js";
import { decorateWalletsButton, getActiveGroup, memberKey } from "../groups/group-status.js";
import { openGroupsDialog } from "../groups/groups-dialog.js";
import { groupsUiHost } from "../groups/groups-host.js";
import {
  addWalletOnChain,
  addWalletWithChainChoice,
  type FormOpeners,
} from "../page/chain-choice.js";
import { chainsFromHere, currentChain } from "../page/current-chain.js";
import { readWalletLists, sortWallets } from "../page/wallet-lists.js";
import { walletNameFromPath } from "../page/wallet-name.js";
import { leaveSeedBackup } from "../seed/back-up-seed.js";
import { isSeedBackupShown } from "../seed/seed-backup.js";
import { $ } from "../ui/dom.js";
import { Icon } from "../ui/icon.js";
import { createTopbarPopover } from "../ui/topbar-popover.js";
import { GroupBanner } from "./group-banner.js";
import { MenuRow } from "./menu-row.js";
import { MenuSection } from "./menu-section.js";
import { openPicked } from "./open-picked.js";

export interface WalletMenuOptions extends FormOpeners {
  showWelcome: () => void;
}

/** Called once at the start of a page, after `initGroupsUiHost`. */
export function initWalletMenu(options: WalletMenuOptions): void {
  const button = $<HTMLButtonElement>("btnWalletSwitch");
  const popover = createTopbarPopover({ button, menuClass: "walletMenu", ariaLabel: "Wallets" });

  async function draw(): Promise<void> {
    const [lists, group] = await Promise.all([readWalletLists(), getActiveGroup()]);
    void decorateWalletsButton();
    const close = () => {
      popover.close();
      button.focus();
    };
    render(<WalletMenu {...{ lists, group, options, close }} redraw={draw} />, popover.menu);
  }

  async function toggle(): Promise<void> {
    if (popover.isOpen()) return popover.close();
    // While a new wallet's words are shown, the button leads to the welcome view, which offers everything in the menu.
    if (isSeedBackupShown()) return void leaveSeedBackup();
    button.focus();
    // Makes the menu start at the top again.
    render(null, popover.menu);
    await draw();
    // In the meantime the page may have been locked, or the user may have moved on.
    if (document.activeElement === button && !button.disabled) popover.show();
  }

  button.addEventListener("click", () => void toggle());
  void decorateWalletsButton();
}

interface WalletMenuProps {
  lists: WalletLists;
  group: ActiveGroup | null;
  options: WalletMenuOptions;
  close: () => void;
  /** Draws the menu again with current data. */
  redraw: () => Promise<void>;
}

function WalletMenu({ lists, group, options, close, redraw }: WalletMenuProps) {
  const ownChain = currentChain();
  const openFile = findOpenWallet();
  const openKey = openFile && memberKey(ownChain, openFile);
  const grouped = new Set(
    group?.members.map((member) => memberKey(member.chain, member.walletFile)),
  );
  const isGrouped = (chain: Chain) => (wallet: WalletEntry) =>
    grouped.has(memberKey(chain, wallet.walletFile));

  function pick({ chain, walletFile }: MemberTarget): void {
    close();
    // The open wallet's view stays as it is, including anything typed there.
    const isInView = !document.body.classList.contains("welcomeMode");
    if (memberKey(chain, walletFile) === openKey && isInView) return;
    void openPicked({ chain, walletFile });
  }

  const leaveFor = (action: () => unknown) => () => {
    close();
    void action();
  };
  const nameOf = ({ chain, walletFile }: MemberTarget) =>
    lists[chain]?.find(
      (wallet) => memberKey(chain, wallet.walletFile) === memberKey(chain, walletFile),
    )?.name ?? walletNameFromPath(walletFile, chain);

  return (
    <>
      {group && (
        <GroupBanner
          group={group}
          currentKey={openKey}
          nameOf={nameOf}
          onPick={pick}
          onManage={leaveFor(() => openGroupsDialog({ view: "manage" }))}
          onLocked={() => void redraw()}
        />
      )}
      <div class="walletMenuNetworks">
        {chainsFromHere().map((chain) => {
          const free = lists[chain]?.filter((wallet) => !isGrouped(chain)(wallet));
          const isOwn = chain === ownChain;
          return (
            <MenuSection
              key={chain}
              chain={chain}
              wallets={free && sortWallets(free, isOwn ? openFile : "")}
              hasGrouped={lists[chain]?.some(isGrouped(chain)) ?? false}
              currentFile={isOwn ? openFile : ""}
              onPick={(walletFile) => pick({ chain, walletFile })}
              onAdd={leaveFor(() => addWalletOnChain(chain, options))}
              onRetry={() => void redraw()}
            />
          );
        })}
      </div>
      <div class="walletMenuActions">
        <MenuRow
          class="accent"
          mark={<Icon of={Plus} />}
          label="Add Wallet"
          onClick={leaveFor(() => addWalletWithChainChoice(options))}
        />
        <MenuRow
          mark={<Icon of={SlidersHorizontal} />}
          label="Manage Wallets"
          onClick={leaveFor(options.showWelcome)}
        />
        <MenuRow
          mark={<Icon of={LayoutGrid} />}
          label="Wallet Groups"
          onClick={leaveFor(() => openGroupsDialog())}
        />
      </div>
    </>
  );
}

/** Returns "" if the page's wallet is locked, since that can be picked like any other. */
function findOpenWallet(): string {
  const { hasActiveSession, getCurrentWalletFile } = groupsUiHost();
  return hasActiveSession() ? getCurrentWalletFile() : "";
}
