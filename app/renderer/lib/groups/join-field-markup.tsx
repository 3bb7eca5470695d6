import { SecretField, SelectField } from "../ui/fields.js";

/** The field's markup in a form; its ids begin with `form`. `mountGroupJoinField` adds the behaviour. */
export function GroupJoinField({ form }: { form: string }) {
  return (
    <fieldset id={`${form}GroupField`} data-busy-disable hidden>
      <SelectField id={`${form}Group`} label="Wallet group" />
      <SecretField id={`${form}GroupPassword`} label="Group master password" />
      <p id={`${form}GroupHint`} class="hint" />
    </fieldset>
  );
}
