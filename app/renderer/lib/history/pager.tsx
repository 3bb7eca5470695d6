// Pages through a history. Pages are counted from 0.
import { render } from "preact";
import { $ } from "../ui/dom.js";

interface PagerOptions {
  getPage: () => number;
  showPage: (page: number) => void;
}

/** The page holds the whole history in memory, but thousands of rows would take seconds to draw. */
const PAGE_SIZE = 50;
/** How many pages have a button on each side of the current one. */
const NEIGHBOURS = 2;

/** The user has asked for another page, which hasn't been drawn yet. */
let isTurning = false;

export function Pager() {
  return (
    <nav id="historyPager" class="pager" aria-label="History pages">
      <button
        id="btnHistoryPrev"
        class="button compact"
        type="button"
        aria-label="Previous"
        disabled
        data-busy-disable
      >
        ←
      </button>
      <span id="historyPageNums" class="figures" />
      <button
        id="btnHistoryNext"
        class="button compact"
        type="button"
        aria-label="Next"
        disabled
        data-busy-disable
      >
        →
      </button>
    </nav>
  );
}

/** Called once, when a page starts. */
export function initPager({ getPage, showPage }: PagerOptions): void {
  const turnTo = (page: number) => {
    isTurning = true;
    showPage(page);
  };
  $("btnHistoryPrev").addEventListener("click", () => turnTo(Math.max(0, getPage() - 1)));
  $("btnHistoryNext").addEventListener("click", () => turnTo(getPage() + 1));
  $("historyPageNums").addEventListener("click", ({ target }) => {
    const { dataset, ariaCurrent } = target as HTMLElement;
    if (dataset.page && !ariaCurrent) turnTo(Number(dataset.page));
  });
}

/**
 * Called once, when a page starts that holds its history in memory. Returns a function that takes the whole history
 * and shows the user's current page of it.
 */
export function initPagedHistory<Row>(showRows: (rows: Row[]) => void): (rows: Row[]) => void {
  let all: Row[] = [];
  let page = 0;

  function showPage(wanted: number): void {
    const pageCount = Math.max(1, Math.ceil(all.length / PAGE_SIZE));
    page = Math.min(wanted, pageCount - 1);
    showRows(all.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE));
    updateHistoryPager(page, page + 1 < pageCount, pageCount);
    $("historyPager").hidden = pageCount === 1;
  }

  initPager({ getPage: () => page, showPage });
  return (rows) => {
    all = rows;
    showPage(page);
  };
}

/** Called after the page's rows have been drawn. Without `pageCount`, the next page, if any, counts as the last. */
export function updateHistoryPager(
  page: number,
  hasNext: boolean,
  pageCount = page + (hasNext ? 2 : 1),
): void {
  const pager = $("historyPager");
  const hadFocus = pager.contains(document.activeElement);
  $<HTMLButtonElement>("btnHistoryPrev").disabled = page === 0;
  $<HTMLButtonElement>("btnHistoryNext").disabled = !hasNext;

  const pages = Array.from({ length: pageCount }, (_, index) => index);
  const shown = pages.slice(Math.max(0, page - NEIGHBOURS), page + NEIGHBOURS + 1);
  const buttons = shown.map((index) => (
    <button
      key={index}
      class="button compact"
      type="button"
      data-page={index}
      data-busy-disable
      aria-current={index === page ? "page" : undefined}
      aria-disabled={index === page}
    >
      {index + 1}
    </button>
  ));
  render(buttons, $("historyPageNums"));

  // An arrow that has just been disabled can't keep the focus.
  if (hadFocus && !pager.querySelector(":focus:enabled")) {
    pager.querySelector<HTMLElement>("[aria-current]")!.focus({ preventScroll: true });
  }
  if (isTurning) showStart(pager.closest(".card")!);
  isTurning = false;
}

/** The pager is below the rows, so the top of a long history is out of sight when the user turns the page. */
function showStart(history: Element): void {
  const { top } = history.closest("main")!.getBoundingClientRect();
  if (history.getBoundingClientRect().top < top) history.scrollIntoView();
}
