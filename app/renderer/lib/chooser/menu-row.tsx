import { Check } from "lucide-static";
import type { ComponentChildren } from "preact";
import { Icon } from "../ui/icon.js";

interface MenuRowProps {
  /** A line icon or a network's mark. */
  mark: ComponentChildren;
  label: string;
  /** Set only if the row is one of several choices. */
  isChosen?: boolean;
  title?: string;
  class?: string;
  disabled?: boolean;
  onClick: () => unknown;
}

/** A row of the switcher. */
export function MenuRow({ mark, label, isChosen, class: ownClass, ...button }: MenuRowProps) {
  return (
    <button
      class={`topbarMenuItem ${ownClass ?? ""}`.trim()}
      type="button"
      role={isChosen === undefined ? "menuitem" : "menuitemradio"}
      aria-checked={isChosen}
      data-busy-disable
      {...button}
    >
      {mark}
      <span class="rowText rowTitle">{label}</span>
      {isChosen && <Icon of={Check} />}
    </button>
  );
}
