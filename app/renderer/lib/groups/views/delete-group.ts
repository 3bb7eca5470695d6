import { notifyGroupsChanged } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import type { FormMessage } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

/** Shows the list of groups, or returns why the group couldn't be deleted. */
export async function deleteGroup(
  file: string,
  show: GroupsViewActions["show"],
): Promise<FormMessage | void> {
  const answer = await zano.groupsDelete({ file }).catch(() => null);
  notifyGroupsChanged();
  if (answer?.ok) return show({ view: "list" });
  return { text: reasonText(answer, "Couldn't delete the group.") };
}
