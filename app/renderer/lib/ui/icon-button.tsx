import { Icon } from "./icon.js";

interface IconButtonProps {
  icon: string;
  /** Says what it does, also as its tooltip. */
  label: string;
  /** For a tooltip that says more. */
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
