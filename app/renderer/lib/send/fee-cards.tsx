// The choice of a network fee on a Send form: a few tiers, and a custom rate.
import { Gauge, SlidersHorizontal, Timer, Zap } from "lucide-static";
import { withDecimalPoint } from "../amounts/currency.js";
import { $, setText } from "../ui/dom.js";
import { Icon } from "../ui/icon.js";

export const FEE_TIERS = ["fast", "normal", "slow"] as const;

type LiveTier = (typeof FEE_TIERS)[number];
export type FeeChoice = LiveTier | "custom";

/** Ethereum's swap deposits use it too, because the Swap view offers no choice. */
export const DEFAULT_FEE_TIER: LiveTier = "normal";

const VIEWS_WITH_FEES = "#sendView:not(.hidden), #swapView:not(.hidden)";

interface FeeCardsProps {
  /** The whole row's label, for screen readers. */
  label: string;
  /** The unit of the rates, such as "sat/vB". */
  unit: string;
  /** The tooltips. */
  titles: Record<FeeChoice, string>;
  /** The accessible name of the field for a custom rate. */
  customLabel: string;
}

const CARDS: Record<FeeChoice, { name: string; icon: string }> = {
  fast: { name: "Fast", icon: Zap },
  normal: { name: "Normal", icon: Gauge },
  slow: { name: "Slow", icon: Timer },
  custom: { name: "Custom", icon: SlidersHorizontal },
};

export function FeeCards({ label, unit, titles, customLabel }: FeeCardsProps) {
  return (
    <div class="field">
      <span class="label">Network fee</span>
      <div id="feeTierRow" class="feeCards" role="radiogroup" aria-label={label}>
        {FEE_TIERS.map((tier) => (
          <label class="feeTierBtn" data-tier={tier} title={titles[tier]}>
            <CardTitle tier={tier} />
            <span class="figures" data-tier-rate={tier}>
              — {unit}
            </span>
            <span class="hint figures" data-tier-usd={tier} />
          </label>
        ))}
        <div class="feeTierBtn" data-tier="custom" title={titles.custom}>
          <label>
            <CardTitle tier="custom" />
          </label>
          <span class="customRate">
            <input
              id="feeCustomRate"
              type="text"
              inputMode="decimal"
              autocomplete="off"
              placeholder="—"
              aria-label={customLabel}
            />
            {unit}
          </span>
          <span class="hint figures" data-tier-usd="custom" />
        </div>
      </div>
    </div>
  );
}

/** Called once, when a page starts. Typing a rate, or clicking its field, also selects it. */
export function initFeeCards(onChoose: () => void): void {
  $("feeTierRow").addEventListener("change", ({ target }) => {
    const { name, value } = target as HTMLInputElement;
    if (name !== "feeTier") return;
    onChoose();
    if (value === "custom") $("feeCustomRate").focus();
  });
  for (const type of ["input", "click"]) {
    $("feeCustomRate").addEventListener(type, () => {
      selectFeeCard("custom");
      onChoose();
    });
  }
}

/** The selected card is the only record of the choice, so the payment can't use a different fee. */
export function getFeeChoice(): FeeChoice {
  const selected = $("feeTierRow").querySelector<HTMLInputElement>("[type=radio]:checked")!;
  return selected.value as FeeChoice;
}

export function resetFeeChoice(): void {
  $<HTMLInputElement>("feeCustomRate").value = "";
  selectFeeCard(DEFAULT_FEE_TIER);
}

/**
 * Returns a function to call with every report of the connection. It requests the fees if the user is on a view
 * that was opened before the connection was up, and that therefore still shows none.
 */
export function createFeeRetry(
  hasFees: () => boolean,
  refresh: () => Promise<void>,
): (isConnected: boolean) => void {
  let isAsking = false;
  return (isConnected) => {
    const isMissed = !hasFees() && document.querySelector(VIEWS_WITH_FEES) !== null;
    if (!isConnected || !isMissed || isAsking) return;
    isAsking = true;
    void refresh().finally(() => (isAsking = false));
  };
}

export function showFeeRate(tier: LiveTier, rate: string): void {
  setText(findCard(tier).querySelector("[data-tier-rate]"), rate);
}

/** Shows the dollar value of the fee, or nothing for "". */
export function showFeeWorth(tier: FeeChoice, worth: string): void {
  setText(findCard(tier).querySelector("[data-tier-usd]"), worth);
}

/** The typed rate, or null if it isn't a number above 0. */
export function readCustomRate(): number | null {
  const text = withDecimalPoint($<HTMLInputElement>("feeCustomRate").value);
  const rate = /^[\d.]+$/.test(text) ? Number(text) : NaN;
  return rate > 0 && Number.isFinite(rate) ? rate : null;
}

function selectFeeCard(tier: FeeChoice): void {
  findCard(tier).querySelector<HTMLInputElement>("[type=radio]")!.checked = true;
}

function findCard(tier: FeeChoice): Element {
  return $("feeTierRow").querySelector(`.feeTierBtn[data-tier="${tier}"]`)!;
}

function CardTitle({ tier }: { tier: FeeChoice }) {
  const { name, icon } = CARDS[tier];
  return (
    <>
      <input
        type="radio"
        class="srOnly"
        name="feeTier"
        value={tier}
        checked={tier === DEFAULT_FEE_TIER}
      />
      <span class="feeName">
        {name}
        <Icon of={icon} />
      </span>
    </>
  );
}
