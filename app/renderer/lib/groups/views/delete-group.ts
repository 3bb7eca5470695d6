/*
 * Sends the request to delete a group's file and picks the next view from the answer, for the
 * forms that confirm it.
 */
import type { ActiveGroup } from "../../../../contract/records/groups.js";
import { notifyGroupsChanged } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import type { FormMessage } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

/** Returns why the group couldn't be deleted, or shows what became of it. */
export async function deleteGroup(
  { file, name }: Pick<ActiveGroup, "file" | "name">,
  show: GroupsViewActions["show"],
): Promise<FormMessage | void> {
  const answer = await zano.groupsDelete({ file }).catch(() => null);
  // Runs on failure too, since null doesn't tell whether the file was touched.
  notifyGroupsChanged();
  if (answer?.ok) {
    const { keptAs } = answer;
    return show(keptAs ? { view: "deleted", name, keptAs } : { view: "list" });
  }
  return { text: reasonText(answer, "Couldn't delete the group.") };
}
