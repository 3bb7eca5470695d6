import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { setAddressTip } from "./address-tip.js";

interface TippedAddressProps {
  /** The whole of it, for the tip. Without one there is no tip. */
  address: string;
  /** What stands for it. */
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
