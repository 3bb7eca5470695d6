// The card on Receive that turns Direct Deposit on and off, and shows its addresses and latest deposits.
import { render } from "preact";
import type { DirectDepositFailure } from "../../../contract/records/direct-deposit.js";
import { formatUsd } from "../../lib/amounts/dollars.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { walletNameFromPath } from "../../lib/page/wallet-name.js";
import { Card } from "../../lib/ui/card.js";
import { $, flashButtonText, setText } from "../../lib/ui/dom.js";
import { askYesOrNo } from "../../lib/ui/question.js";
import { KEEP_WORDS_TEXT } from "../constants.js";
import { currentSession, isUnlocked, onSessionChange, state } from "../state.js";
import { onViewShown } from "../views.js";
import { showBaseAddress } from "../wallet/address.js";
import { adviseOnQusdFees } from "../wallet/missing-zano.js";
import { DD_ASSETS } from "./assets.js";
import { getCachedDd } from "./cache.js";
import { getCurrentDeposit, onCurrentDepositChange } from "./current.js";
import { createDepositAddress, DepositAddress } from "./deposit-address.js";
import { OutageNotice } from "./outage-notice.js";
import { labelSettledDeposits, RecentDeposits } from "./recent-deposits.js";
import { ddDisable, ddEnable, ddStatus, isServiceDown, onServiceDownChange } from "./requests.js";
import type { DdSwapSummary } from "./swaps.js";
import type { DepositTerms } from "./terms.js";
import { createDepositWatch } from "./watch.js";

/**
 * Draws the card with one panel for each of these states, then wires it so that a single `paint`
 * function derives everything visible from the cache, the session and a few local variables.
 * Events, clicks and answers change those variables or the cache and paint again; they don't touch
 * the panels themselves. Opening Receive or getting an address starts a status check, which is
 * followed by a poll for deposits. Turning the feature on or off is guarded by one shared
 * `change`, and results for a wallet that the page has left are dropped. The names here must match
 * the `data-dd-panel` attributes.
 */
type CardState = "loading" | "disabled" | "enabling" | "enabled";

/** Keyed by the HTTP status of the service's answer; 0 means that none came. */
const ERROR_TEXTS: Partial<Record<string, string>> = {
  0: "Can't reach the service. Check your connection and try again.",
  429: "Service is busy — wait a minute and try again.",
  502: "Auto-convert is temporarily offline. Please try again shortly.",
  503: "Auto-convert is temporarily offline. Please try again shortly.",
};

/** Hidden until the page's script has wired it. */
export function DirectDepositCard() {
  // Starts hidden; `paint` reveals it while the open wallet has a deposit in use.
  const turnOff = (
    <button id="btnDdDisable" class="button compact" type="button" hidden>
      Turn off Direct Deposit
    </button>
  );
  return (
    <Card id="directDeposit" title="Direct Deposit" actions={turnOff} isFlush hidden>
      <div class="cardBody">
        <p class="hint">
          Get paid in BTC, ETH, USDT, USDC or BCH. Everything arrives in this wallet as qUSD.{" "}
          <span id="ddFeeAdvice" />
        </p>
        <OutageNotice id="ddDownBanner" />
        <Waiting state="loading" text="Checking Direct Deposit…" />
        <Offer />
        <Waiting state="enabling" text="Setting up your deposit addresses…" />
        <div data-dd-panel="enabled" hidden>
          <DepositAddress />
        </div>
      </div>
      <div id="ddRecentSection" />
    </Card>
  );
}

/**
 * Its `state` becomes the panel's name, by which `paint` finds it.
 */
function Waiting({ state, text }: { state: CardState; text: string }) {
  return (
    <p data-dd-panel={state} class="progressLine" role="status" hidden>
      <span class="spinner" />
      {text}
    </p>
  );
}

/**
 * Holds the hint and error elements that `paint` fills, so they can be seen only in the "disabled"
 * state.
 */
function Offer() {
  return (
    <div data-dd-panel="disabled" class="ddOffer" hidden>
      <ul id="ddAssetsPreview" class="assetTags" aria-label="Coins of Direct Deposit">
        {DD_ASSETS.map(({ ticker, logo }) => (
          <li class="chip">
            <img src={assetUrl(logo)} alt="" />
            {ticker}
          </li>
        ))}
      </ul>
      <ul>
        <li>Share one permanent address per coin. No new address for every payment.</li>
        <li>Incoming crypto is converted to qUSD and lands in this wallet automatically.</li>
        <li>
          Your deposit addresses are permanent and tied to this wallet. Funds always settle to your
          Zano address as qUSD.
        </li>
        <li>{KEEP_WORDS_TEXT}</li>
      </ul>
      <div class="hint">
        <p>Fee: 2.75% per conversion, minimum $0.30. Deposits under $5 wait until they total $5.</p>
        <p>
          Powered by ZAVAR, a third-party service. Enabling shares this wallet's Zano address with
          ZAVAR to create your deposit addresses. The wallet's name is shared, too.
        </p>
      </div>
      <div class="ddEnable">
        <button
          id="btnDdEnable"
          class="button primary"
          type="button"
          aria-describedby="ddEnableHint"
        >
          Enable Direct Deposit
        </button>
        <p id="ddEnableHint" class="hint" />
      </div>
      <p id="ddEnableError" class="error" role="alert" hidden />
    </div>
  );
}

/**
 * Needs the card in the page already, since it looks up the buttons at once. Call it once: each
 * call would add all listeners again.
 */
export function wireDirectDeposit(): void {
  const showAddresses = createDepositAddress();
  const watch = createDepositWatch(takeSwaps);
  const enableButton = $<HTMLButtonElement>("btnDdEnable");
  const disableButton = $<HTMLButtonElement>("btnDdDisable");
  /** One switch serves all wallets, so only one change runs at a time, whatever wallet is open. */
  let change: { enables: string } | null = null;
  /** Belongs to the wallet that the page is on, as do the swaps and the error. */
  let isChecked = false;
  // Kept even while the deposit is off; `paint` then passes an empty list instead.
  let swaps: DdSwapSummary[] = [];
  let error = "";
  // Assumed until a status answer says otherwise. It isn't about one wallet, so a session change
  // leaves it alone.
  let isConfigured = true;

  enableButton.addEventListener("click", () => void enable());
  disableButton.addEventListener("click", () => void disable());
  // Only resets the values. The repaint comes from `onCurrentDepositChange` below, which listens
  // to session changes too, so this is registered first.
  onSessionChange(() => {
    isChecked = false;
    swaps = [];
    error = "";
  });
  onCurrentDepositChange(paint);
  onServiceDownChange((isDown) => {
    // The error may be about the outage that is now over.
    if (!isDown) error = "";
    paint();
  });
  addEventListener("zuderud-eviduv:balances-updated", paint);
  // An address may become known while Receive is already open, so the check can't wait for the
  // next visit.
  addEventListener("zuderud-eviduv:address-ready", () => void check(state.walletAddress));
  onViewShown((view) => {
    if (view === "receive") void open();
  });
  // Painted before the card is unhidden, so that it never appears without a panel.
  paint();
  $("directDeposit").hidden = false;

  // Reads everything afresh and can run at any time, any number of times.
  function paint(): void {
    const deposit = getCurrentDeposit();
    const shown = findState();
    // Each state has one panel, so exactly one stays visible.
    for (const panel of document.querySelectorAll<HTMLElement>("[data-dd-panel]")) {
      panel.hidden = panel.dataset.ddPanel !== shown;
    }
    setText($("ddFeeAdvice"), adviseOnQusdFees());
    $("ddDownBanner").hidden = !isServiceDown();
    disableButton.hidden = !deposit;
    disableButton.disabled = change !== null;
    // Null empties the address field, so that nothing of the previous wallet can be copied.
    showAddresses(deposit?.addresses ?? null);
    if (deposit) showTerms(deposit.terms);
    render(<RecentDeposits swaps={deposit ? swaps : []} />, $("ddRecentSection"));

    const obstacle = findObstacle();
    setText($("ddEnableHint"), obstacle);
    // `change` blocks the button even if it concerns another wallet, because the switch is shared.
    enableButton.disabled = obstacle !== "" || !state.walletAddress || change !== null;
    setText($("ddEnableError"), error);
    $("ddEnableError").hidden = !error;
  }

  function findState(): CardState {
    if (getCurrentDeposit()) return "enabled";
    const { walletAddress } = state;
    // The address is tested first because turning off sets `enables` to "", which would otherwise
    // equal the empty address of a page without a wallet.
    if (walletAddress && change?.enables === walletAddress) return "enabling";
    // "loading" needs an unlocked wallet about which nothing is known yet. A cached entry that is
    // off shows the offer at once, while the check goes on.
    return isUnlocked() && !isChecked && !getCachedDd(walletAddress) ? "loading" : "disabled";
  }

  // Returns the first reason that applies, or "" if the user may go ahead. A locked wallet
  // therefore hides an outage.
  function findObstacle(): string {
    if (!isConfigured) return "Direct Deposit isn't available yet. Check back soon.";
    if (!isUnlocked()) return "Unlock your wallet to enable Direct Deposit.";
    return isServiceDown()
      ? "Auto-convert can't be reached. Check your internet connection, or try again shortly."
      : "";
  }

  function takeSwaps(found: DdSwapSummary[]): void {
    swaps = found;
    paint();
    // Runs on after the paint, so the list doesn't wait for the history to be labelled.
    void labelSettledDeposits(found);
  }

  async function open(): Promise<void> {
    error = "";
    paint();
    watch.expectSoon();
    const isCurrent = currentSession();
    // A failure gives "", with which `check` skips the request but still ends the loading state.
    const address = await showBaseAddress().catch(() => "");
    if (isCurrent()) await check(address);
  }

  /** The configuration decides whether it's on; the service then has the latest deposits. */
  async function check(address: string): Promise<void> {
    if (address) {
      const answer = await ddStatus(address);
      // Null means that the page has left this wallet. `isChecked` now belongs to another one and
      // must not be set.
      if (!answer) return;
      if (answer.ok) isConfigured = answer.data.proxyConfigured;
    }
    // Set after a failed answer too, or the spinner would never stop.
    isChecked = true;
    paint();
    if (isConfigured) await watch.poll(address);
  }

  async function enable(): Promise<void> {
    // Both are read before the request, so the label belongs to the same wallet as the address
    // even if the user switches meanwhile.
    const { walletAddress, currentWalletFile } = state;
    if (change || !walletAddress) return;
    change = { enables: walletAddress };
    error = "";
    paint();
    const answer = await ddEnable(walletAddress, walletNameFromPath(currentWalletFile, "zano"));
    // `ddEnable` turns a failed call into an answer instead of rejecting, so this line is reached
    // and the buttons don't stay locked.
    change = null;
    // A null answer leaves no error, as the wallet now open didn't ask for anything.
    if (answer && !answer.ok) error = describeFailure(answer);
    paint();
    if (answer?.ok) void watch.poll(walletAddress, { isForced: true });
  }

  async function disable(): Promise<void> {
    const isCurrent = currentSession();
    const isSure = await askYesOrNo({
      id: "ddDisableConfirm",
      title: "Turn off Direct Deposit?",
      text: "Your addresses will be hidden (ZAVAR may still convert deposits).",
      consequence: "This turns it off for all your Zano wallets.",
      yes: "Turn off",
      no: "Keep on",
    });
    // Checked after the question, since a change may have begun or the session ended while it was
    // open.
    if (!isSure || change || !isCurrent()) return;
    // Names no wallet, so the buttons are locked but no "enabling" panel shows.
    change = { enables: "" };
    paint();
    const answer = await ddDisable();
    change = null;
    paint();
    // Told on the button because the error line is in the offer's panel, which is hidden while the
    // deposit is on.
    if (!answer.ok) flashButtonText(disableButton, "Failed");
  }
}

function showTerms({ feePercent, feeFloorUsd, minSwapUsd }: DepositTerms): void {
  // Rounds to two decimals and drops trailing zeros: 2.5 becomes "2.50", then 2.5 again.
  const percent = Number(feePercent.toFixed(2));
  // Whole dollars go without decimals, others with two: 5 gives "$5", 7.5 gives "$7.50".
  const minimum = Number.isInteger(minSwapUsd) ? minSwapUsd : minSwapUsd.toFixed(2);
  setText($("ddFeeFact"), `Fee: ${percent}% per conversion, minimum ${formatUsd(feeFloorUsd)}.`);
  setText(
    $("ddAccumNote"),
    `Deposits under $${minimum} wait until they total $${minimum}, then convert together.`,
  );
}

/**
 * A text from the table wins over the service's own. A status without one, such as 500, shows the
 * service's error, or the general sentence if that is empty.
 */
function describeFailure({ status, error }: DirectDepositFailure): string {
  return ERROR_TEXTS[String(status)] || error || "Something went wrong. Please try again.";
}
