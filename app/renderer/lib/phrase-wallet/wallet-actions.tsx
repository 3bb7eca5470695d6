/*
 * Draws the Settings card whose four rows show the seed, switch wallets, restore one and reveal
 * the folder. It attaches no handlers: initPhraseWalletSettings finds the seed and switch rows by
 * their ids, so renaming an id here breaks that link.
 */
import { type Chain, nameWithArticle } from "../../../bridge/networks.js";
import { ActionRow } from "../settings/settings.js";

/** The card of Settings with what can be done about a phrase wallet as a whole. */
export function WalletActions({ chain }: { chain: Chain }) {
  // The name follows "Rebuild", so "A" becomes "a" and "An" becomes "an"; other letters keep their
  // case.
  const name = nameWithArticle(chain).replace(/^A/, "a");
  return (
    <div class="card">
      <ActionRow
        id="btnViewSeed"
        title="Show seed phrase"
        text="Write the words down and keep them offline. Whoever has them has your funds."
      />
      <ActionRow
        id="btnSettingsSwitchWallet"
        title="Switch wallet"
        text="Return to your wallets to open, create, or restore another one. This wallet stays untouched on disk."
      />
      <ActionRow
        id="btnSettingsRestoreWallet"
        title="Restore from backup"
        text={`Rebuild ${name} wallet from its recovery phrase. The current wallet stays on disk.`}
      />
      <ActionRow
        id="btnSettingsRevealFolder"
        title="Reveal wallet folder"
        text="Open the folder where your wallet files are stored, e.g. to back them up."
        noteId="revealFolderNote"
      />
    </div>
  );
}
