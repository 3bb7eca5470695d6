/*
 * Collects the current master password and a new one typed twice, and sends them to change the
 * group's password. GroupForm runs check first and calls change only when check returns nothing. A
 * success leads to the management view or to the list of wallets that still have the old password,
 * while a failure comes back as a message for the form.
 */
import { WRONG_PASSWORD_CODE } from "../../../../contract/error-marks.js";
import { findBlankProblem } from "../../../../contract/typed-password.js";
import { SecretField } from "../../ui/fields.js";
import { reasonText } from "../refusal-text.js";
import { type FormMessage, type FormValues, GroupForm } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";

export function ChangePasswordView({ show }: GroupsViewActions) {
  const goBack = () => show({ view: "manage" });

  async function change({ current, next }: FormValues): Promise<FormMessage | void> {
    const passwords = { currentPassword: current!, newPassword: next! };
    // A rejected call becomes null, so it ends in the general message below instead of an
    // unhandled rejection.
    const answer = await zano.groupsChangePassword(passwords).catch(() => null);
    if (answer?.ok) {
      const wallets = answer.stillOpened;
      // An empty list needs no explanation, so that view is skipped.
      return wallets.length ? show({ view: "passwordChanged", wallets }) : goBack();
    }
    if (answer?.reason === WRONG_PASSWORD_CODE) {
      return { text: "Wrong current master password.", field: "current" };
    }
    return { text: reasonText(answer, "Couldn't change the password.") };
  }

  return (
    <GroupForm
      title="Change master password"
      text="This changes only the password of the group. Each wallet keeps its own, even one that was created with the old master password."
      onBack={goBack}
      action="Change Password"
      check={check}
      send={change}
    >
      <SecretField
        id="groupCurrentPassword"
        name="current"
        label="Current master password"
        autocomplete="current-password"
        autofocus
      />
      <SecretField id="groupNewPassword" name="next" label="New password" />
      <SecretField id="groupNewConfirmation" name="confirmation" label="Confirm password" />
    </GroupForm>
  );
}

/**
 * Stops at the first problem, from top to bottom, so that the form can focus one field.
 */
function check({ current, next, confirmation }: FormValues): FormMessage | undefined {
  if (!current) return { text: "Enter the current master password.", field: "current" };
  if (!next) return { text: "Enter a new master password.", field: "next" };
  const blank = findBlankProblem("The new password", next);
  if (blank) return { text: blank, field: "next" };
  if (confirmation !== next) {
    return { text: "New passwords do not match.", field: "confirmation" };
  }
  return undefined;
}
