import { deleteGroup } from "./delete-group.js";
import { GroupForm } from "./group-form.js";
import type { GroupsView, GroupsViewActions } from "./groups-view.js";

interface DeleteLockedViewProps extends GroupsViewActions {
  file: string;
  name: string;
  from: GroupsView;
}

/** Deletes a group that the user can't unlock: its file is damaged, or its master password is forgotten. */
export function DeleteLockedView({ file, name, from, show }: DeleteLockedViewProps) {
  return (
    <GroupForm
      title={`Delete the group ${name}?`}
      text="Only the group is deleted. The wallets in it stay, and each opens with its own password."
      onBack={() => show(from)}
      action="Delete Group"
      isDangerous
      send={() => deleteGroup({ file, name }, show)}
    >
      <p class="hint">
        The group’s file is renamed, not erased, so that you can bring the group back later.
      </p>
    </GroupForm>
  );
}
