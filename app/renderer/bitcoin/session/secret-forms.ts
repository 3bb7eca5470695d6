// The fields of the Bitcoin page that hold a secret, and only while their view is on screen.
import { NEW_WALLET_SECRETS } from "../../lib/phrase-wallet/new-wallet-views.js";
import { createSecretForms } from "../../lib/session/secret-fields.js";
import { onViewShown } from "../views.js";

export const secretForms = createSecretForms(NEW_WALLET_SECRETS);
onViewShown((view) => secretForms.viewShown(view));
