import { Check, TriangleAlert } from "lucide-static";
import { useEffect, useState } from "preact/hooks";
import { shortenAddress } from "../../addresses/shorten-address.js";
import { TippedAddress } from "../../addresses/tipped-address.js";
import { formatSwapAmount } from "../../swap/amounts.js";
import { linkTransaction } from "../../swap/history-links.js";
import type { SwapOrder } from "../../swap/order/order.js";
import { ensureSwapPrices, swapPriceUsd } from "../../swap/prices.js";
import { Icon } from "../../ui/icon.js";
import { Summary } from "../../ui/summary.js";
import { FIRST_FOCUS } from "../card-focus.js";
import { SwapCard } from "../card.js";
import type { OrderFigures } from "../order/figures.js";
import { orderIdRow } from "../order/order-id-row.js";
import { bridgeSignSteps, type SignStepRow } from "./sign-steps.js";

interface SignViewProps {
  order: SwapOrder;
  figures: Pick<OrderFigures, "provider" | "receives" | "destination" | "orderId" | "leave">;
  onLeave: () => void;
}

/**
 * The card while an outside wallet signs, and then while the bridge pays out: what is done, and what the user
 * has to do.
 */
export function SignView({ order, figures, onLeave }: SignViewProps) {
  const { provider, receives, destination, orderId, leave } = figures;
  const { amount, sendTicker, receiveTicker, ethAccount, payTxId } = order;
  const transaction = linkTransaction("ETH", [payTxId]);
  const isSigning = !order.txId && !payTxId && !order.signError;
  const rows = [
    { label: "You receive", id: "extSignEstimate", value: receives },
    {
      label: "Destination",
      id: "extSignDestination",
      // Shown in full, because the wallet on the phone doesn't show it.
      value: <span class="mono">{destination.address || destination.text}</span>,
    },
    ...(transaction
      ? [
          {
            label: "Deposit tx",
            value: (
              <a id="extSignTxLink" class="mono" href={transaction.url} target="_blank">
                {shortenAddress(transaction.hash, 12)}
              </a>
            ),
          },
        ]
      : []),
    ...orderIdRow(orderId),
  ];
  return (
    <SwapCard beside={<span class="hint">Powered by {provider}</span>}>
      <div>
        <div class="swapLine">
          <h3 {...FIRST_FOCUS}>{isSigning ? "Confirm on your phone" : "Deposit"}</h3>
          {ethAccount && (
            <span id="extSignAccount" class="mono muted">
              <TippedAddress address={ethAccount}>{shortenAddress(ethAccount, 6, 4)}</TippedAddress>
            </span>
          )}
        </div>
        <p id="extSignSummary" class="hint">
          Depositing {formatSwapAmount(amount)} {sendTicker} on Ethereum to receive {receiveTicker}.
        </p>
        <ol id="extSignSteps" class="signSteps" aria-live="polite">
          {bridgeSignSteps(order, useEthPrice()).map((row, index) => (
            <SignStep {...row} number={index + 1} />
          ))}
        </ol>
        {isSigning && (
          <p class="caution">
            <Icon of={TriangleAlert} />
            Keep this window open until the deposit is sent. Your phone wallet will prompt you once
            or twice — approve each request to continue.
          </p>
        )}
      </div>
      <div>
        <Summary rows={rows} />
        <div class="swapActions">
          <button id="btnExtSignStartOver" class="button" type="button" onClick={onLeave}>
            {leave.label}
          </button>
        </div>
      </div>
    </SwapCard>
  );
}

function SignStep({ label, state, hint, number }: SignStepRow & { number: number }) {
  const hasFailed = state === "error";
  return (
    <li data-state={state} aria-current={state === "active" && "step"}>
      <span class="signMark">
        {state === "done" ? <Icon of={Check} /> : state === "active" ? <Spinner /> : number}
      </span>
      <span class="rowText">
        {label}
        {hint && (
          <span
            id={hasFailed ? "extSignError" : undefined}
            class={hasFailed ? "rowExplanation bad" : "rowExplanation"}
            role={hasFailed ? "alert" : undefined}
          >
            {hint}
          </span>
        )}
      </span>
    </li>
  );
}

const Spinner = () => <span class="spinner" />;

function useEthPrice(): number | null {
  const [, repaint] = useState({});
  useEffect(() => void ensureSwapPrices(["ETH"]).then(() => repaint({})), []);
  return swapPriceUsd("ETH");
}
