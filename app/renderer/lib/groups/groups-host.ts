// What the groups dialog can do with the page's own wallets.

export interface GroupsUiHost {
  /** Shows a wallet of the page's network: the open one at once, any other behind its prompt. */
  openWalletHere: (walletFile: string) => unknown;
  /** The wallet that the page is on, locked or not; "" for none. */
  getCurrentWalletFile: () => string;
  hasActiveSession: () => boolean;
  /** Leads to the welcome view instead of the unlock prompt, which would close the open dialog. */
  lockWallet: () => unknown;
}

let host: GroupsUiHost;

/** Called once at the start of a wallet page. */
export function initGroupsUiHost(given: GroupsUiHost): void {
  host = given;
}

export function groupsUiHost(): GroupsUiHost {
  return host;
}
