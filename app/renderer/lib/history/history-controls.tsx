/*
 * Provides a search field and a refresh button without handlers of their own; whoever uses them
 * finds them by `id`.
 */
import { RefreshCw } from "lucide-static";
import { Icon } from "../ui/icon.js";

interface SearchFieldProps {
  id: string;
  hint: string;
  /**
   * Read out by screen readers in place of the placeholder. The `hint` is used if it is left out.
   */
  label?: string;
}

/** A search field for the header of a list. */
export function SearchField({ id, hint, label = hint }: SearchFieldProps) {
  return (
    <div class="input compact searchField">
      <input id={id} type="search" placeholder={hint} aria-label={label} spellcheck={false} />
    </div>
  );
}

export function RefreshButton({ id }: { id: string }) {
  return (
    <button id={id} class="button outline compact refresh" type="button" data-busy-disable>
      <Icon of={RefreshCw} />
      Refresh
    </button>
  );
}
