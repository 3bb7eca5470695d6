// For users who want a wallet back and have a copy of its file, but not its phrase.
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { revealFolder } from "../settings/reveal-folder.js";
import { $ } from "../ui/dom.js";

/**
 * The button and the error line get their behaviour from initWalletFileNote, which finds them by
 * these ids.
 */
export function WalletFileNote({ chain }: { chain: Chain }) {
  const { walletFileEnding } = NETWORKS[chain];
  // An empty ending selects the wording for a wallet made of several files. Otherwise the ending
  // itself is quoted in the sentence.
  const files = walletFileEnding
    ? `the file, whose name ends in ${walletFileEnding},`
    : "the wallet's files, one of which ends in .keys, but not the folder around them,";
  return (
    <details>
      <summary>No phrase, but a copy of the wallet's file?</summary>
      <p class="hint">
        Put {files} into your wallet folder. The wallet then appears among your wallets, and opens
        with the password that it had. If you have a copy of everything, with notes and contacts,
        quit the application before you put it back.
      </p>
      <button id="btnRestoreRevealFolder" class="button compact" type="button">
        Reveal Wallet Folder
      </button>
      <p id="restoreFolderNote" class="error" role="alert" hidden />
    </details>
  );
}

/**
 * The button is looked up as soon as this runs, so the markup must already be in the page. The id
 * passed along names the note's own error line.
 */
export function initWalletFileNote(reveal: () => Promise<unknown>): void {
  $("btnRestoreRevealFolder").addEventListener("click", () =>
    revealFolder(reveal, "restoreFolderNote"),
  );
}
