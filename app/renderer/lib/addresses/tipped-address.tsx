import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { setAddressTip } from "./address-tip.js";

interface TippedAddressProps {
  /** The full address for the tip. If it is empty, there is no tip. */
  address: string;
  /** What is shown for the address. */
  children: ComponentChildren;
}

export function TippedAddress({ address, children }: TippedAddressProps) {
  const element = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => setAddressTip(element.current!, address), [address]);
  return (
    <span ref={element} tabIndex={address ? 0 : undefined}>
      {children}
    </span>
  );
}
