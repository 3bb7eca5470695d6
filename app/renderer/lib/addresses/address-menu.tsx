// A button that opens a panel with addresses below it.
import { Check, ChevronDown } from "lucide-static";
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { Icon } from "../ui/icon.js";
import { watchOpenPanel } from "../ui/open-panel.js";
import { setAddressTip } from "./address-tip.js";

export interface AddressOption {
  address: string;
  /** Goes into the field instead of the address. */
  typed?: string;
  title: string;
  /** The address as shown below the title. */
  shortAddress: string;
  /** Shown before the text. */
  mark: ComponentChildren;
}

interface AddressMenuProps {
  icon: string;
  text: string;
  title?: string;
  class: string;
  /** The list's label for screen readers. */
  label: string;
  options: AddressOption[];
  /** Called whenever the panel opens. */
  isSelected: (text: string) => boolean;
  onChoose: (text: string) => void;
}

export function AddressMenu(props: AddressMenuProps) {
  // What is left over, the title and the class, goes onto the trigger button as attributes. A prop
  // added later ends up there too unless it is named here.
  const { icon, text, label, options, isSelected, onChoose, ...button } = props;
  const trigger = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [isOpen, setOpen] = useState(false);
  useLayoutEffect(() => {
    // A closed panel has nothing to watch. While it is open, the function returned below is the
    // effect's cleanup, which Preact runs when the panel closes or the menu is removed.
    if (!isOpen) return;
    const [opener, panel] = [trigger.current!, list.current!];
    // A function, so that each call finds the rows that are in the panel at that time.
    const rows = () => [...panel.querySelectorAll("button")];
    return watchOpenPanel({ button: opener, panel, rows, close: () => setOpen(false) });
  }, [isOpen]);

  function choose(text: string): void {
    // Closes first, so that the caller has the last word: onChoose may move the focus, for example
    // into the field it fills.
    setOpen(false);
    onChoose(text);
  }

  return (
    <>
      <button
        ref={trigger}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
        {...button}
      >
        <Icon of={icon} />
        {text}
        <Icon of={ChevronDown} />
      </button>
      <div
        ref={list}
        class="addressMenuPanel topbarMenu"
        role="listbox"
        aria-label={label}
        hidden={!isOpen}
      >
        {isOpen &&
          options.map(({ typed, ...option }) => {
            const text = typed ?? option.address;
            return (
              <Option {...option} isSelected={isSelected(text)} onChoose={() => choose(text)} />
            );
          })}
      </div>
    </>
  );
}

/**
 * Here onChoose takes no text, since the menu has already bound the option's own.
 */
interface OptionProps extends AddressOption {
  isSelected: boolean;
  onChoose: () => void;
}

function Option(props: OptionProps) {
  const { address, title, shortAddress, mark, isSelected, onChoose } = props;
  const row = useRef<HTMLButtonElement>(null);
  const text = useRef<HTMLSpanElement>(null);
  // The focus lands on the row's button, not on the address within it, so the row is passed along
  // for the tip to show there as well. The tip gets the full address, even where a typed text goes
  // into the field.
  useLayoutEffect(() => setAddressTip(text.current!, address, { row: row.current }), [address]);
  return (
    <button
      ref={row}
      class="topbarMenuItem"
      type="button"
      role="option"
      aria-selected={isSelected}
      onClick={onChoose}
    >
      {mark}
      <span class="rowText">
        <span class="rowTitle">{title}</span>
        <span ref={text} class="rowExplanation mono">
          {shortAddress}
        </span>
      </span>
      {isSelected && <Icon of={Check} />}
    </button>
  );
}
