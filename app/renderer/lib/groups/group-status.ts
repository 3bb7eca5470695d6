// Which wallet groups there are and which one is unlocked. Nothing is kept here: the main process may lock a
// group at any time.
import type { Chain } from "../../../contract/networks.js";
import type { ActiveGroup, GroupListEntry } from "../../../contract/records/groups.js";
import { walletFileIdentity } from "../page/same-wallet-file.js";
import { $ } from "../ui/dom.js";

/** Raised on the window when a group was made, renamed, deleted, unlocked or locked. */
export const GROUPS_CHANGED_EVENT = "zuderud-eviduv:groups-changed";

/** Null also when the main process doesn't answer. */
export async function getActiveGroup(): Promise<ActiveGroup | null> {
  const status = await zano.groupsStatus().catch(() => null);
  return status?.active ? status : null;
}

/** The group's own file tells it from others. */
export async function isGroupUnlocked(file: string): Promise<boolean> {
  return (await getActiveGroup())?.file === file;
}

export async function getGroupsList(): Promise<GroupListEntry[]> {
  const answer = await zano.groupsList().catch(() => null);
  return answer?.groups ?? [];
}

/** One identity for a wallet in whatever way its path is written. */
export function memberKey(chain: Chain, walletFile: string): string {
  return `${chain}:${walletFileIdentity(walletFile)}`;
}

/** Answers what to tell the user when the group may still be unlocked, or "". */
export async function lockGroup(): Promise<string> {
  const answer = await zano.groupsLock().catch(() => null);
  notifyGroupsChanged();
  return answer?.ok ? "" : "The group could not be locked and may still be unlocked. Try again.";
}

/** For a change that any surface of the page may show. */
export function notifyGroupsChanged(): void {
  void decorateWalletsButton();
  dispatchEvent(new Event(GROUPS_CHANGED_EVENT));
}

/** Marks the Wallets button of the top bar while a group is unlocked. */
export async function decorateWalletsButton(): Promise<void> {
  const group = await getActiveGroup();
  const button = $("btnWalletSwitch");
  button.classList.toggle("hasGroup", group !== null);
  button.title = group ? `Wallets — ${group.name}` : "Wallets";
  button.ariaLabel = group ? `Wallets — group ${group.name} unlocked` : "Wallets";
}
