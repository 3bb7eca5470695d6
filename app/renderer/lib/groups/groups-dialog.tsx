import type { Chain } from "../../../bridge/networks.js";

export type GroupsDialogOptions =
  | { view?: "list" | "manage" }
  | { view: "create"; /** Ticked from the start. */ defaultChains?: readonly Chain[] }
  | {
      view: "unlock";
      file: string;
      name: string;
      /** What follows the unlock: the group's wallets, or one of them opened. */
      intent?: "manage" | "open";
    };

/** Shows the Wallet Groups dialog on one of its views. */
export function openGroupsDialog(_options: GroupsDialogOptions = {}): void {}
