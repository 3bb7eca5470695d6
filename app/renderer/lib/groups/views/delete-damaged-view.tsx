/*
 * Asks the user to confirm before a damaged group is deleted. There is nothing to fill in, so no
 * check is passed, and cancelling returns to the same group's fault view.
 */
import { deleteGroup } from "./delete-group.js";
import { GroupForm } from "./group-form.js";
import type { FaultyGroup, GroupsViewActions } from "./groups-view.js";

export function DeleteDamagedView({ group, show }: GroupsViewActions & { group: FaultyGroup }) {
  return (
    <GroupForm
      title={`Delete the damaged group ${group.name}?`}
      text="Your wallets stay, but each needs its own password. If you don't have them all, keep the file: they may still be in it."
      onBack={() => show({ view: "fault", group })}
      action="Delete Group"
      isDangerous
      send={() => deleteGroup(group.file, show)}
    />
  );
}
