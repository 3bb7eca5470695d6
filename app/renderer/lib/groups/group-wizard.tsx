import type { Chain } from "../../../bridge/networks.js";

export interface GroupWizardOptions {
  /** Each screen replaces its whole content. */
  container: HTMLElement;
  groupName: string;
  /** Becomes the password of every wallet, too. */
  masterPassword: string;
  chains: readonly Chain[];
  /** Once, when the user leaves the summary; `failed` counts the wallets that are missing. */
  onFinished: (result: { failed: number }) => void;
  openEntryWallet: () => void;
  showManage: () => void;
}

/** Makes a wallet on each of the networks and adds it to the unlocked group. `cleanup` ends the run early. */
export function runGroupWizard(_options: GroupWizardOptions): { cleanup: () => Promise<void> } {
  return { cleanup: async () => {} };
}
