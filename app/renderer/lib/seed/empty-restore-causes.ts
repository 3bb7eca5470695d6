import type { Chain } from "../../../contract/networks.js";
import type { RestoredWallet } from "../../../contract/records/configuration.js";

interface Causes {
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
const OTHER_ADDRESSES =
  "Your old wallet application keeps the money on addresses that this one doesn't search. Open the words there, and send the money to this wallet.";

const CAUSES: Record<Chain, Causes> = {
  zano: {
    otherWallet: "The words belong to another wallet. Each wallet has its own.",
    wrongWord:
      "One of the words is wrong. With a phrase of 25 words, such a mistake can lead to an empty wallet.",
  },
  monero: {
    otherWallet: "The words belong to another wallet. Each wallet has its own.",
    passphrase:
      "The words are protected by a passphrase (a “seed offset”). Restore them in the application that they come from.",
  },
  bitcoin: {
    otherWallet:
      "The words belong to a wallet of another network. Ethereum uses the same kind of words: try them there.",
    passphrase: PASSPHRASE,
    otherAddresses: OTHER_ADDRESSES,
  },
  ethereum: {
    otherWallet:
      "The words belong to a wallet of another network. Bitcoin uses the same kind of words: try them there.",
    passphrase: PASSPHRASE,
    otherAddresses: OTHER_ADDRESSES,
  },
};

/** Why a restored wallet may be empty although its owner expects money there, the most likely reason first. */
export function listCauses({ chain, startHeight }: RestoredWallet): string[] {
  const { otherWallet, passphrase, otherAddresses, wrongWord } = CAUSES[chain];
  const causes = [
    startHeight &&
      "The wallet is older than that block, which was entered as the restore height. Rescan it from an earlier one.",
    otherWallet,
    passphrase,
    wrongWord,
    otherAddresses,
  ];
  return causes.filter((cause) => typeof cause === "string");
}
