import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { assetUrl } from "./asset-url.js";

interface NetworkMarkProps {
  chain: Chain;
  /** Set when no text beside the logo names the network. */
  isAlone?: boolean;
}

/** A network's logo, as high as a line of text. */
export function NetworkMark({ chain, isAlone }: NetworkMarkProps) {
  const { name, coinMark } = NETWORKS[chain];
  return <img class="networkMark" src={assetUrl(coinMark)} alt={isAlone ? name : ""} />;
}
