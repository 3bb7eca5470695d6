import { WalletForm } from "./wallet-form-markup.js";

export function AddWalletView() {
  return (
    <WalletForm
      name="addWallet"
      title="Create New Wallet"
      cancelId="btnCancelAddWallet"
      locationId="btnSelectWalletLocation"
      submitId="btnCreateWalletWizard"
      submitLabel="Create Wallet"
      passwordMessageId="addWalletPasswordProblem"
    />
  );
}
