// The dialog for creating, unlocking and managing wallet groups. Each view fetches fresh data from the main
// process, since groups can be locked at any time.
import type { ComponentChildren, TargetedEvent, VNode } from "preact";
import type { GroupListEntry } from "../../../contract/records/groups.js";
import { readWalletLists } from "../page/wallet-lists.js";
import { find } from "../ui/dom.js";
import { renderDialog } from "../ui/show-dialog.js";
import { getActiveGroup } from "./group-status.js";
import { openGroupEntryWallet } from "./open-group-wallet.js";
import { AddWalletView } from "./views/add-wallet-view.js";
import { ChangePasswordView } from "./views/change-password-view.js";
import { CreateView } from "./views/create-view.js";
import { DeleteLockedView } from "./views/delete-locked-view.js";
import { DeleteView } from "./views/delete-view.js";
import { DeletedView } from "./views/deleted-view.js";
import { FaultView } from "./views/fault-view.js";
import { GROUPS_DIALOG_ID, type GroupsView, type GroupsViewActions } from "./views/groups-view.js";
import { ListView } from "./views/list-view.js";
import { ManageView } from "./views/manage-view.js";
import { PasswordChangedView } from "./views/password-changed-view.js";
import { RemoveWalletView } from "./views/remove-wallet-view.js";
import { RenameView } from "./views/rename-view.js";
import { UnlockView } from "./views/unlock-view.js";
import { WizardView } from "./views/wizard-view.js";

/** Increases with each drawing. The actions of an earlier view compare it, and do nothing. */
let shown = 0;

/** Shows the Wallet Groups dialog on one of its views. */
export function openGroupsDialog(view: GroupsView = { view: "list" }): void {
  // Drawing nothing first raises `shown`, so a view still on display or being fetched can't act
  // any more. `shown` has to be read after this: the first view takes over from the empty drawing.
  const dialog = draw(null);
  if (!dialog.open) dialog.showModal();
  void leaveFor(view, shown);
}

/** Goes from one view to another. The first stays until the next one has its data. */
async function leaveFor(view: GroupsView, from: number): Promise<void> {
  if (!isShown(from)) return;
  // `draw` will give the next view the number `from + 1`, since it runs only while `shown` is
  // still `from`. If drawing 4 asks for two views in quick succession, both are composed for
  // number 5. The first to be ready is drawn; the other then finds `shown` at 5 instead of 4 and
  // is dropped.
  const content = await compose(view, createActions(from + 1));
  if (isShown(from)) draw(content);
}

async function compose(view: GroupsView, actions: GroupsViewActions): Promise<VNode> {
  switch (view.view) {
    case "list":
      return <ListView {...actions} groups={await readGroups()} />;
    case "create":
      return <CreateView {...actions} {...view} />;
    case "unlock":
      return <UnlockView {...actions} {...view} />;
    case "fault":
      return <FaultView {...actions} {...view} />;
    case "deleteLocked":
      return <DeleteLockedView {...actions} {...view} />;
    case "deleted":
      return <DeletedView {...actions} {...view} />;
    case "manage": {
      const group = await getActiveGroup();
      // The group may have been locked since this view was asked for. The same `actions` still
      // fit, because the list takes the drawing that was meant for this view.
      if (!group) return compose({ view: "list" }, actions);
      return <ManageView {...actions} {...view} group={group} />;
    }
    case "addWallet":
      return <AddWalletView {...actions} {...view} wallets={await readWalletLists()} />;
    case "rename":
      return <RenameView {...actions} {...view} />;
    case "changePassword":
      return <ChangePasswordView {...actions} />;
    case "passwordChanged":
      return <PasswordChangedView {...actions} {...view} />;
    case "delete":
      return <DeleteView {...actions} {...view} />;
    case "removeWallet":
      return <RemoveWalletView {...actions} {...view} />;
    case "wizard":
      return <WizardView {...actions} {...view} />;
  }
}

/**
 * `own` is the number that the view gets once it is drawn.
 */
function createActions(own: number): GroupsViewActions {
  const show = (next: GroupsView) => leaveFor(next, own);
  const close = () => {
    if (isShown(own)) findDialog()!.close();
  };
  return {
    show,
    close,
    async openEntryWallet() {
      // With no group unlocked, this is an empty list, and the `manage` view asked for below falls
      // back to the list of groups.
      const members = (await getActiveGroup())?.members ?? [];
      // That view shows why none can be opened.
      if (!members.some(({ exists }) => exists)) return show({ view: "manage" });
      // The user may have closed the dialog or gone to another view during the request, and no
      // longer expects a wallet to open.
      if (!isShown(own)) return;
      close();
      await openGroupEntryWallet(members);
    },
  };
}

/**
 * `open` turns false as soon as the dialog closes, but `shown` changes only with the close event
 * that follows, so the number alone isn't enough.
 */
function isShown(view: number): boolean {
  return view === shown && findDialog()!.open;
}

function findDialog(): HTMLDialogElement | null {
  return find<HTMLDialogElement>(GROUPS_DIALOG_ID);
}

function draw(content: VNode | null): HTMLDialogElement {
  shown += 1;
  const dialog = renderDialog(<GroupsDialog>{content}</GroupsDialog>, GROUPS_DIALOG_ID);
  // The browser applies `autofocus` when a dialog opens, but views are drawn into one that is
  // already open. Without such a field, the dialog itself takes the focus if the focused element
  // went away with the old view.
  const field = dialog.querySelector<HTMLElement>("[autofocus]");
  if (field) field.focus();
  else if (!dialog.contains(document.activeElement)) dialog.focus();
  return dialog;
}

/**
 * `tabIndex` lets `draw` focus the dialog. `closedBy` lets Escape or a click outside close it, and
 * `forget` runs after those as it does after `close`.
 */
function GroupsDialog({ children }: { children: ComponentChildren }) {
  return (
    <dialog
      id={GROUPS_DIALOG_ID}
      aria-label="Wallet Groups"
      tabIndex={-1}
      closedBy="any"
      onClose={forget}
    >
      {children}
    </dialog>
  );
}

/** Removes typed passwords. The dialog may already be open again when its close event arrives. */
function forget({ currentTarget }: TargetedEvent<HTMLDialogElement>): void {
  // If it is open again, `openGroupsDialog` has already emptied it, and another drawing would
  // discard the view now being fetched.
  if (!currentTarget.open) draw(null);
}

async function readGroups(): Promise<GroupListEntry[] | null> {
  // A failed request gives null, which the list view can tell from an empty list.
  const answer = await zano.groupsList().catch(() => null);
  return answer && answer.groups;
}
