import { chainForNetwork } from "../../../contract/networks.js";
import { isSameText, useKnownAddresses } from "./known-addresses.js";

interface WalletNameProps {
  address: string;
  /** The network's code, as in `SwapPair`. */
  network: string;
}

/** Names the user's own wallet that an address belongs to. Draws nothing for any other address. */
export function WalletName({ address, network }: WalletNameProps) {
  const known = useKnownAddresses(chainForNetwork(network));
  const name = known.find((wallet) => isSameText(wallet.address, address))?.name;
  return name ? <span class="walletName">{name}</span> : null;
}
