import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { assetUrl } from "./asset-url.js";

interface NetworkMarkProps {
  chain: Chain;
  /** Where no text beside it names the network. */
  isAlone?: boolean;
}

/** A network's mark in the size of a line of text. */
export function NetworkMark({ chain, isAlone }: NetworkMarkProps) {
  const { name, coinMark } = NETWORKS[chain];
  return <img class="networkMark" src={assetUrl(coinMark)} alt={isAlone ? name : ""} />;
}
