import type { ComponentChildren } from "preact";
import { GroupJoinField } from "../../lib/groups/join-field-markup.js";
import { MissingProgram } from "../../lib/session/missing-program.js";
import { SecretField, TextField } from "../../lib/ui/fields.js";
import { FormView } from "../../lib/ui/view.js";

interface WalletFormProps {
  /** The view's name; the ids of its fields begin with it. */
  name: "addWallet" | "restoreWallet";
  title: string;
  cancelId: string;
  locationId: string;
  submitId: string;
  submitLabel: string;
  /** The id of the line that says what is wrong with the password. */
  passwordMessageId?: string;
  /** Shown between the wallet's name and its password. */
  children?: ComponentChildren;
}

/** The form for a new wallet file. `createWalletForm` drives it. */
export function WalletForm(props: WalletFormProps) {
  const { name, title, cancelId, locationId, submitId, submitLabel } = props;
  const location = (
    <>
      <span id={`${name}PathHint`}>Your wallets folder</span>{" "}
      <button id={locationId} class="button compact" type="button" data-busy-disable>
        Change…
      </button>
    </>
  );
  return (
    <FormView
      name={name}
      title={title}
      logId={`${name}Log`}
      actions={
        <>
          <button id={cancelId} class="button" type="button" data-busy-disable>
            Cancel
          </button>
          <button id={submitId} class="button primary" type="button" data-busy-disable>
            {submitLabel}
          </button>
        </>
      }
    >
      <MissingProgram />
      <TextField id={`${name}Name`} label="Wallet Name" hint={location} />
      {props.children}
      <SecretField
        id={`${name}Password`}
        label="Set wallet password"
        messageId={props.passwordMessageId}
      />
      <SecretField id={`${name}Password2`} label="Confirm wallet password" />
      <GroupJoinField form={name} />
    </FormView>
  );
}
