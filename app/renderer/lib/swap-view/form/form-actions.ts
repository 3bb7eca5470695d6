// What the controls of the swap form do.
import type { SwapSide } from "../../../../contract/records/swap.js";
import { FIELD_DECIMALS } from "../../swap/spendable.js";
import type { SwapPage } from "../page.js";
import { findMax } from "./amount-limits.js";
import { editAmount } from "./amount-text.js";
import { findMissingFee } from "./describe-form.js";
import type { SwapFormActions } from "./figures.js";
import { fillForm, toggleDollars, writeSend } from "./form-state.js";
import type { FormStore } from "./form-store.js";
import { saveRateType } from "./rate-type.js";

const USD_DECIMALS = 2;

/**
 * Most actions go through `change`, which only redraws while a swap is being made, and otherwise
 * clears the last problem, the progress and the kept provider. `update` skips that clearing and
 * merges its fields even then.
 */
export function createFormActions(page: SwapPage, form: FormStore): Omit<SwapFormActions, "start"> {
  const { getState, getFigures, read, change, update } = form;

  function typeAmount(side: SwapSide, typed: string): void {
    const { amount, isReadOnly } = getFigures()[side === "send" ? "from" : "to"];
    const ownDecimals = side === "send" ? read().holding?.decimals : undefined;
    // Decimals beyond those of the held coin can't be typed: one with 6 gives min(6,
    // FIELD_DECIMALS). Without a holding, or on the receiving side, FIELD_DECIMALS alone applies.
    const coinDecimals = Math.min(ownDecimals ?? FIELD_DECIMALS, FIELD_DECIMALS);
    const isInDollars = side === "send" && getState().isInDollars;
    const text = editAmount(typed, isInDollars ? USD_DECIMALS : coinDecimals);
    // The view removes what doesn't belong in the field.
    if (isReadOnly || text === amount) return update();
    const entry = { side, text, isMax: false, isReduced: false, isTyping: true };
    // `true` delays the request for offers until the user pauses.
    change((state) => ({ ...state, ...entry }), true);
  }

  return {
    typeAmount,
    // Leaving the field isn't an edit, so the last problem has to stay.
    leaveAmount: () => update({ isTyping: false }),
    toggleDollars() {
      // `typed` is in coins whichever unit the field shows: 2 coins at a price of 3 turn into 6
      // dollars, and back.
      const { typed, price } = read();
      change((state) => toggleDollars(state, typed, price.from));
    },
    useMax() {
      const reading = read();
      const max = findMax(reading);
      if (!max || !reading.holding || reading.holding.feePending) return;
      // The flags follow the spread because `writeSend` carries over the old ones.
      change((state) => ({
        ...writeSend(state, max, reading.price.from),
        isMax: true,
        isReduced: false,
        isTyping: false,
      }));
    },
    getMissingCoin() {
      const missing = findMissingFee(read());
      if (!missing) return;
      change((state) => fillForm(state, { ...missing.swap, amount: "", payoutAddress: "" }));
    },
    turnAround() {
      const { from, to } = getState().pair;
      // The amount stays with its asset: 5 typed to send becomes 5 to receive, or is emptied if
      // the new pair is swapped within the wallet's own network.
      if (page.pairs.canTurnAround({ from, to })) form.setPair({ from: to, to: from });
    },
    chooseAsset(side) {
      if (getFigures().isHeld) return;
      page.pairs.choose(getState().pair, side, (asset) =>
        form.setPair(page.pairs.pick(getState().pair, side, asset)),
      );
    },
    setRateType(rateType) {
      change((state) => {
        // Saved inside the edit, so a choice that `change` turns down during a swap isn't stored
        // either.
        saveRateType(page.chain, rateType);
        // With the other type of rate, providers may accept more.
        return { ...state, rateType, isReduced: false };
      });
    },
    selectQuote: (provider) => change((state) => ({ ...state, provider })),
    typePayout(typed) {
      // Another address may be one at an exchange.
      const news = { ...typed, isMemoWaived: false, error: "" };
      change((state) => ({ ...state, payout: { ...state.payout, ...news } }), true);
    },
    waiveMemo(isMemoWaived) {
      // The memo is emptied whether the waiver is given or withdrawn.
      const news = { memo: "", isMemoWaived, error: "" };
      change((state) => ({ ...state, payout: { ...state.payout, ...news } }));
    },
    openRefund: () => change((state) => ({ ...state, refund: { ...state.refund, isOpen: true } })),
    closeRefund: () =>
      change((state) => ({ ...state, refund: { address: "", error: "", isOpen: false } })),
    typeRefund: (address) =>
      change((state) => ({ ...state, refund: { address, error: "", isOpen: true } }), true),
    // The reason stays until the user types in that part again, which resets its `error`.
    refuseCode: (field, reason) => update({ [field]: { ...getState()[field], error: reason } }),
  };
}
