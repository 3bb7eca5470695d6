import { notifyGroupsChanged } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import { type FormMessage, GroupForm } from "./group-form.js";
import type { FaultyGroup, GroupsViewActions } from "./groups-view.js";

export function DeleteDamagedView({ group, show }: GroupsViewActions & { group: FaultyGroup }) {
  async function remove(): Promise<FormMessage | void> {
    const answer = await zano.groupsDelete({ file: group.file }).catch(() => null);
    notifyGroupsChanged();
    if (answer?.ok) return show({ view: "list" });
    return { text: reasonText(answer, "Couldn't delete the group.") };
  }

  return (
    <GroupForm
      title={`Delete the damaged group ${group.name}?`}
      text="Your wallets stay, but each needs its own password. If you don't have them all, keep the file: they may still be in it."
      onBack={() => show({ view: "fault", group })}
      action="Delete Group"
      isDangerous
      send={remove}
    />
  );
}
