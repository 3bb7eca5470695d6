/*
 * Explains why a group can't be opened, with the text for its fault and the path of its file. The
 * user can go back to the list, and a damaged group can also be deleted from here.
 */
import { LayoutGrid } from "lucide-static";
import { DialogForm } from "../../ui/dialog.js";
import { Icon } from "../../ui/icon.js";
import { FAULTS } from "../group-faults.js";
import { type FaultyGroup, GROUPS_DIALOG_ID, type GroupsViewActions } from "./groups-view.js";

/** Shown instead of the unlock form for a group that no password can open. */
export function FaultView({ group, show }: GroupsViewActions & { group: FaultyGroup }) {
  // The whole group is also passed on as the view to return to, so cancelling the deletion brings
  // back this same fault. Faults other than "damaged" get no delete button.
  const { file, name, fault } = group;
  return (
    <DialogForm
      id={GROUPS_DIALOG_ID}
      title={
        <span class="groupName">
          <Icon of={LayoutGrid} />
          {name}
        </span>
      }
      text={FAULTS[fault].text}
      actions={
        <>
          {fault === "damaged" && (
            <button
              class="button aside"
              type="button"
              onClick={() =>
                void show({ view: "deleteLocked", file, name, from: { view: "fault", group } })
              }
            >
              Delete Group…
            </button>
          )}
          <button class="button" type="button" onClick={() => void show({ view: "list" })}>
            All Groups
          </button>
          <button class="button primary">Close</button>
        </>
      }
    >
      <section class="labelled">
        <h3>File</h3>
        <p class="mono small">{file}</p>
      </section>
      <p class="hint">The wallets in it are unaffected — each still opens with its own password.</p>
    </DialogForm>
  );
}
