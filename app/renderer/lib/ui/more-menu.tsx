import { Ellipsis } from "lucide-static";
import { Fragment, render } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { Icon } from "./icon.js";
import { createTopbarPopover } from "./topbar-popover.js";

export interface MenuAction {
  label: string;
  icon?: string;
  /** Set apart from the other actions. */
  isDangerous?: boolean;
  onPick: () => unknown;
}

interface MoreMenuProps {
  label: string;
  actions: readonly MenuAction[];
}

/** A small button that opens a menu of rarely needed actions. */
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
    <Fragment key={action.label}>
      {action.isDangerous && <hr />}
      <button
        class={action.isDangerous ? "topbarMenuItem bad" : "topbarMenuItem"}
        type="button"
        role="menuitem"
        data-busy-disable
        onClick={() => onPick(action)}
      >
        {action.icon && <Icon of={action.icon} />}
        {action.label}
      </button>
    </Fragment>
  ));
}
