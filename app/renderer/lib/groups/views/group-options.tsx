/*
 * Shows a button that opens a small menu of group actions and passes the chosen one to onChoose.
 * The menu stays in the page and is only hidden, so isOpen drives its visibility, the button's
 * aria-expanded and the effect that watches the open menu.
 */
import { Ellipsis, KeyRound, Pencil, Trash2 } from "lucide-static";
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { Icon } from "../../ui/icon.js";
import { watchOpenPanel } from "../../ui/open-panel.js";

interface GroupOptionsProps {
  onChoose: (view: "rename" | "changePassword" | "delete") => void;
}

/** What is rarely done with a group. */
export function GroupOptions({ onChoose }: GroupOptionsProps) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const menu = useRef<HTMLDivElement>(null);

  // A layout effect runs after the hidden attribute is gone, which matters because a hidden row
  // can't take the focus.
  useLayoutEffect(() => {
    if (!isOpen) return;
    const panel = menu.current!;
    // A function, so each call reads the buttons that are there at that time.
    const rows = () => [...panel.querySelectorAll("button")];
    rows()[0]!.focus();
    // The returned value becomes the effect's cleanup, which runs when the menu closes or the
    // component is removed.
    return watchOpenPanel({ button: button.current!, panel, rows, close: () => setOpen(false) });
  }, [isOpen]);

  return (
    <div class="groupOptions">
      <button
        ref={button}
        class="iconButton"
        type="button"
        title="Group options"
        aria-label="Group options"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Icon of={Ellipsis} />
      </button>
      <div ref={menu} class="topbarMenu" role="menu" aria-label="Group options" hidden={!isOpen}>
        <Option icon={Pencil} label="Rename group" onClick={() => onChoose("rename")} />
        <Option
          icon={KeyRound}
          label="Change master password"
          onClick={() => onChoose("changePassword")}
        />
        <hr />
        <Option icon={Trash2} label="Delete group" isDangerous onClick={() => onChoose("delete")} />
      </div>
    </div>
  );
}

interface OptionProps {
  icon: string;
  label: string;
  isDangerous?: boolean;
  onClick: () => void;
}

function Option({ icon, label, isDangerous, onClick }: OptionProps) {
  return (
    <button
      class={isDangerous ? "topbarMenuItem bad" : "topbarMenuItem"}
      type="button"
      role="menuitem"
      onClick={onClick}
    >
      <Icon of={icon} />
      {label}
    </button>
  );
}
