import { Icon } from "./icon.js";

interface IconButtonProps {
  icon: string;
  /** Says what it does, also as its tooltip. */
  label: string;
  onClick: () => void;
}

/** A small button at the end of a row. */
export function IconButton({ icon, label, onClick }: IconButtonProps) {
  return (
    <button class="iconButton" type="button" title={label} aria-label={label} onClick={onClick}>
      <Icon of={icon} />
    </button>
  );
}
