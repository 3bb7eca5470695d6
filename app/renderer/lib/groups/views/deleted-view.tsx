/*
 * Tells where the file of a deleted group was kept and how to bring the group back, with a way to
 * the list of groups.
 */
import { DialogForm } from "../../ui/dialog.js";
import { GROUPS_DIALOG_ID, type GroupsViewActions } from "./groups-view.js";

interface DeletedViewProps extends GroupsViewActions {
  name: string;
  /**
   * The path as deleteGroup got it; without one, that function shows the list instead of this
   * view.
   */
  keptAs: string;
}

/** Shown after a locked group was deleted, since its master password may still turn up. */
export function DeletedView({ name, keptAs, show }: DeletedViewProps) {
  // Close has no type, so it submits the form.
  return (
    <DialogForm
      id={GROUPS_DIALOG_ID}
      title={`The group ${name} is deleted`}
      text="Its file was kept, in case you need the group again."
      actions={
        <>
          <button class="button" type="button" onClick={() => void show({ view: "list" })}>
            All Groups
          </button>
          <button class="button primary">Close</button>
        </>
      }
    >
      <section class="labelled">
        <h3>File</h3>
        <p class="mono small">{keptAs}</p>
      </section>
      <p class="hint">
        To bring the group back, remove “.deleted” and the number after it from the end of the
        file’s name.
      </p>
    </DialogForm>
  );
}
