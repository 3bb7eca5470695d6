import type { Chain } from "../../../../contract/networks.js";
import type {
  ActiveGroup,
  GroupFault,
  GroupMemberView,
} from "../../../../contract/records/groups.js";

export const GROUPS_DIALOG_ID = "groupsDialog";

/** A group that no password opens. */
export interface FaultyGroup {
  file: string;
  name: string;
  fault: GroupFault;
}

/** What the dialog shows, with what came of the view before. */
export type GroupsView =
  | { view: "list" }
  | { view: "create"; /** Ticked from the start. */ defaultChains?: readonly Chain[] }
  | {
      view: "unlock";
      file: string;
      name: string;
      /** Goes on to one of the group's wallets, and not to all of them. */
      opensWallet?: boolean;
    }
  | { view: "fault" | "deleteDamaged"; group: FaultyGroup }
  | { view: "manage"; isNew?: boolean }
  | { view: "addWallet" | "rename" | "changePassword" | "delete"; group: ActiveGroup }
  | { view: "removeWallet"; group: ActiveGroup; wallet: GroupMemberView }
  | { view: "wizard"; groupName: string; masterPassword: string; chains: readonly Chain[] };

/** Where a view leads. Nothing happens any more once the user has left the view: an answer can be late. */
export interface GroupsViewActions {
  /** Ends when the next view is there. */
  show: (next: GroupsView) => Promise<void>;
  /** For whatever opens a wallet, too: the dialog would lie above the wallet's prompt. */
  close: () => void;
  /** Opens one of the unlocked group's wallets. */
  openEntryWallet: () => Promise<void>;
}
