import type { ComponentChildren } from "preact";
import { ActionRow } from "./settings.js";

/** Belongs beside the wallet's secrets. */
export const NEW_PASSWORD_HINT =
  "To get a new password, restore the wallet from its words. The old file keeps the old password.";
/** See `initRevealFolder` for what the click adds. */
export const REVEAL_FOLDER_TEXT =
  "Open the folder with your wallet files of this network, e.g. to back them up.";

interface WalletActionsProps {
  /** The row that shows the wallet's secrets. */
  seed: { title: string; text: string };
  /** Continues "Rebuild …", as in "a Bitcoin wallet from its recovery phrase". */
  backup: string;
  /** Actions that only this network's wallets have. */
  children?: ComponentChildren;
}

/** The card in Settings with the actions for a whole wallet. */
export function WalletActions({ seed, backup, children }: WalletActionsProps) {
  return (
    <div class="card">
      <ActionRow id="btnViewSeed" title={seed.title} text={`${seed.text} ${NEW_PASSWORD_HINT}`} />
      <ActionRow
        id="btnSettingsSwitchWallet"
        title="Switch wallet"
        text="Return to your wallets to open, create, or restore another one. This wallet stays untouched on disk."
      />
      <ActionRow
        id="btnSettingsRestoreWallet"
        title="Restore from backup"
        text={`Rebuild ${backup}. The current wallet stays on disk.`}
      />
      {children}
      <ActionRow
        id="btnSettingsRevealFolder"
        title="Reveal wallet folder"
        text={REVEAL_FOLDER_TEXT}
        noteId="revealFolderNote"
      />
    </div>
  );
}
