/*
 * Lists the wallet groups and leads from each to the view that fits its state: the fault's
 * details, the management of the unlocked group, or the unlock form. It holds no state of its own
 * and works from the groups it is given, where null and an empty list get different texts.
 */
import { LayoutGrid } from "lucide-static";
import type { GroupListEntry } from "../../../../contract/records/groups.js";
import { DialogForm } from "../../ui/dialog.js";
import { Icon } from "../../ui/icon.js";
import { FAULTS } from "../group-faults.js";
import { GROUPS_DIALOG_ID, type GroupsViewActions } from "./groups-view.js";

interface ListViewProps extends GroupsViewActions {
  /** Null if the groups couldn't be read. */
  groups: GroupListEntry[] | null;
}

export function ListView({ groups, show }: ListViewProps) {
  // The length test is falsy for null and for an empty list. The shared fallback then tells them
  // apart, and only null is announced as an alert.
  return (
    <DialogForm
      id={GROUPS_DIALOG_ID}
      title="Wallet Groups"
      text="One master password unlocks every wallet in a group. Wallet files themselves are never changed."
      actions={
        <>
          <button class="button" type="button" onClick={() => void show({ view: "create" })}>
            New Group…
          </button>
          <button class="button">Close</button>
        </>
      }
    >
      {groups?.length ? (
        <ul class="card">
          {groups.map((group) => (
            <GroupRow key={group.file} group={group} show={show} />
          ))}
        </ul>
      ) : (
        <div class="card">
          <p class="row muted" role={groups ? undefined : "alert"}>
            <Icon of={LayoutGrid} />
            {groups
              ? "No groups yet. A group keeps a set of wallets — across all networks — behind one master password."
              : "Your wallet groups couldn't be read. They may still be there."}
          </p>
        </div>
      )}
    </DialogForm>
  );
}

interface GroupRowProps extends Pick<GroupsViewActions, "show"> {
  group: GroupListEntry;
}

function GroupRow({ group: { file, name, active, fault }, show }: GroupRowProps) {
  function open(): void {
    // The fault is tested first, so a group with one doesn't reach the unlock form from here, even
    // if it is marked active.
    if (fault) void show({ view: "fault", group: { file, name, fault } });
    else void show(active ? { view: "manage" } : { view: "unlock", file, name });
  }

  // The action's label follows the same order of tests as open, so the two must change together.
  return (
    <li>
      <button class="row" type="button" title={file} onClick={open}>
        <Icon of={LayoutGrid} />
        <span class="rowTitle">{name}</span>
        {active && <span class="chip accent">Unlocked</span>}
        {fault && <span class="chip warning">{FAULTS[fault].tag}</span>}
        <span class="rowAction">{fault ? "Details" : active ? "Manage" : "Unlock"}</span>
      </button>
    </li>
  );
}
