import { Dialog } from "../ui/dialog.js";
import { SecretField } from "../ui/fields.js";

/** Asks for the open wallet's password again. */
export function PasswordDialog() {
  return (
    <Dialog
      id="pwdConfirmDialog"
      title="Authorize transaction"
      text={
        <span id="pwdConfirmHint">Enter your wallet password to authorize this transaction.</span>
      }
      actions={
        <>
          <button class="button">Cancel</button>
          <button id="btnPwdConfirmOk" class="button primary" type="button">
            Authorize
          </button>
        </>
      }
    >
      <SecretField
        id="pwdConfirmInput"
        label="Wallet password"
        placeholder="Enter wallet password"
        autocomplete="current-password"
        messageId="pwdConfirmError"
      />
    </Dialog>
  );
}
