// The Send view: what the form's controls do, and what the typed amount comes to.
import { createAmountControls } from "../../lib/send/amount-controls.js";
import { createFeeRetry, initFeeCards, resetFeeChoice } from "../../lib/send/fee-cards.js";
import { clearStaleResult } from "../../lib/send/kept-result.js";
import { initRecipientFields } from "../../lib/send/recipient-fields.js";
import { readRequestedPayment } from "../../lib/send/requested-payment.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { $, setText } from "../../lib/ui/dom.js";
import { onBalanceChange } from "../balances/balances.js";
import { getChainId } from "../chain-id.js";
import { onEthState } from "../current-record.js";
import { findPayment, onHistoryChange } from "../history/rows.js";
import { loadEthPrice, onPriceChange } from "../prices.js";
import { onSessionChange, state } from "../state.js";
import { switchView } from "../views.js";
import { initAssetChoice, paintAssetChoice } from "./asset-choice.js";
import { describeAsset, loadAssetPrice } from "./asset.js";
import { scheduleEnsHint } from "./ens-hint.js";
import { paintFeeTierUsd, refreshFeeTiers, refreshPaymentGas } from "./fees.js";
import { createSendPage } from "./page.js";
import { findRequestedAsset } from "./requested-asset.js";

/** The decimals of the coins that typed dollars come to. */
const EQUIVALENT_DECIMALS = 6;

export function initSend(): void {
  const amount = createAmountControls({
    state,
    ownUnit: "ETH",
    getAsset: () => describeAsset(state.sendAsset),
    loadPrice: () => loadAssetPrice(state.sendAsset),
    equivalentDecimals: EQUIVALENT_DECIMALS,
  });

  /** The address, the asset and the chosen fee stay. */
  function resetForm(): void {
    $<HTMLInputElement>("sendNote").value = "";
    amount.clear();
    paintForm();
  }

  function paintForm(): void {
    paintFeeTierUsd();
    paintAssets();
  }

  /** Balances and tokens can change while the form is open. */
  function paintAssets(): void {
    const asset = state.sendAsset;
    paintAssetChoice();
    paintAssetTexts();
    // The amount was typed for the token that is gone.
    if (asset && !state.sendAsset) {
      amount.clear();
      void refreshPaymentGas();
    } else amount.paint();
  }

  // Registered before the form's own listeners, which repaint it.
  onSessionChange(() => {
    resetFeeChoice();
    state.sendAsset = null;
  });
  const { edited } = createSendPage(resetForm);
  $("btnOpenSend").addEventListener("click", () => {
    switchView("send");
    paintForm();
    void loadEthPrice();
    void refreshFeeTiers();
    void refreshPaymentGas();
  });
  initRecipientFields(
    () => ({ network: "ETH", chainId: getChainId() }),
    (request) =>
      readRequestedPayment(request, {
        asset: findRequestedAsset(request),
        choose: ({ token }) => chooseAsset(token),
        write: amount.write,
      }),
  );
  $("sendAddress").addEventListener("input", () => {
    scheduleEnsHint();
    void refreshPaymentGas();
  });
  initFeeCards(paintFeeTierUsd);
  onPriceChange(paintForm);
  onBalanceChange(paintAssets);
  onHistoryChange(() => {
    // A payment that isn't in the history yet is still pending.
    clearStaleResult((txId) => findPayment(txId)?.status ?? "pending");
  });
  const retryFees = createFeeRetry(() => state.feeTiers !== null, refreshFeeTiers);
  onEthState(({ endpoint }) => retryFees(endpoint !== null));
  initAssetChoice(assetChosen);

  function assetChosen(): void {
    edited();
    paintAssetTexts();
    amount.assetChanged();
    void refreshPaymentGas();
    void loadAssetPrice(state.sendAsset);
  }

  /** Clears the amount, which was typed for the other asset. */
  function chooseAsset(token: typeof state.sendAsset): void {
    if (token?.address === state.sendAsset?.address) return;
    state.sendAsset = token;
    amount.clear();
    paintAssetChoice();
    assetChosen();
  }
}

function paintAssetTexts(): void {
  const isToken = state.sendAsset !== null;
  const { ticker, balanceText } = describeAsset(state.sendAsset);
  const ether = describeAsset(null).balanceText;
  setText($("btnSend"), `Send ${ticker}`);
  setText($("sendBalanceMax"), balanceText ? `${groupThousands(balanceText)} ${ticker}` : "—");
  $("sendGasRow").hidden = !isToken;
  setText($("sendGasBalance"), ether ? `${ether} ETH` : "—");
  $("sendGasHint").hidden = !isToken;
  setText(
    $("sendGasHint"),
    isToken
      ? `The network fee for a ${ticker} send is paid in ETH, not ${ticker} — you need a little ETH in this wallet to cover the gas.`
      : "",
  );
  setText(
    $("sendSweepHint"),
    isToken
      ? `Sending your entire ${ticker} balance. The network fee is paid separately, in ETH.`
      : "Sending everything — the maximum network fee is set aside first; any unspent gas stays in your wallet.",
  );
  $("btnSendMax").toggleAttribute("disabled", !ether);
}
