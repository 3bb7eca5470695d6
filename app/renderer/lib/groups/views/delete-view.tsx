import { WRONG_PASSWORD_CODE } from "../../../../bridge/error-marks.js";
import type { ActiveGroup } from "../../../../bridge/records/groups.js";
import { notifyGroupsChanged } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import { type FormMessage, GroupForm } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

export function DeleteView({ group, show }: GroupsViewActions & { group: ActiveGroup }) {
  async function remove(): Promise<FormMessage | void> {
    const answer = await zano.groupsDelete({ file: group.file }).catch(() => null);
    notifyGroupsChanged();
    if (answer?.ok) return show({ view: "list" });
    // Only a group that was locked meanwhile needs one.
    const needsPassword = answer?.reason === WRONG_PASSWORD_CODE;
    const refusal = needsPassword ? { ...answer, reason: "no-session" } : answer;
    return { text: reasonText(refusal, "Couldn't delete the group.") };
  }

  return (
    <GroupForm
      title={`Delete the group ${group.name}?`}
      text="This deletes only the group. Your wallet files are not deleted and each keeps its own password."
      onBack={() => show({ view: "manage" })}
      action="Delete Group"
      isDangerous
      send={remove}
    />
  );
}
