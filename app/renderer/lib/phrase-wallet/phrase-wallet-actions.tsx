/*
 * Supplies the shared wallet rows of Settings with a phrase wallet's wording, lowering the
 * article's capital because the name lands inside a sentence.
 */
import { type Chain, nameWithArticle } from "../../../contract/networks.js";
import { WalletActions } from "../settings/wallet-actions.js";

const SEED = {
  title: "Show seed phrase",
  text: "Write the words down and keep them offline. Whoever has them has your funds.",
};

export function PhraseWalletActions({ chain }: { chain: Chain }) {
  const name = nameWithArticle(chain).replace(/^A/, "a");
  return <WalletActions seed={SEED} backup={`${name} wallet from its recovery phrase`} />;
}
