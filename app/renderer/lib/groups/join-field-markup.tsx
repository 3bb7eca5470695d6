import { SecretField, SelectField } from "../ui/fields.js";

/** The field as a form holds it, whose ids begin with `form`. `mountGroupJoinField` drives it. */
export function GroupJoinField({ form }: { form: string }) {
  return (
    <fieldset id={`${form}GroupField`} data-busy-disable hidden>
      <SelectField id={`${form}Group`} label="Wallet group" />
      <SecretField id={`${form}GroupPassword`} label="Group master password" />
      <p id={`${form}GroupHint`} class="hint" />
    </fieldset>
  );
}
