import type { Chain } from "../../../contract/networks.js";
import type { RestoredWallet } from "../../../contract/records/configuration.js";

interface Causes {
  /** What the words may be instead of this wallet's. */
  otherWallet: string;
  wrongPassphrase: string;
  /** Missing where the words themselves tell whether a passphrase belongs to them. */
  missingPassphrase?: string;
  /** Missing where every application finds the same addresses. */
  otherAddresses?: string;
  /** Missing where a checksum reveals every mistake. */
  wrongWord?: string;
}

const WRONG_PASSPHRASE =
  "The seed passphrase is wrong, or the words have none. The password of your old wallet isn't one: restore the words again without it.";
const MISSING_PASSPHRASE =
  "The wallet was created with a seed passphrase. Restore the words again and enter it under “Advanced”.";
const OTHER_ADDRESSES =
  "Your old wallet application keeps the money on addresses that this one doesn't search. Open the words there, and send the money to this wallet.";

const CAUSES: Record<Chain, Causes> = {
  zano: {
    otherWallet: "The words belong to another wallet. Each wallet has its own.",
    wrongPassphrase: "The seed protection password isn't the right one.",
    wrongWord:
      "One of the words is wrong. With a phrase of 25 words, such a mistake can lead to an empty wallet.",
  },
  monero: {
    otherWallet: "The words belong to another wallet. Each wallet has its own.",
    wrongPassphrase: WRONG_PASSPHRASE,
    missingPassphrase:
      "The words are protected by a passphrase (a “seed offset”). Restore them in the application that they come from.",
  },
  bitcoin: {
    otherWallet:
      "The words belong to a wallet of another network. Ethereum uses the same kind of words: try them there.",
    wrongPassphrase: WRONG_PASSPHRASE,
    missingPassphrase: MISSING_PASSPHRASE,
    otherAddresses: OTHER_ADDRESSES,
  },
  ethereum: {
    otherWallet:
      "The words belong to a wallet of another network. Bitcoin uses the same kind of words: try them there.",
    wrongPassphrase: WRONG_PASSPHRASE,
    missingPassphrase: MISSING_PASSPHRASE,
    otherAddresses: OTHER_ADDRESSES,
  },
};

/** Why a restored wallet may be empty although its owner expects money there, the most likely reason first. */
export function listCauses({ chain, hasPassphrase, startHeight }: RestoredWallet): string[] {
  const { otherWallet, wrongPassphrase, missingPassphrase, otherAddresses, wrongWord } =
    CAUSES[chain];
  const causes = [
    startHeight &&
      "The wallet is older than that block, which was entered as the restore height. Rescan it from an earlier one.",
    hasPassphrase && wrongPassphrase,
    otherWallet,
    !hasPassphrase && missingPassphrase,
    wrongWord,
    otherAddresses,
  ];
  return causes.filter((cause) => typeof cause === "string");
}
