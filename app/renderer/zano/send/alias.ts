// Resolves what is typed into the Send form's address field.
import { createListeners } from "../../lib/listeners.js";
import { createRecipientLookup } from "../recipient-lookup.js";
import { state } from "../state.js";

const ZANO_ADDRESS_RE = /^(Zx|aZ|iZ|aiZ)[1-9A-HJ-NP-Za-km-z]{88,}$/;

const finds = createListeners("alias");

/** Called when `resolvedAlias` has changed. */
export const onAliasResolved = finds.add;

/** Called with every change of the field's text. */
export const resolveAliasDebounced = createRecipientLookup({
  statusId: "sendAliasStatus",
  isAddress: (text) => ZANO_ADDRESS_RE.test(text),
  onFound(recipient) {
    state.resolvedAlias = recipient;
    finds.tell();
  },
});
