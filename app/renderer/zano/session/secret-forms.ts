// The Zano page's fields for secrets. They keep their content only while their view is on screen.
import { createSecretForms } from "../../lib/session/secret-fields.js";
import { onViewShown } from "../views.js";

export const secretForms = createSecretForms({
  addWallet: ["addWalletPassword", "addWalletPassword2"],
  restoreWallet: [
    "restoreSeedPhrase",
    "restoreSeedPassphrase",
    "restoreWalletPassword",
    "restoreWalletPassword2",
  ],
});
onViewShown((view) => secretForms.viewShown(view));
