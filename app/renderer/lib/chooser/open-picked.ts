import type { MemberTarget } from "../../../contract/records/groups.js";
import { openWallet } from "../groups/open-group-wallet.js";
import { walletNameFromPath } from "../page/wallet-name.js";
import { showNotice } from "../ui/notice.js";
import { askYesOrNo } from "../ui/question.js";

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
  const saved = await findSaved({ chain, walletFile });
  dispatchEvent(new Event(WALLET_GONE_EVENT));
  const notice = { id: "walletGoneDialog", title: "Wallet file not found" };
  const loss = `“${walletNameFromPath(walletFile, chain)}” is no longer at ${walletFile}.`;
  if (saved) {
    void offerSaved({ chain, walletFile: saved }, { ...notice, text: loss });
    return false;
  }
  showNotice({
    ...notice,
    text: `${loss} If it is on a USB stick or an encrypted disk, connect or unlock that, then try again. Otherwise put the file back there, or restore the wallet from its seed phrase.`,
  });
  return false;
}

/** Only Zano's program works on a copy, which outlives the wallet's own file. */
async function findSaved({ chain, walletFile }: MemberTarget): Promise<string | null> {
  if (chain !== "zano") return null;
  try {
    await zano.loadNetwork(chain);
    return await zano.findMissingWallet(walletFile);
  } catch {
    return null;
  }
}

async function offerSaved(
  saved: MemberTarget,
  notice: { id: string; title: string; text: string },
): Promise<void> {
  const name = walletNameFromPath(saved.walletFile, saved.chain);
  const isWanted = await askYesOrNo({
    ...notice,
    consequence: `The wallet itself is safe: Zuderud Eviduv has saved it as “${name}”.`,
    yes: `Open “${name}”`,
    no: "Close",
  });
  if (isWanted) await openWallet(saved);
}
