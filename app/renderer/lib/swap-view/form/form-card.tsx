/*
 * Draws the swap form from `figures` and hands what the user does to `actions`, keeping no state
 * of its own. The first half holds the two amounts with their notes, the payout and the refund;
 * the second holds the quotes, the progress and the button. Without a `payout`, the card takes its
 * form for a swap within the wallet's own network. An action changes the form's state elsewhere,
 * and the result comes back as new figures.
 */
import { ArrowDownUp } from "lucide-static";
import type { SwapRateType } from "../../../../contract/records/swap.js";
import { Choice } from "../../ui/choice.js";
import { Icon } from "../../ui/icon.js";
import { FIRST_FOCUS, TAKES_FOCUS } from "../card-focus.js";
import { SwapCard } from "../card.js";
import { AmountField } from "./amount-field.js";
import type { SwapFormActions, SwapFormFigures } from "./figures.js";
import type { InnerProgress } from "./inner-swaps.js";
import { OutsidePayout, Refund, WalletPayout } from "./payout.js";
import { QuoteRows } from "./quote-rows.js";

export interface FormCardProps {
  figures: SwapFormFigures;
  actions: SwapFormActions;
}

/**
 * Each `value` has to be a valid SwapRateType, because the card casts the chosen one without
 * checking it.
 */
const RATE_TYPES = [
  {
    value: "fixed",
    label: "Fixed",
    title:
      "The amount is locked when you start the swap. You receive exactly what the order then shows.",
  },
  {
    value: "float",
    label: "Float",
    title:
      "The rate follows the market until the swap completes. The final amount may differ slightly.",
  },
];

/** The dots beside the progress of a swap within the wallet's own network. */
const DOTS = { done: "ok", error: "bad", unknown: "warn is-static" };

/** The two halves of the card while the user is putting a swap together. */
export function FormCard({ figures, actions }: FormCardProps) {
  // Parts whose figure is missing or empty are left out: no `rateType` means no choice of rate,
  // and no `refund` means no refund section.
  const { from, to, rateType, note, payout, payoutNote, refund, terms, progress, isHeld } = figures;
  // The swap's own progress replaces the problem with its quote.
  const quotes = progress ? { ...figures.quotes, problem: "" } : figures.quotes;
  // An error outranks a warning, so a note with both flags is styled as an error. With neither
  // flag it is a plain hint.
  const noteStyle = note.isError ? "error" : note.isWarning ? "hint warning" : "hint figures";
  return (
    <SwapCard
      isInner={!payout}
      isHeld={isHeld}
      beside={
        rateType && (
          <Choice
            id="extRateTypeToggle"
            label="Rate"
            attribute="data-rate-type"
            options={RATE_TYPES}
            chosen={rateType}
            onChoose={(value) => actions.setRateType(value as SwapRateType)}
          />
        )
      }
    >
      <div>
        <AmountField
          side="from"
          figures={from}
          actions={actions}
          label="You send"
          isFirstFocus={progress?.state !== "unknown"}
        />
        <div class="swapBetween">
          <div>
            <p id="extFromSub" class="hint figures">
              {from.worth}
            </p>
            <p id="extMinNote" class={noteStyle} role="status">
              {note.text}
            </p>
          </div>
          <button
            id="btnExtSwapFlip"
            class="button outline iconOnly"
            type="button"
            title="Swap direction"
            aria-label="Swap direction"
            onClick={actions.turnAround}
          >
            <Icon of={ArrowDownUp} />
          </button>
        </div>
        <AmountField
          side="to"
          figures={to}
          actions={actions}
          label={
            <>
              You receive{" "}
              {rateType === "fixed" ? <span class="good">(exactly)</span> : "(estimated)"}
            </>
          }
        />
        <div class="swapBelow">
          <p id="extToSub" class="hint figures">
            {to.worth}
          </p>
          {payout?.kind === "wallet" && <WalletPayout address={payout.address} />}
        </div>
        {terms.length > 0 && (
          <dl class="swapTerms hint figures">
            {terms.map(({ label, value }) => (
              <div key={label}>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
        )}
        {payout?.kind === "outside" && (
          <OutsidePayout payout={payout} asset={to.asset} actions={actions} />
        )}
        {payoutNote && (
          <p id="extPayoutNote" class="hint">
            {payoutNote}
          </p>
        )}
        {refund && <Refund refund={refund} asset={from.asset} actions={actions} />}
      </div>
      <div>
        <QuoteRows quotes={quotes} isOnlyOne={!payout} onSelect={actions.selectQuote}>
          {progress && <Progress {...progress} />}
        </QuoteRows>
        <StartButton figures={figures} actions={actions} />
      </div>
      {figures.disclaimer && <p class="hint">{figures.disclaimer}</p>}
    </SwapCard>
  );
}

function StartButton({ figures, actions }: FormCardProps) {
  const { missingTicker, start, isHeld } = figures;
  // A missing coin comes before everything in `start`, even a disabled state. With "ETH" missing,
  // the button reads "Get ETH", and a click refills the form with the swap that gets it instead of
  // starting this one.
  if (missingTicker) {
    return (
      <button
        id="btnExtSwapGetCoin"
        class="button primary"
        type="button"
        onClick={actions.getMissingCoin}
      >
        Get {missingTicker}
      </button>
    );
  }
  // The form store sets `isEnabled` to false together with `isHeld`, so a second click can't start
  // another swap while one is being made. `isWaiting` only marks the button as busy; whether it
  // can be pressed depends on `isEnabled` alone.
  return (
    <button
      id="btnExtSwapCreate"
      class="button primary"
      type="button"
      disabled={!start.isEnabled}
      aria-busy={isHeld || start.isWaiting}
      onClick={actions.start}
    >
      {start.label}
    </button>
  );
}

/**
 * An active swap gets the spinner; any other state is looked up in DOTS, so a new state needs an
 * entry there. "unknown", for example, gives the classes "statusDot warn is-static". In that state
 * the message takes the first focus, which is why the card withholds `isFirstFocus` from the send
 * field. For "active" and "done", `focus` is false and the spread adds no attributes.
 */
function Progress({ state, text }: InnerProgress) {
  // In a small window, the emptied form would otherwise hide that the swap may have gone through.
  const focus = (state === "unknown" && FIRST_FOCUS) || (state === "error" && TAKES_FOCUS);
  return (
    <p class="swapStatus" role="status" {...focus}>
      {state === "active" ? <span class="spinner" /> : <span class={`statusDot ${DOTS[state]}`} />}
      {text}
    </p>
  );
}
