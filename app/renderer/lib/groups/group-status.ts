// Which wallet groups exist and which one is unlocked. Nothing is cached here, since the main process may
// lock a group at any time.
import type { Chain } from "../../../contract/networks.js";
import type { ActiveGroup, GroupListEntry } from "../../../contract/records/groups.js";
import { walletFileIdentity } from "../../../contract/wallet-file-identity.js";
import { $ } from "../ui/dom.js";

/** Dispatched on the window when a group was created, renamed, deleted, unlocked or locked. */
export const GROUPS_CHANGED_EVENT = "zuderud-eviduv:groups-changed";

/** Returns null if no group is unlocked, or if the main process doesn't answer. */
export async function getActiveGroup(): Promise<ActiveGroup | null> {
  const status = await zano.groupsStatus().catch(() => null);
  return status?.active ? status : null;
}

/** A group is identified by its file. */
export async function isGroupUnlocked(file: string): Promise<boolean> {
  return (await getActiveGroup())?.file === file;
}

export async function getGroupsList(): Promise<GroupListEntry[]> {
  const answer = await zano.groupsList().catch(() => null);
  return answer?.groups ?? [];
}

/** Identifies a wallet, however its path is written. */
export function memberKey(chain: Chain, walletFile: string): string {
  return `${chain}:${walletFileIdentity(walletFile)}`;
}

/** Returns "" on success, or the message for the user if the group may still be unlocked. */
export async function lockGroup(): Promise<string> {
  const answer = await zano.groupsLock().catch(() => null);
  notifyGroupsChanged();
  return answer?.ok ? "" : "The group could not be locked and may still be unlocked. Try again.";
}

/** Called after every change of a group that other parts of the page may show. */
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
