import { render } from "preact";
import { $ } from "../../lib/ui/dom.js";
import { HISTORY_PAGE_SIZE } from "../constants.js";

/** Pages that can be reached directly on each side of the current one. */
const NEIGHBOURS = 2;

/** `page` counts from 0. Without `totalTransfers` the pages end with the next one, if there is one. */
export function updateHistoryPager(page: number, hasNext: boolean, totalTransfers?: number): void {
  const previous = $<HTMLButtonElement>("btnHistoryPrev");
  const next = $<HTMLButtonElement>("btnHistoryNext");
  previous.disabled = page === 0;
  next.disabled = !hasNext;

  const numbers = $("historyPageNums");
  const count =
    totalTransfers === undefined
      ? page + (hasNext ? 2 : 1)
      : Math.max(1, Math.ceil(totalTransfers / HISTORY_PAGE_SIZE));
  const pages = Array.from({ length: count }, (_, index) => index);
  const shown = pages.slice(Math.max(0, page - NEIGHBOURS), page + NEIGHBOURS + 1);
  const buttons = shown.map((index) => (
    <button
      key={index}
      class="button compact"
      type="button"
      data-page={index}
      aria-current={index === page ? "page" : undefined}
      disabled={index === page}
    >
      {index + 1}
    </button>
  ));
  render(buttons, numbers);
}
