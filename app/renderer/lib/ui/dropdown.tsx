import { ChevronDown } from "lucide-static";
import { render, type ComponentChildren, type VNode } from "preact";
import { closeAllAssetDropdownsExcept } from "./dropdowns.js";
import { Icon } from "./icon.js";
import { watchOpenPanel } from "./open-panel.js";

export interface DropdownOption {
  value: string;
  label: string;
  /** Replaces the label on the closed dropdown, where there is little room. */
  shortLabel?: string;
  /** A coin's logo or a node's flag, or the URL of its picture. */
  icon?: string | VNode;
  /** Shown at the end of the option's row, such as a node's latency. */
  badge?: ComponentChildren;
  /** A word about its state, also shown on the closed dropdown. */
  tag?: string;
  title?: string;
}

interface DropdownProps {
  /** The list's accessible name, taken from the wrapper. */
  label: string | null;
  options: DropdownOption[];
  value: string;
  isDisabled: boolean;
  onPick: (value: string) => void;
}

let stopWatching: (() => void) | undefined;

/**
 * Fills the wrapper of a dropdown. Its `data-value` holds the choice, and a pick raises a "change"
 * event on it, as a plain select does.
 */
export function showDropdown(
  wrapper: HTMLElement,
  options: DropdownOption[],
  value: string,
  { isDisabled = false } = {},
): void {
  wrapper.dataset.value = value;
  const pick = (picked: string) => {
    showDropdown(wrapper, options, picked);
    close();
    wrapper.querySelector<HTMLElement>(".assetDropdownTrigger")!.focus();
    wrapper.dispatchEvent(new Event("change", { bubbles: true }));
  };
  const label = wrapper.ariaLabel;
  render(<Dropdown {...{ label, options, value, isDisabled }} onPick={pick} />, wrapper);
}

/** Which panel is open is stored in the panels' own elements, because other code closes them too. */
function close(): void {
  stopWatching?.();
  stopWatching = undefined;
  closeAllAssetDropdownsExcept();
}

function Dropdown({ label, options, value, isDisabled, onPick }: DropdownProps) {
  const current = options.find((option) => option.value === value) ?? options[0];
  return (
    <div
      class="assetDropdown"
      onFocusOut={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) close();
      }}
    >
      <button
        class="assetDropdownTrigger input"
        type="button"
        aria-haspopup="listbox"
        aria-expanded="false"
        disabled={isDisabled}
        onClick={toggle}
      >
        <OptionIcon icon={current?.icon} />
        <span class="assetTriggerLabel">{current?.shortLabel ?? current?.label}</span>
        {current?.tag && <span class="chip accent">{current.tag}</span>}
        <Icon of={ChevronDown} />
      </button>
      <div
        class="assetDropdownPanel"
        role="listbox"
        aria-label={label ?? undefined}
        tabIndex={-1}
        hidden
      >
        {options.map((option) => (
          <button
            key={option.value}
            class={option.value === value ? "assetOption selected" : "assetOption"}
            type="button"
            role="option"
            aria-selected={option.value === value}
            data-value={option.value}
            title={option.title}
            onClick={() => onPick(option.value)}
          >
            <OptionIcon icon={option.icon} />
            <span class="assetOptionLabel">{option.label}</span>
            {option.tag && <span class="chip accent">{option.tag}</span>}
            {option.badge}
            <span class="assetOptionRadio" />
          </button>
        ))}
      </div>
    </div>
  );
}

function OptionIcon({ icon }: Pick<DropdownOption, "icon">) {
  return typeof icon === "string" ? <img src={icon} alt="" /> : icon;
}

function toggle({ currentTarget: button }: { currentTarget: HTMLElement }): void {
  const panel = button.nextElementSibling as HTMLElement;
  const wasOpen = !panel.hidden;
  close();
  if (wasOpen) return;
  panel.hidden = false;
  panel.classList.add("open");
  panel.scrollIntoView({ block: "nearest" });
  button.ariaExpanded = "true";
  const rows = () => [...panel.querySelectorAll<HTMLElement>(".assetOption")];
  stopWatching = watchOpenPanel({ button, panel, rows, close });
}
