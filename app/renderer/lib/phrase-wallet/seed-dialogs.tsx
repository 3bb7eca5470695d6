/*
 * Pairs the warning shown before a recovery phrase with the panel that displays it. The fixed keys
 * and element ids in SECRETS are joined here with labels and hints, partly from the page's props;
 * startPhraseWalletPage passes the same list on, together with a function that fetches values
 * under those keys.
 */
import { SeedPanel } from "../seed/seed-panel.js";
import { SeedWarning } from "../seed/seed-warning.js";

interface SeedDialogsProps {
  /** Such as "BTC". */
  funds: string;
  addressLabel: string;
  /**
   * A further sentence follows it, so it needs its own full stop.
   */
  addressHint: string;
  /**
   * Continues with a dash, so it must not end in a full stop.
   */
  derivationHint: string;
}

/** The secrets, in the panel's order. */
export const SECRETS = [
  { key: "seed", id: "skSeedWords" },
  { key: "address", id: "skAddress" },
  { key: "derivation", id: "skDerivation" },
] as const;

export function SeedDialogs(props: SeedDialogsProps) {
  // Unpacked by position: reordering SECRETS would put the labels on the wrong values.
  const [seed, address, derivation] = SECRETS;
  const secrets = [
    {
      ...seed,
      label: "BIP39 recovery phrase",
      hint: "The full backup of this wallet. Anyone with these words can restore the wallet and spend everything in it.",
    },
    {
      ...address,
      label: props.addressLabel,
      hint: `${props.addressHint} Safe to share with anyone who wants to send you funds.`,
    },
    {
      ...derivation,
      label: "Derivation",
      hint: `${props.derivationHint} — useful when importing into other wallets. Public information.`,
      hasNoCopy: true,
    },
  ];
  return (
    <>
      <SeedWarning
        text={`Anyone who has the words of your recovery phrase can steal your ${props.funds}.`}
        confirmLabel="SHOW SEED PHRASE"
        progress="Preparing your recovery phrase…"
      />
      <SeedPanel title="Recovery phrase" secrets={secrets} canHavePassphrase />
    </>
  );
}
