/*
 * Renders the dialog for an unlocked group: its member wallets, a menu of group options, and
 * buttons to list all groups, lock this one or close. Most controls ask `show` for another view
 * and pass on the group, so changes to the group happen in those views. Locking is the one request
 * sent from here: `useRequest` tracks it, the fieldset is disabled meanwhile, and the result
 * either closes the dialog or appears as a problem below the list. Opening a wallet closes the
 * dialog first.
 */
import { KeyRound, LayoutGrid, Pencil, Plus, Trash2, X } from "lucide-static";
import { useState } from "preact/hooks";
import type { ActiveGroup, GroupMemberView } from "../../../../contract/records/groups.js";
import { NetworkMark } from "../../page/network-mark.js";
import { walletNameFromPath } from "../../page/wallet-name.js";
import { DialogForm } from "../../ui/dialog.js";
import { IconButton } from "../../ui/icon-button.js";
import { Icon } from "../../ui/icon.js";
import { MoreMenu } from "../../ui/more-menu.js";
import { lockGroup, memberKey } from "../group-status.js";
import { openWallet } from "../open-group-wallet.js";
import { RENAMED_ADVICE } from "../wallet-advice.js";
import { GROUPS_DIALOG_ID, type GroupsViewActions } from "./groups-view.js";
import { useRequest } from "./use-request.js";

interface ManageViewProps extends GroupsViewActions {
  group: ActiveGroup;
  /** The group has just been created. */
  isNew?: boolean;
}

/**
 * Shared by two cases: the text after "Group created." and the text of `describe` for a group
 * without wallets.
 */
const ADD_WALLETS = "Add your wallets below — each is added with its own current password.";

/**
 * `view` goes to `show`, the other properties go to the menu as they are. `as const` keeps each
 * `view` a literal type, so a misspelt view name can fail to compile instead of being accepted as
 * any string.
 */
const OPTIONS = [
  { view: "rename", label: "Rename group", icon: Pencil },
  { view: "changePassword", label: "Change master password", icon: KeyRound },
  { view: "delete", label: "Delete group", icon: Trash2, isDangerous: true },
] as const;

/** The unlocked group and its wallets. */
export function ManageView({ group, isNew, show, close }: ManageViewProps) {
  const { members } = group;
  // `isBusy` has to reach the fieldset around the whole dialog, since `request` itself doesn't
  // refuse a second call.
  const { isBusy, request } = useRequest();
  const [problem, setProblem] = useState("");

  // `lockGroup` reports a failure as its result, a text that is shown as it is. An empty result
  // means success.
  function lock(): void {
    // Clears the message of an earlier attempt, so that it isn't mistaken for the outcome of this
    // one.
    setProblem("");
    void request(async () => {
      const failure = await lockGroup();
      if (failure) setProblem(failure);
      else close();
    });
  }

  // Doesn't go through `request`: the dialog is told to close before the wallet starts to open, so
  // there are no controls left to disable.
  function open(member: GroupMemberView): void {
    close();
    void openWallet(member);
  }

  return (
    <fieldset disabled={isBusy}>
      <DialogForm
        id={GROUPS_DIALOG_ID}
        title={
          <span class="groupName">
            <Icon of={LayoutGrid} />
            {group.name}
          </span>
        }
        text={isNew ? `Group created. ${ADD_WALLETS}` : describe(members.length)}
        actions={
          <>
            <button class="button aside" type="button" onClick={() => void show({ view: "list" })}>
              All Groups
            </button>
            <button class="button" type="button" onClick={lock}>
              Lock Group
            </button>
            <button class="button primary">Close</button>
          </>
        }
      >
        <div class="groupOptions">
          <MoreMenu
            label="Group options"
            actions={OPTIONS.map(({ view, ...option }) => ({
              ...option,
              // Each of these views gets the group along, whether or not it needs it.
              onPick: () => show({ view, group }),
            }))}
          />
        </div>
        <ul class="card">
          {members.map((member) => (
            <MemberRow
              key={memberKey(member.chain, member.walletFile)}
              member={member}
              onOpen={() => open(member)}
              onRemove={() => void show({ view: "removeWallet", group, wallet: member })}
            />
          ))}
          {members.length === 0 && !isNew && (
            <li class="row muted">No wallets in this group yet.</li>
          )}
          <li>
            <button
              class="row muted"
              type="button"
              onClick={() => void show({ view: "addWallet", group })}
            >
              <Icon of={Plus} />
              Add a Wallet…
            </button>
          </li>
        </ul>
        {problem && (
          <p class="error" role="alert">
            {problem}
          </p>
        )}
      </DialogForm>
    </fieldset>
  );
}

interface MemberRowProps {
  member: GroupMemberView;
  onOpen: () => void;
  onRemove: () => void;
}

/**
 * The remove button is a sibling of the row's button, not a child. So a wallet whose file is
 * missing can't be opened but can still be removed from the group.
 */
function MemberRow({ member, onOpen, onRemove }: MemberRowProps) {
  // `exists` and `verified` are independent, so a row can show both chips, one, or none.
  const { chain, walletFile, exists, verified } = member;
  const name = walletNameFromPath(walletFile, chain);
  return (
    <li class="memberRow">
      <button class="row" type="button" title={walletFile} disabled={!exists} onClick={onOpen}>
        <NetworkMark chain={chain} isAlone />
        <span class="rowTitle">{name}</span>
        {!exists && (
          <span
            class="chip bad"
            title={`The wallet file was moved or deleted. Put it into the wallet folder of its network and unlock the group again, or remove the wallet here. ${RENAMED_ADVICE}`}
          >
            missing
          </span>
        )}
        {!verified && (
          <span
            class="chip warning"
            title="The stored password will be confirmed the first time this wallet unlocks."
          >
            unconfirmed
          </span>
        )}
      </button>
      <IconButton
        icon={X}
        label={`Remove ${name} from group`}
        hint="Remove from group (the wallet itself is not deleted)"
        onClick={onRemove}
      />
    </li>
  );
}

/**
 * Chooses the dialog's text by the number of wallets. 0 gives the advice to add some, 1 gives "1
 * wallet unlocks with this group's master password.", and 3 gives "3 wallets unlock with…".
 */
function describe(count: number): string {
  if (count === 0) return ADD_WALLETS;
  const wallets = count === 1 ? "1 wallet unlocks" : `${count} wallets unlock`;
  return `${wallets} with this group's master password.`;
}
