import type { ComponentChildren } from "preact";
import { ActionRow } from "./settings.js";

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
      <ActionRow id="btnViewSeed" {...seed} />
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
        text="Open the folder where your wallet files are stored, e.g. to back them up."
        noteId="revealFolderNote"
      />
    </div>
  );
}
