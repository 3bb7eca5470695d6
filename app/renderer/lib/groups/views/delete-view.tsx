/*
 * Confirms the deletion of an unlocked group, but lets it go ahead only once LeaveGroupForm has
 * settled every wallet in it.
 */
import type { ActiveGroup } from "../../../../contract/records/groups.js";
import { deleteGroup } from "./delete-group.js";
import type { GroupsViewActions } from "./groups-view.js";
import { LeaveGroupForm } from "./leave-group-form.js";

/**
 * A group without members starts out settled, so it can be deleted at once with no password asked.
 */
export function DeleteView({ group, show }: GroupsViewActions & { group: ActiveGroup }) {
  return (
    <LeaveGroupForm
      title={`Delete the group ${group.name}?`}
      text={
        group.members.length
          ? "Your wallets stay, but the group no longer opens them. Each then needs its own password, so make sure first that you have them all."
          : "The group has no wallets. Nothing else is deleted."
      }
      wallets={group.members}
      onBack={() => show({ view: "manage" })}
      action="Delete Group"
      leave={() => deleteGroup(group, show)}
    />
  );
}
