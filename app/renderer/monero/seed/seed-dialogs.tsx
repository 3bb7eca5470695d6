import type { MoneroKeys } from "../../../contract/records/monero.js";
import { SeedPanel } from "../../lib/seed/seed-panel.js";
import { SeedWarning } from "../../lib/seed/seed-warning.js";

/** What the panel shows, in display order. */
export const SECRETS = [
  {
    key: "seed",
    id: "skSeedWords",
    label: "Mnemonic seed",
    hint: "The full backup of this wallet. Anyone with these words can restore the wallet and spend everything in it.",
  },
  {
    key: "restoreHeight",
    id: "skRestoreHeight",
    label: "Restore height",
    hint: "No payment before this block is known. Enter it when you restore the wallet, which can take many hours otherwise. If no block is shown, it isn't known yet.",
  },
  {
    key: "address",
    id: "skAddress",
    label: "Primary address",
    hint: "Your public receiving address. Safe to share with anyone who wants to send you funds.",
  },
  {
    key: "viewSecret",
    id: "skViewSecret",
    label: "Secret view key",
    hint: "Lets someone see your incoming transactions and balance, but not spend. Share it only if you want to give read access to this wallet.",
  },
  {
    key: "publicViewKey",
    id: "skViewPublic",
    label: "Public view key",
    hint: "The public half of the view key. Part of your address, safe to share.",
  },
  {
    key: "spendSecret",
    id: "skSpendSecret",
    label: "Secret spend key",
    hint: "Signs outgoing transactions. Anyone with this key can spend your funds. Never share it.",
  },
  {
    key: "publicSpendKey",
    id: "skSpendPublic",
    label: "Public spend key",
    hint: "The public half of the spend key. Part of your address, safe to share.",
  },
] as const satisfies { key: keyof MoneroKeys; [trait: string]: string }[];

export function SeedDialogs() {
  return (
    <>
      <SeedWarning
        text="Anyone who has your seed phrase or secret keys can steal your XMR."
        confirmLabel="SHOW SEED & KEYS"
        progress="Exporting seed and keys. This can take a few seconds."
      />
      <SeedPanel title="Seed & keys" secrets={SECRETS} />
    </>
  );
}
