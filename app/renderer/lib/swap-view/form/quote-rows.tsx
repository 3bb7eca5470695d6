/*
 * Draws the list of providers for a swap, together with the texts that stand in for it or explain
 * it. It keeps no state: `quotes` decides what is shown, and a press on a row reports that row's
 * provider through `onSelect`, so the selection changes only when new props arrive.
 */
import type { ComponentChildren } from "preact";
import { ProviderMark } from "../../swap/provider-mark.js";
import { providerName } from "../../swap/provider-names.js";
import type { QuoteList, QuoteRow } from "./figures.js";

interface QuoteRowsProps {
  quotes: QuoteList;
  /** Whether such a swap has only one possible partner. */
  isOnlyOne: boolean;
  /**
   * Gets the row's `provider`, which is also the list key, so a provider may appear just once in
   * `rows`.
   */
  onSelect: (provider: string) => void;
  /** Shown below the rows. */
  children: ComponentChildren;
}

const PLACEHOLDERS = [0, 1, 2];

/** The providers of the swap, with their offers. Earlier rows stay while new ones are loading. */
export function QuoteRows({ quotes, isOnlyOne, onSelect, children }: QuoteRowsProps) {
  const { hint, rows, isLoading, problem, leftOut } = quotes;
  // Placeholders are for the first load. While loading with two earlier rows, both stay under
  // "Updating…"; with none, three placeholders appear, or one if `isOnlyOne`, as `slice(0,
  // undefined)` keeps them all.
  const isWaiting = isLoading && !rows.length;
  // The hint needs an empty list, whereas a problem can appear below existing rows.
  return (
    <>
      <div class="swapLine quoteHeader">
        {(rows.length > 0 || isWaiting) && <h3>Providers</h3>}
        <span id="extQuoteRefreshing" class="hint" role="status">
          {isLoading && "Updating…"}
        </span>
      </div>
      <div class={isOnlyOne ? "quotes onlyOne" : "quotes"}>
        {rows.length > 0 && (
          <ul id="extQuoteList" aria-label="Providers">
            {rows.map((row) => (
              <li key={row.provider}>
                <Row {...row} onSelect={() => onSelect(row.provider)} />
              </li>
            ))}
          </ul>
        )}
        {isWaiting &&
          PLACEHOLDERS.slice(0, isOnlyOne ? 1 : undefined).map((index) => (
            <div key={index} class="quoteRow placeholder" />
          ))}
        {!rows.length && hint && (
          <p id="extQuoteEmpty" class="hint">
            {hint}
          </p>
        )}
        <p id="extQuoteError" class="error" role="alert">
          {problem}
        </p>
        {leftOut && (
          <p id="extRateHint" class="hint">
            {leftOut}
          </p>
        )}
        {children}
      </div>
    </>
  );
}

/**
 * Its `onSelect` takes no argument, because the list has already bound the provider.
 * `aria-pressed` tells assistive technology which row is selected.
 */
function Row(props: QuoteRow & { onSelect: () => void }) {
  const { provider, terms, amount, worth, badge, isSelected, onSelect } = props;
  return (
    <button class="quoteRow" type="button" aria-pressed={isSelected} onClick={onSelect}>
      <ProviderMark provider={provider} />
      <span class="rowText">
        <span class="rowTitle">{providerName(provider)}</span>
        <span class="rowExplanation figures">{terms}</span>
      </span>
      {badge && <span class="chip good">{badge}</span>}
      <span class="quoteAmount figures">
        <b>{amount}</b>
        <span class="rowExplanation">{worth}</span>
      </span>
    </button>
  );
}
