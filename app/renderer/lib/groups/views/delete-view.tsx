import type { ActiveGroup } from "../../../../bridge/records/groups.js";
import { notifyGroupsChanged } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import type { FormMessage } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";
import { LeaveGroupForm } from "./leave-group-form.js";

export function DeleteView({ group, show }: GroupsViewActions & { group: ActiveGroup }) {
  async function remove(): Promise<FormMessage | void> {
    const answer = await zano.groupsDelete({ file: group.file }).catch(() => null);
    notifyGroupsChanged();
    if (answer?.ok) return show({ view: "list" });
    return { text: reasonText(answer, "Couldn't delete the group.") };
  }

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
      leave={remove}
    />
  );
}
