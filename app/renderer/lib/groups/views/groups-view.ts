import type { Chain } from "../../../../contract/networks.js";
import type {
  ActiveGroup,
  GroupFault,
  GroupMemberView,
  MemberTarget,
} from "../../../../contract/records/groups.js";

export const GROUPS_DIALOG_ID = "groupsDialog";

/** A group that no password can open. */
export interface FaultyGroup {
  file: string;
  name: string;
  fault: GroupFault;
}

/** The dialog's views, with the data that they get from the previous one. */
export type GroupsView =
  | { view: "list" }
  | { view: "create"; /** Ticked from the start. */ defaultChains?: readonly Chain[] }
  | {
      view: "unlock";
      file: string;
      name: string;
      /** Opens one of the group's wallets afterwards, instead of showing the group. */
      opensWallet?: boolean;
    }
  | { view: "fault"; group: FaultyGroup }
  | {
      view: "deleteLocked";
      file: string;
      name: string;
      /** Shown again if the user cancels. */
      from: GroupsView;
    }
  | { view: "deleted"; name: string; /** The path of the group's file. */ keptAs: string }
  | {
      view: "passwordChanged";
      /** These have the old password as their own. */ wallets: MemberTarget[];
    }
  | { view: "manage"; isNew?: boolean }
  | { view: "addWallet" | "rename" | "changePassword" | "delete"; group: ActiveGroup }
  | { view: "removeWallet"; group: ActiveGroup; wallet: GroupMemberView }
  | { view: "wizard"; groupName: string; masterPassword: string; chains: readonly Chain[] };

/**
 * What a view can do with the dialog. After the user has left the view, these do nothing, since an answer
 * may arrive late.
 */
export interface GroupsViewActions {
  /** Resolves once the next view is shown. */
  show: (next: GroupsView) => Promise<void>;
  /** Also called before a wallet is opened, since the dialog would cover its unlock prompt. */
  close: () => void;
  /** Opens one of the unlocked group's wallets. */
  openEntryWallet: () => Promise<void>;
}
