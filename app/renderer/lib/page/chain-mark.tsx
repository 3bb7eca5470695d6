import { type Chain, NETWORKS } from "../../../bridge/networks.js";
import { assetUrl } from "./asset-url.js";

/** The network's coin in front of one of its wallets. */
export function ChainMark({ chain }: { chain: Chain }) {
  return (
    <span class="walletMark" data-chain={chain}>
      <img src={assetUrl(NETWORKS[chain].coinGlyph)} alt="" />
    </span>
  );
}
