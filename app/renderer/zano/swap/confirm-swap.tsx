// Shows an offer for confirmation, for as long as it is valid.
import { withTicker } from "../../lib/swap/amounts.js";
import { Dialog } from "../../lib/ui/dialog.js";
import { ask, renderDialog } from "../../lib/ui/show-dialog.js";
import { Summary } from "../../lib/ui/summary.js";
import { state } from "../state.js";
import { getAssetLogoUrl } from "../wallet/asset-selector.js";
import { describeOffer } from "./figures.js";
import type { FirmOffer } from "./firm-offer.js";
import type { SwapLeg } from "./offer.js";
import { SWAP_FEE_TEXT } from "./proposal.js";

const DIALOG_ID = "swapConfirmDialog";
const TICK_MS = 500;
const HURRY_SECONDS = 10;

/**
 * Only the button confirms. The dialog closes when the offer expires. `warning` tells about an earlier swap that
 * may have gone through, and about assets that would be stuck.
 */
export async function confirmSwap(offer: FirmOffer, warning: string): Promise<boolean> {
  const draw = () => renderDialog(<SwapDialog {...offer} warning={warning} />, DIALOG_ID);
  const dialog = draw();
  const countdown = setInterval(() => {
    draw();
    if (offer.getMsLeft() <= 0) dialog.close();
  }, TICK_MS);
  const answer = await ask(dialog, "cancel").finally(() => clearInterval(countdown));
  return answer === "swap";
}

function SwapDialog({ terms, getMsLeft, warning }: FirmOffer & { warning: string }) {
  const secondsLeft = Math.max(Math.ceil(getMsLeft() / 1000), 0);
  return (
    <Dialog
      id={DIALOG_ID}
      title="Confirm Swap"
      firstWords="swapConfirmFrom swapConfirmTo"
      actions={
        <>
          <button id="btnSwapConfirmCancel" class="button" value="cancel">
            Cancel
          </button>
          <button id="btnSwapConfirmYes" class="button primary" value="swap">
            Confirm Swap
          </button>
        </>
      }
    >
      {warning && (
        <p class="notice" role="alert">
          {warning}
        </p>
      )}
      <Leg title="You send" id="swapConfirmFrom" {...terms.send} />
      <Leg title="You receive" id="swapConfirmTo" {...terms.receive} />
      <div class="labelled">
        <h3>Paid out to this wallet</h3>
        <p class="mono">{state.walletAddress}</p>
      </div>
      <Summary
        rows={[
          { label: "Rate", id: "swapConfirmRate", value: describeOffer(terms).rate },
          { label: "Network fee", value: SWAP_FEE_TEXT },
        ]}
      />
      <p class="hint">
        Atomic on-chain swap. Funds remain in your wallet until the swap completes.
      </p>
      <p
        id="swapConfirmCountdown"
        class="hint figures"
        data-tone={secondsLeft <= HURRY_SECONDS ? "warn" : undefined}
      >
        {secondsLeft ? `Offer expires in ${secondsLeft}s` : "Offer expired"}
      </p>
    </Dialog>
  );
}

function Leg({ title, id, assetId, amount, ticker }: SwapLeg & { title: string; id: string }) {
  return (
    <div id={id} class="labelled">
      <h3>{title}</h3>
      <div class="confirmHero">
        <img class="coin" src={getAssetLogoUrl(assetId)} alt="" />
        <p id={`${id}Amount`} class="amount">
          {withTicker(amount, ticker)}
        </p>
      </div>
    </div>
  );
}
