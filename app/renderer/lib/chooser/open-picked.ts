import type { MemberTarget } from "../../../contract/records/groups.js";
import { openWallet } from "../groups/open-group-wallet.js";
import { walletNameFromPath } from "../page/wallet-name.js";
import { showNotice } from "../ui/notice.js";

/** Dispatched on the window when the file of a listed wallet no longer exists. */
export const WALLET_GONE_EVENT = "zuderud-eviduv:wallet-gone";

/** Opens a wallet from a list, or tells the user that its file is gone. */
export async function openPicked(wallet: MemberTarget): Promise<void> {
  // Otherwise its network's page would ask for the password of another wallet.
  if (await checkWalletFile(wallet)) await openWallet(wallet);
}

/** Returns whether the wallet's file exists, and tells the user if it doesn't. */
export async function checkWalletFile({ chain, walletFile }: MemberTarget): Promise<boolean> {
  if (await zano.walletFileExists(walletFile).catch(() => true)) return true;
  dispatchEvent(new Event(WALLET_GONE_EVENT));
  showNotice({
    id: "walletGoneDialog",
    title: "Wallet file not found",
    text: `“${walletNameFromPath(walletFile, chain)}” is no longer at ${walletFile}. If it is on a USB stick or an encrypted disk, connect or unlock that, then try again. Otherwise put the file back there, or restore the wallet from its seed phrase.`,
  });
  return false;
}
