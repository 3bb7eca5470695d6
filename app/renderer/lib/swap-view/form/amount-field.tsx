import { ChevronDown } from "lucide-static";
import type { ComponentChildren } from "preact";
import { CoinMark } from "../../swap/coin-mark.js";
import { Icon } from "../../ui/icon.js";
import { TypedInput } from "../../ui/typed-input.js";
import type { SideFigures, SwapFormActions } from "./figures.js";
import type { PairSide } from "./pair-rules.js";

interface AmountFieldProps {
  side: PairSide;
  label: ComponentChildren;
  figures: SideFigures;
  actions: SwapFormActions;
  /** The keyboard focus goes here when the form replaces another view. */
  isFirstFocus?: boolean;
}

const IDS = {
  from: { amount: "extFromAmount", source: "extFromBalance", asset: "extFromCoin" },
  to: { amount: "extToAmount", source: "extToHint", asset: "extToCoin" },
};

/** An amount with the button that chooses its asset. */
export function AmountField({ side, label, figures, actions, isFirstFocus }: AmountFieldProps) {
  const { asset, assetLabel, amount, isReadOnly, source, isInDollars, areDollarsOff, canUseMax } =
    figures;
  const ids = IDS[side];
  const typedSide = side === "from" ? "send" : "receive";
  return (
    <div>
      <div class="swapLine">
        <label class="swapLabel" for={ids.amount}>
          {label}
        </label>
        <span id={ids.source} class="hint figures">
          {source}
        </span>
      </div>
      <div class="input swapAmount">
        <TypedInput
          id={ids.amount}
          value={amount}
          inputMode="decimal"
          placeholder="0.00"
          readOnly={isReadOnly}
          data-first-focus={isFirstFocus || undefined}
          onType={(text) => actions.typeAmount(typedSide, text)}
          // The field also loses the focus when a render removes it, and that render has to finish first.
          onBlur={() => queueMicrotask(() => actions.leaveAmount(typedSide))}
        />
        {isInDollars !== undefined && (
          <button
            id="extDenomToggle"
            class="button compact"
            type="button"
            title="Enter the amount in US dollars"
            aria-pressed={isInDollars}
            disabled={areDollarsOff}
            onClick={actions.toggleDollars}
          >
            USD
          </button>
        )}
        {canUseMax !== undefined && (
          <button
            id="btnExtSwapMax"
            class="button compact"
            type="button"
            disabled={!canUseMax}
            onClick={actions.useMax}
          >
            MAX
          </button>
        )}
        <button
          id={ids.asset}
          class="button assetButton"
          type="button"
          title="Select asset"
          aria-haspopup="dialog"
          onClick={() => actions.chooseAsset(side)}
        >
          <CoinMark ticker={asset.ticker} icon={asset.icon} />
          <span>{assetLabel}</span>
          <Icon of={ChevronDown} />
        </button>
      </div>
    </div>
  );
}
