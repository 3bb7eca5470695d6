import { type Chain, NETWORKS } from "../../../contract/networks.js";
import type { RestoredWallet } from "../../../contract/records/configuration.js";

interface Causes {
  /** Missing where no other network uses the same addresses. */
  sameAddress?: string;
  /** What the words may be instead of this wallet's. */
  otherWallet: string;
  /** Missing where the words themselves tell whether a passphrase belongs to them. */
  passphrase?: string;
  /** Missing where every application finds the same addresses. */
  otherAddresses?: string;
  /** Missing where a checksum reveals every mistake. */
  wrongWord?: string;
}

const PASSPHRASE =
  "The seed passphrase under “Advanced” is missing or wrong, or the words have none. The password of your old wallet isn't one. Restore the words again with the right passphrase, or without any.";
const keptElsewhere = (example: string) =>
  `Your old wallet application keeps the money on addresses that this one doesn't search, such as ${example}. Open the words there, and send the money to this wallet.`;

const CAUSES: Record<Chain, Causes> = {
  zano: {
    otherWallet: "The words belong to another wallet. Each wallet has its own.",
    wrongWord:
      "One of the words is wrong or missing. With a phrase of 25 words, such a mistake can lead to an empty wallet.",
  },
  monero: {
    otherWallet: "The words belong to another wallet. Each wallet has its own.",
    passphrase:
      "The words are protected by a passphrase (a “seed offset”). Restore them in the application that they come from.",
    wrongWord:
      "One of the words is wrong or missing. With a phrase of 24 words, such a mistake can lead to an empty wallet.",
  },
  bitcoin: {
    otherWallet:
      "The words belong to a wallet of another network. Ethereum uses the same kind of words: try them there.",
    passphrase: PASSPHRASE,
    otherAddresses: keptElsewhere("Taproot addresses (bc1p…)"),
  },
  ethereum: {
    sameAddress:
      "The money is on another network with the same address, such as BNB Smart Chain, Polygon, Arbitrum or Base. Then the words are right, but the money doesn't show here. Keep the words, and use your old wallet application for it.",
    otherWallet:
      "The words belong to a wallet of another network. Bitcoin uses the same kind of words: try them there.",
    passphrase: PASSPHRASE,
    otherAddresses: keptElsewhere("those of further accounts in Ledger Live or Exodus"),
  },
};

export function describeEmptiness({ chain, startHeight }: RestoredWallet): string {
  const { name } = NETWORKS[chain];
  if (startHeight)
    return `These words have received nothing on ${name} since block ${startHeight.toLocaleString("en-US")}`;
  return CAUSES[chain].otherAddresses
    ? "Nothing found on the addresses that this wallet searches"
    : `These words have never received anything on ${name}`;
}

/** Why a restored wallet may be empty although its owner expects money there, the most likely reason first. */
export function listCauses({ chain, startHeight }: RestoredWallet): string[] {
  const { sameAddress, otherWallet, passphrase, otherAddresses, wrongWord } = CAUSES[chain];
  const causes = [
    startHeight &&
      "The wallet is older than that block, which was entered as the restore height. Rescan it from an earlier one.",
    sameAddress,
    otherWallet,
    passphrase,
    wrongWord,
    otherAddresses,
  ];
  return causes.filter((cause) => typeof cause === "string");
}
