interface Flash {
  label: HTMLElement;
  ownContent: Node[];
  end?: () => void;
}

export interface FlashOptions {
  /** In milliseconds. */
  duration?: number;
  /** "success" keeps the label and lets a tick fade in over it, so that the button keeps its width. */
  variant?: string;
}

const DEFAULT_DURATION_MS = 1200;
const flashes = new WeakMap<HTMLElement, Flash>();

/** Briefly shows the result of a click on the button. */
export function flashButtonText(
  button: HTMLElement | null,
  message: string,
  { duration, variant }: FlashOptions = {},
): void {
  if (!button) return;
  const flash = prepare(button);
  flash.end?.();

  if (variant === "success") addTick(button);
  else flash.label.textContent = message;
  // Screen readers read the new name of the focused button aloud, but not a tick.
  const { ariaLabel } = button;
  button.ariaLabel = message;
  const classes = variant ? ["btn-flash", `btn-flash-${variant}`] : ["btn-flash"];
  button.classList.add(...classes);

  const timer = setTimeout(() => flash.end?.(), duration || DEFAULT_DURATION_MS);
  flash.end = () => {
    clearTimeout(timer);
    button.classList.remove(...classes);
    flash.label.replaceChildren(...flash.ownContent);
    button.ariaLabel = ariaLabel;
    flash.end = undefined;
  };
}

/** Moves the button's content into a label element, which stays there for good. */
function prepare(button: HTMLElement): Flash {
  const known = flashes.get(button);
  if (known && button.contains(known.label)) return known;
  const label = document.createElement("span");
  label.className = "btnLabel";
  const flash = { label, ownContent: [...button.childNodes] };
  label.append(...flash.ownContent);
  button.append(label);
  flashes.set(button, flash);
  return flash;
}

function addTick(button: HTMLElement): void {
  if (button.querySelector(".btnFlashIcon")) return;
  const tick = document.createElement("span");
  tick.className = "btnFlashIcon";
  tick.ariaHidden = "true";
  button.append(tick);
}
