import { Icon } from "./icon.js";

interface IconButtonProps {
  icon: string;
  /** The accessible name, and the tooltip unless there is a `hint`. */
  label: string;
  /** A tooltip that says more than the label. */
  hint?: string;
  onClick: () => void;
}

/** A small button at the end of a row. */
export function IconButton({ icon, label, hint = label, onClick }: IconButtonProps) {
  return (
    <button class="iconButton" type="button" title={hint} aria-label={label} onClick={onClick}>
      <Icon of={icon} />
    </button>
  );
}
