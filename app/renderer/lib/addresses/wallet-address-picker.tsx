// Offers the user's own addresses beside the field for a swap's payout address.
import { Wallet } from "lucide-static";
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { assetUrl } from "../page/asset-url.js";
import { fillField } from "../ui/fill-field.js";
import { AddressMenu } from "./address-menu.js";
import { isSameText, useKnownAddresses } from "./known-addresses.js";
import { shortenAddress } from "./shorten-address.js";

export interface AddressPickerProps {
  /** The field to fill, as if the user had typed. */
  getInput: () => HTMLInputElement;
  /** The network whose addresses fit; null for one that the application has no wallets for. */
  chain: Chain | null;
  /** The open wallet's own address. */
  excludeAddress?: string;
}

/** Renders nothing if there is no address to offer. */
export function AddressPicker({ getInput, chain, excludeAddress }: AddressPickerProps) {
  const entries = useKnownAddresses(chain, excludeAddress);
  if (!entries.length) return null;
  const options = entries.map(({ chain, name, address }) => {
    const shortAddress = shortenAddress(address, 8, 6);
    const mark = <img class="walletMark" src={assetUrl(NETWORKS[chain].coinMark)} alt="" />;
    return { address, title: name || shortAddress, shortAddress, mark };
  });
  return (
    <div class="extDestAddressPicker">
      <AddressMenu
        icon={Wallet}
        text="My wallets"
        class="walletAddrPickerTrigger button outline"
        title="Use one of your own wallet addresses"
        label="My wallet addresses"
        options={options}
        isSelected={(address) => isSameText(address, getInput().value)}
        onChoose={(address) => {
          const input = getInput();
          fillField(input, address);
          input.focus();
        }}
      />
    </div>
  );
}
