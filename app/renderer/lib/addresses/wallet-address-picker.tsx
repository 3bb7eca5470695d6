// Offers the user's own addresses beside the field for where a swap pays out to.
import { Wallet } from "lucide-static";
import { render } from "preact";
import { type Chain, NETWORKS } from "../../../bridge/networks.js";
import type { KnownWalletAddress } from "../../../bridge/records/configuration.js";
import { assetUrl } from "../page/asset-url.js";
import { fillField } from "../ui/fill-field.js";
import { AddressMenu } from "./address-menu.js";

export interface AddressPickerOptions {
  /** The field to fill. */
  input: HTMLInputElement | null;
  /** Whose addresses fit; null for a network on which the user can have no wallet here. */
  chain: Chain | null;
  /** The open wallet's own. */
  excludeAddress?: string;
}

/** By the place of a picker, the latest call for it. */
const latestCall = new WeakMap<Element, symbol>();

export interface AddressPickerProps {
  input: HTMLInputElement;
  entries: KnownWalletAddress[];
}

export function AddressPicker({ input, entries }: AddressPickerProps) {
  const options = entries.map(({ chain, name, address }) => ({
    address,
    title: name || shorten(address),
    shortAddress: shorten(address),
    mark: (
      <span class="walletMark" data-chain={chain}>
        <img src={assetUrl(NETWORKS[chain].coinGlyph)} alt="" />
      </span>
    ),
  }));
  return (
    <AddressMenu
      icon={Wallet}
      text="My wallets"
      class="walletAddrPickerTrigger button outline"
      title="Use one of your own wallet addresses"
      label="My wallet addresses"
      options={options}
      isSelected={(address) => isSame(address, input.value)}
      onChoose={(address) => {
        fillField(input, address);
        input.focus();
      }}
    />
  );
}

/** Shows, renews or hides the picker beside a field: called whenever the field's network may have changed. */
export async function renderWalletAddressPicker(options: AddressPickerOptions): Promise<void> {
  const { input, chain, excludeAddress = "" } = options;
  if (!input?.isConnected) return;
  const host = getHost(input);
  const call = Symbol();
  latestCall.set(host, call);
  const entries = chain ? await findAddresses(chain, excludeAddress) : [];
  if (latestCall.get(host) !== call) return;

  // Anew, so that an open list closes.
  render(null, host);
  if (entries.length) render(<AddressPicker input={input} entries={entries} />, host);
  host.hidden = entries.length === 0;
}

function shorten(address: string): string {
  return address.length > 16 ? `${address.slice(0, 8)}…${address.slice(-6)}` : address;
}

/** Checksums of Ethereum addresses are in the case of their letters. */
function isSame(address: string, other: string): boolean {
  return address.trim().toLowerCase() === other.trim().toLowerCase();
}

/** The element beside the field that holds the picker. It makes room for itself on first use. */
function getHost(input: HTMLInputElement): HTMLElement {
  const known = input
    .closest(".extDestInputRow")
    ?.querySelector<HTMLElement>(".extDestAddressPicker");
  if (known) return known;
  const field = input.closest(".addrInputWrap, .input") ?? input;
  const row = document.createElement("div");
  row.className = "extDestInputRow";
  const host = document.createElement("div");
  host.className = "extDestAddressPicker";
  host.hidden = true;
  field.replaceWith(row);
  row.append(field, host);
  return host;
}

/** None on any failure: typing an address is still the normal way. */
async function findAddresses(chain: Chain, excluded: string): Promise<KnownWalletAddress[]> {
  try {
    const known = await zano.walletsKnownAddresses();
    return known.filter(
      (entry) => entry.chain === chain && entry.address && !isSame(entry.address, excluded),
    );
  } catch {
    return [];
  }
}
