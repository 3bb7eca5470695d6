// The forms for new and restored wallets, as far as the networks share them. `initNewWallets` adds the behaviour.
import type { ComponentChildren } from "preact";
import type { Chain } from "../../../contract/networks.js";
import { GroupJoinField } from "../groups/join-field-markup.js";
import { SecretField, TextField } from "../ui/fields.js";
import { FormView } from "../ui/view.js";
import { WalletFileNote } from "./wallet-file-note.js";

const FORMS = {
  create: {
    view: "addWallet",
    title: "Create New Wallet",
    cancelId: "btnCancelAddWallet",
    confirmLabel: "Create Wallet",
  },
  restore: {
    view: "restoreWallet",
    title: "Restore from Backup",
    cancelId: "btnCancelRestore",
    confirmLabel: "Restore Wallet",
  },
};

type NewWalletFormProps = ({ form: "create" } | { form: "restore"; chain: Chain }) & {
  /** Shown below the passwords. */
  more?: ComponentChildren;
  /** The network's own fields, between the name and the passwords. */
  children?: ComponentChildren;
};

export function NewWalletForm(props: NewWalletFormProps) {
  const { form, more, children } = props;
  const { view, title, cancelId, confirmLabel } = FORMS[form];
  return (
    <FormView
      name={view}
      title={title}
      logId={`${form}Log`}
      actions={
        <>
          <button id={cancelId} class="button" type="button">
            Cancel
          </button>
          <button
            id={form === "create" ? "btnCreateConfirm" : "btnRestoreConfirm"}
            class="button primary"
            type="button"
          >
            {confirmLabel}
          </button>
        </>
      }
    >
      <TextField id={`${form}Name`} label="Wallet Name" value="wallet" />
      {children}
      {props.form === "restore" && <WalletFileNote chain={props.chain} />}
      <SecretField id={`${form}Password`} label="Set wallet password" />
      <SecretField id={`${form}Password2`} label="Confirm wallet password" />
      <GroupJoinField form={form} />
      {more}
    </FormView>
  );
}
