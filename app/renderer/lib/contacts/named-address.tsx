import { shortenAddress } from "../addresses/shorten-address.js";
import { TippedAddress } from "../addresses/tipped-address.js";
import type { ContactStore } from "./contact-store.js";

interface NamedAddressProps {
  /** "" if unknown. */
  address: string;
  store: ContactStore;
}

/** An address in the history, below the name of the contact that it belongs to. */
export function NamedAddress({ address, store }: NamedAddressProps) {
  const name = store.findContactByAddress(address)?.name;
  return (
    <>
      {name && <div>{name}</div>}
      <TippedAddress address={address}>{shortenAddress(address, 10, 8) || "—"}</TippedAddress>
    </>
  );
}
