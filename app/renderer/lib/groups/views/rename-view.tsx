/*
 * Lets the user edit the name of the group. `GroupForm` passes the entered values to `rename`,
 * which returns to the group or hands back a message for the name field.
 */
import type { ActiveGroup } from "../../../../contract/records/groups.js";
import { TextField } from "../../ui/fields.js";
import { notifyGroupsChanged } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import { type FormMessage, type FormValues, GroupForm } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

export function RenameView({ group, show }: GroupsViewActions & { group: ActiveGroup }) {
  const goBack = () => show({ view: "manage" });

  async function rename(values: FormValues): Promise<FormMessage | void> {
    const name = values.name!.trim();
    // An empty or unchanged name counts as a cancelled edit, without a request. For a group
    // "Savings", entering " Savings " sends nothing, because the name is trimmed first.
    if (!name || name === group.name) return goBack();
    const answer = await zano.groupsRename({ name }).catch(() => null);
    // Runs before the answer is examined, so it also happens after a failure.
    notifyGroupsChanged();
    if (answer?.ok) return goBack();
    return { text: reasonText(answer, "Couldn't rename the group."), field: "name" };
  }

  return (
    <GroupForm title="Rename group" onBack={goBack} action="Save" send={rename}>
      <TextField
        id="groupName"
        name="name"
        label="Group name"
        maxLength={100}
        defaultValue={group.name}
        autofocus
        onFocus={({ currentTarget }) => currentTarget.select()}
      />
    </GroupForm>
  );
}
