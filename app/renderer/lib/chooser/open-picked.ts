import type { MemberTarget } from "../../../bridge/records/groups.js";
import { openWallet } from "../groups/open-group-wallet.js";
import { walletNameFromPath } from "../page/wallet-name.js";
import { showNotice } from "../ui/notice.js";

/** Opens a wallet from a list. Answers false after telling the user that its file is gone. */
export async function openPicked({ chain, walletFile }: MemberTarget): Promise<boolean> {
  // Its network's page would ask for the password of another wallet instead.
  if (await zano.walletFileExists(walletFile).catch(() => true)) {
    await openWallet({ chain, walletFile });
    return true;
  }
  showNotice({
    id: "walletGoneDialog",
    title: `“${walletNameFromPath(walletFile, chain)}” is gone`,
    text: `Its file is no longer at ${walletFile}. Put it back there, or restore the wallet from its seed phrase.`,
  });
  return false;
}
