import { SeedPanel } from "../../lib/seed/seed-panel.js";
import { SeedWarning } from "../../lib/seed/seed-warning.js";

/** What the panel shows, in its order. */
export const SECRETS = [
  {
    key: "seed",
    label: "BIP39 recovery phrase",
    id: "skSeedWords",
    hint: "The full backup of this wallet. Anyone with these words can restore the wallet and spend everything in it.",
  },
  {
    key: "address",
    label: "Account address",
    id: "skAddress",
    hint: "The public address of the active account. Safe to share with anyone who wants to send you funds.",
  },
  {
    key: "derivation",
    label: "Derivation",
    id: "skDerivation",
    hint: "Where this account lives in the BIP39 tree — useful when importing into other wallets. Public information.",
    hasNoCopy: true,
  },
] as const;

export function SeedDialogs() {
  return (
    <>
      <SeedWarning
        text="Never share your recovery phrase. Anyone who has it can steal your ETH and tokens. View it privately with no cameras around."
        confirmLabel="SHOW SEED PHRASE"
        progress="Preparing your recovery phrase…"
      />
      <SeedPanel title="Recovery phrase" secrets={SECRETS} canHavePassphrase />
    </>
  );
}
