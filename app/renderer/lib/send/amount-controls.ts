// The amount field of a Send form: its unit, "Max", and the summary of what was typed.
import { atomicToDisplayString } from "../amounts/currency.js";
import { approxWorth } from "../amounts/dollars.js";
import { describeDoubt } from "../amounts/known-price.js";
import { $, setText, showLine } from "../ui/dom.js";
import { fillField } from "../ui/fill-field.js";
import { groupThousands } from "./send-amount.js";
import { toAtomic, toField, type AmountAsset, type TypedAmount } from "./typed-amount.js";
import { createUnitSwitch } from "./unit-switch.js";

export interface SendAsset extends AmountAsset {
  /** The price for showing what the amount is worth. */
  priceUsd: number | null;
  /** What "Max" writes: the whole balance, or "" while unknown. */
  balanceText: string;
  /** Set if network fees are paid in this asset: a payment of everything then arrives without its fee. */
  paysFee?: true;
  /** What the user should know before they send everything, or "". */
  maxWarning?: string;
}

interface AmountControlsOptions<Unit extends string> {
  state: {
    /** Dollars, or the asset's own unit. */
    sendAmountMode: Unit | "USD";
    /**
     * The user chose to send everything, so the amount field only holds a hint. Left out where "Max" writes an
     * ordinary amount.
     */
    sendSweep?: boolean;
  };
  /** The state's name for the asset's own unit. */
  ownUnit: Unit;
  getAsset: () => SendAsset;
  loadPrice: () => Promise<void>;
  /** The decimals of the coins that typed dollars come to. */
  equivalentDecimals: number;
}

export function createAmountControls<Unit extends string>(options: AmountControlsOptions<Unit>) {
  const { state, ownUnit, getAsset, loadPrice, equivalentDecimals } = options;
  const field = $<HTMLInputElement>("sendAmount");
  const convert = createUnitSwitch((typed) => toField(typed, getAsset()));

  function read(): TypedAmount {
    return { text: field.value.trim(), usdMode: state.sendAmountMode === "USD" };
  }

  function paint(): void {
    const asset = getAsset();
    const { ticker, decimalPoint, priceUsd, isPriceDoubted } = asset;
    // The balance can change while the form is open.
    if (state.sendSweep && asset.balanceText) field.value = asset.balanceText;
    const typed = read();
    const unit = typed.usdMode ? "USD" : ticker;
    setText($("sendAmountTicker"), unit);
    setText($("btnSendAmountMode"), unit);
    // The user can always switch back from dollars, even if the price has become too old.
    const isFixed = !typed.usdMode && !asset.recentPriceUsd;
    $("btnSendAmountMode").toggleAttribute("disabled", isFixed);
    $("sendSweepHint").hidden = !state.sendSweep;
    showLine("sendMaxWarning", (state.sendSweep && asset.maxWarning) || "");
    showLine("sendPriceHint", isPriceDoubted ? describeDoubt(ticker) : "");

    const reading = toAtomic(typed, asset);
    const atomic = reading.ok ? reading.atomic : 0n;
    const worth = atomic ? approxWorth(atomic, decimalPoint, priceUsd) : "";
    const converted = `≈ ${withDecimals(atomic, decimalPoint, equivalentDecimals)} ${ticker}`;
    setText($("sendAmountEq"), atomic && typed.usdMode ? converted : worth);
    const isUnknown = !reading.ok && reading.reason === "price";
    const amount = groupThousands(atomicToDisplayString(atomic, decimalPoint));
    setText($("summaryAmount"), isUnknown ? "—" : amount);
    setText($("summaryTicker"), ticker);
    setText($("summaryUsdEq"), state.sendSweep && asset.paysFee ? "less the fee" : worth);
  }

  function setSweep(isSweep: boolean): void {
    if (state.sendSweep !== undefined) state.sendSweep = isSweep;
  }

  function setUnit(unit: Unit | "USD"): void {
    state.sendAmountMode = unit;
    setSweep(false);
    paint();
  }

  function clear(): void {
    field.value = "";
    setUnit(ownUnit);
  }

  /** Writes an amount of the asset, as if the user had typed it. */
  function write(text: string): void {
    clear();
    fillField(field, text);
  }

  field.addEventListener("input", () => {
    setSweep(false);
    paint();
    if (state.sendAmountMode === "USD") void loadPrice();
  });
  $("btnSendAmountMode").addEventListener("click", () => {
    const typed = read();
    void loadPrice();
    // The price may have become too old since the button was painted.
    if (!typed.usdMode && !getAsset().recentPriceUsd) return paint();
    field.value = convert(typed);
    setUnit(typed.usdMode ? ownUnit : "USD");
  });
  // For a payment of everything, the engine deducts the fee.
  $("btnSendMax").addEventListener("click", () => {
    field.value = getAsset().balanceText;
    setUnit(ownUnit);
    setSweep(true);
    paint();
  });

  return {
    read,
    paint,
    /**
     * A typed number of coins stays, and now means an amount of the other asset. Dollars without a price, and
     * what "Max" wrote, are cleared, because they would become an amount that the user never typed.
     */
    assetChanged(): void {
      const isPriceless = state.sendAmountMode === "USD" && !getAsset().recentPriceUsd;
      if (isPriceless || state.sendSweep) clear();
      else paint();
    },
    clear,
    write,
  };
}

/** Always shows the same number of decimals, so that the figure doesn't move while the user types. */
function withDecimals(atomic: bigint, decimalPoint: number, decimals: number): string {
  const text = atomicToDisplayString(atomic, decimalPoint, decimals);
  const [whole, fraction = ""] = text.split(".");
  const places = Math.min(decimals, decimalPoint);
  return places ? `${whole}.${fraction.padEnd(places, "0")}` : text;
}
