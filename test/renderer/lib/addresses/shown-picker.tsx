// A field with the picker beside it, for tests in a page.
import { render } from "preact";
import {
  AddressPicker,
  type AddressPickerProps,
} from "../../../../app/renderer/lib/addresses/wallet-address-picker.js";

export function show(props: Omit<AddressPickerProps, "getInput">): void {
  render(
    <div class="extDestInputRow">
      <div class="input">
        <input />
      </div>
      <AddressPicker getInput={() => document.querySelector("input")!} {...props} />
    </div>,
    document.body,
  );
}
