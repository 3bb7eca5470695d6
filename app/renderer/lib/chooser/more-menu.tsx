import { Ellipsis } from "lucide-static";
import { render } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { Icon } from "../ui/icon.js";
import { createTopbarPopover } from "../ui/topbar-popover.js";

export interface MenuAction {
  label: string;
  onPick: () => unknown;
}

interface MoreMenuProps {
  label: string;
  actions: readonly MenuAction[];
}

/** A small button with the actions that are rarely needed. */
export function MoreMenu({ label, actions }: MoreMenuProps) {
  const button = useRef<HTMLButtonElement>(null);
  useLayoutEffect(() => {
    const popover = createTopbarPopover({ button: button.current!, ariaLabel: label });
    const pick = ({ onPick }: MenuAction) => {
      popover.close();
      button.current!.focus();
      void onPick();
    };
    render(<Actions actions={actions} onPick={pick} />, popover.menu);
    button.current!.onclick = popover.toggle;
    return popover.remove;
  });
  return (
    <button
      ref={button}
      class="iconButton"
      type="button"
      title={label}
      aria-label={label}
      data-busy-disable
    >
      <Icon of={Ellipsis} />
    </button>
  );
}

interface ActionsProps {
  actions: readonly MenuAction[];
  onPick: (action: MenuAction) => void;
}

function Actions({ actions, onPick }: ActionsProps) {
  return actions.map((action) => (
    <button
      key={action.label}
      class="topbarMenuItem"
      type="button"
      role="menuitem"
      data-busy-disable
      onClick={() => onPick(action)}
    >
      {action.label}
    </button>
  ));
}
