/*
 * Draws the warning and the panel for showing a wallet's seed and keys, and lists the secrets that
 * `initSeedViews` passes to `createSeedReveal`.
 */
import { SeedPanel } from "../../lib/seed/seed-panel.js";
import { SeedWarning } from "../../lib/seed/seed-warning.js";

/** What the panel shows, in display order. */
export const SECRETS = [
  { key: "seed", label: "Mnemonic seed", id: "skSeedWords" },
  { key: "address", label: "Primary address", id: "skAddress" },
  { key: "viewSecret", label: "Secret view key", id: "skViewSecret" },
  { key: "viewPublic", label: "Public view key", id: "skViewPublic" },
  { key: "spendSecret", label: "Secret spend key", id: "skSpendSecret" },
  { key: "spendPublic", label: "Public spend key", id: "skSpendPublic" },
] as const;

/**
 * The wait in the progress text comes from `fetchSecrets`, which runs the wallet program for the
 * seed and separately for each of the two pairs of keys.
 */
export function SeedDialogs() {
  return (
    <>
      <SeedWarning
        text="Anyone who has your seed phrase or secret keys can steal your funds."
        confirmLabel="SHOW SEED & KEYS"
        progress="Exporting seed and keys. This can take a few seconds."
      />
      <SeedPanel title="Seed & keys" secrets={SECRETS} />
    </>
  );
}
