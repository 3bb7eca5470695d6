/*
 * Asks for the master password of a locked group and tries to unlock it. `GroupForm` runs `check`
 * on the values and sends them through `unlock`, which returns a message on failure and otherwise
 * moves on to a wallet or to the group. From here the user can also go back to the list or ask to
 * delete the group while it is locked.
 */
import { LayoutGrid } from "lucide-static";
import { WRONG_PASSWORD_CODE } from "../../../../contract/error-marks.js";
import { SecretField } from "../../ui/fields.js";
import { Icon } from "../../ui/icon.js";
import { notifyGroupsChanged } from "../group-status.js";
import { reasonText } from "../refusal-text.js";
import { type FormMessage, type FormValues, GroupForm } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

interface UnlockViewProps extends GroupsViewActions {
  file: string;
  name: string;
  /**
   * Decides what follows a successful unlock: `openEntryWallet` if set, the group's own view if
   * not.
   */
  opensWallet?: boolean;
}

export function UnlockView({ file, name, opensWallet, show, openEntryWallet }: UnlockViewProps) {
  async function unlock({ password }: FormValues): Promise<FormMessage | void> {
    const answer = await zano.groupsUnlock({ file, password: password! }).catch(() => null);
    notifyGroupsChanged();
    if (!answer?.ok) {
      // A wrong password has its own wording. Other refusals, and a call that was rejected and
      // became null, get theirs from `reasonText`.
      const isWrong = answer?.reason === WRONG_PASSWORD_CODE;
      const text = isWrong
        ? "Wrong master password."
        : reasonText(answer, "Couldn't unlock the group.");
      // Puts the message at the password field and asks for the field to be emptied, so that the
      // next attempt starts afresh.
      return { text, field: "password", isFieldEmptied: true };
    }
    await (opensWallet ? openEntryWallet() : show({ view: "manage" }));
  }

  function askToDelete(): void {
    // Describes this view with its present props. `opensWallet` has to be included, or a return
    // from the deletion would forget what should follow the unlock.
    const from = { view: "unlock", file, name, opensWallet } as const;
    void show({ view: "deleteLocked", file, name, from });
  }

  return (
    <GroupForm
      title="Unlock Group"
      text={
        <span class="groupName">
          <Icon of={LayoutGrid} />
          {name}
        </span>
      }
      aside={
        <button class="button aside" type="button" onClick={askToDelete}>
          Delete Group…
        </button>
      }
      back="Back"
      onBack={() => show({ view: "list" })}
      action="Unlock"
      pendingAction="Unlocking…"
      check={({ password }) =>
        password ? undefined : { text: "Enter the master password.", field: "password" }
      }
      send={unlock}
    >
      <SecretField
        id="groupPassword"
        name="password"
        label="Master password"
        autocomplete="current-password"
        hint="Forgot the master password? Each wallet still opens with its own password. A wallet that was created with the group has the master password that the group had then."
        autofocus
      />
    </GroupForm>
  );
}
