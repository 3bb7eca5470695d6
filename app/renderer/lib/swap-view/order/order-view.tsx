import { CircleCheck, TriangleAlert } from "lucide-static";
import { TippedAddress } from "../../addresses/tipped-address.js";
import { WalletName } from "../../addresses/wallet-name.js";
import { CoinMark } from "../../swap/coin-mark.js";
import { Icon } from "../../ui/icon.js";
import { Summary } from "../../ui/summary.js";
import { FIRST_FOCUS } from "../card-focus.js";
import { SwapCard } from "../card.js";
import { DepositQr } from "./deposit-qr.js";
import type { DepositFigures, OrderActions, OrderFigures, ResultFigures } from "./figures.js";
import { orderIdRow } from "./order-id-row.js";
import { ReadField } from "./read-field.js";
import { StatusLine } from "./status-line.js";

interface OrderViewProps {
  figures: OrderFigures;
  actions: OrderActions;
}

interface ResultViewProps {
  figures: ResultFigures;
  onNewSwap: () => void;
}

/** The card while an order waits for its deposit or its payout. */
export function OrderView({ figures, actions }: OrderViewProps) {
  const { provider, isUnanswered, deposit, receives, payoutNote, rate, destination, orderId } =
    figures;
  const rows = [
    {
      label: "You receive",
      id: "extDepositEstimate",
      value: [receives, payoutNote && <p class="hint">{payoutNote}</p>],
    },
    { label: "Rate", id: "extDepositRate", value: rate },
    {
      label: "Destination",
      id: "extDepositDestination",
      value: (
        <>
          <WalletName {...destination} />{" "}
          <span class="mono">
            <TippedAddress address={destination.address}>{destination.text}</TippedAddress>
          </span>
        </>
      ),
    },
    ...orderIdRow(orderId),
  ];
  return (
    <SwapCard beside={<PoweredBy provider={provider} isUnanswered={isUnanswered} />}>
      <div id="extDepositCard">
        <Amount {...figures} />
        {deposit.isOpen && <DepositAddress {...deposit} />}
      </div>
      {deposit.isOpen ? (
        <DepositCode {...deposit} />
      ) : (
        <div class="depositAside">
          {deposit.canOpen && (
            <button
              id="btnExtManualPay"
              class="swapLink"
              type="button"
              onClick={actions.openDeposit}
            >
              Pay from another wallet instead
            </button>
          )}
        </div>
      )}
      <div>
        <Summary rows={rows} />
      </div>
      <Progress figures={figures} actions={actions} />
    </SwapCard>
  );
}

/** The card once the swap is complete. */
export function ResultView({ figures, onNewSwap }: ResultViewProps) {
  const { received, provider, sent, orderId, explorerUrl, note, warning } = figures;
  const isInner = sent !== undefined;
  return (
    <SwapCard isInner={isInner} beside={<PoweredBy provider={provider} />}>
      <div>
        <h3 class="swapLabel" {...FIRST_FOCUS}>
          Swap complete
        </h3>
        <div class="depositHero">
          <Icon of={CircleCheck} />
          <div>
            <p class="hint">You received</p>
            <p id="extResultReceived" class="amount">
              {received}
            </p>
            <p class="hint">
              {isInner ? "Swapped from " : "via "}
              <span id={isInner ? "extResultSent" : "extResultProvider"}>{sent ?? provider}</span>
            </p>
            {note && <p class="hint">{note}</p>}
          </div>
        </div>
      </div>
      <div>
        {warning && (
          <p class="error" role="alert">
            {warning}
          </p>
        )}
        <ReadField
          id="extResultTxId"
          label={isInner ? "Tx ID" : "Order ID"}
          text={orderId}
          copyId="btnExtResultCopyTx"
        />
        <div class="swapActions">
          {explorerUrl && (
            <a id="extResultTrackLink" class="button" href={explorerUrl} target="_blank">
              View on explorer ↗
            </a>
          )}
          <button id="btnExtNewSwap" class="button primary" type="button" onClick={onNewSwap}>
            New swap
          </button>
        </div>
      </div>
    </SwapCard>
  );
}

function PoweredBy({ provider, isUnanswered }: { provider: string; isUnanswered?: boolean }) {
  return (
    <p id="extSwapHint" class="hint">
      {provider && `Powered by ${provider}`}
      {isUnanswered && " · not answering right now"}
    </p>
  );
}

function Amount({ title, coin, amount, ticker, network, payBefore }: OrderFigures) {
  return (
    <>
      <h3 class="swapLabel" {...FIRST_FOCUS}>
        {title}
      </h3>
      <div class="depositHero">
        <CoinMark {...coin} />
        <div>
          <p class="amount" style={{ "--characters": `${amount} ${ticker}`.length }}>
            <b id="extDepositAmount">{amount}</b> <span id="extDepositTicker">{ticker}</span>
          </p>
          <p class="hint">
            on <span id="extDepositNetwork">{network}</span>
          </p>
          {payBefore && (
            <p id="extDepositDeadline" class="figures">
              Pay before {payBefore}
            </p>
          )}
        </div>
      </div>
    </>
  );
}

function DepositAddress({ address, memo, altAddress, caution }: DepositFigures) {
  return (
    <>
      <ReadField
        id="extDepositAddress"
        label="Send to this address"
        text={address}
        copyId="btnExtCopyDeposit"
      />
      {memo && (
        <ReadField
          id="extDepositMemo"
          label="Memo / Tag (required)"
          text={memo}
          copyId="btnExtCopyDepositMemo"
        />
      )}
      {altAddress && (
        <ReadField
          id="extDepositAlt"
          label="Can't pay a unified address? Send here instead"
          text={altAddress}
          copyId="btnExtCopyDepositAlt"
        />
      )}
      <p class="caution">
        <Icon of={TriangleAlert} />
        <span id="extDepositWarnText">{caution}</span>
      </p>
    </>
  );
}

/**
 * There is no code for a deposit with a memo. Many wallets read only the address from a code, and exchanges can't
 * tell whose payment arrives without its memo.
 */
function DepositCode({ memo, qrText }: DepositFigures) {
  if (!memo) return <DepositQr key={qrText} text={qrText} />;
  return (
    <figure class="qrFigure">
      <div id="extDepositQr" class="qrWrap empty">
        Enter address and memo by hand
      </div>
    </figure>
  );
}

function Progress({ figures, actions }: OrderViewProps) {
  const { status, payNote, isNoteCalm, pay, leave, deposit } = figures;
  return (
    <div>
      <StatusLine {...status} />
      {payNote && (
        <p
          id="extPayStatus"
          class={isNoteCalm ? "hint" : "error"}
          role={isNoteCalm ? undefined : "alert"}
        >
          {payNote}
        </p>
      )}
      <div class="swapActions">
        <button
          id="btnExtSwapStartOver"
          class="button"
          type="button"
          disabled={!leave.isEnabled}
          onClick={actions.leave}
        >
          {leave.label}
        </button>
        {pay && (
          <button
            id="btnExtSwapPayNow"
            class={deposit.isOpen ? "button" : "button primary"}
            type="button"
            disabled={!pay.isEnabled}
            aria-busy={!pay.isEnabled}
            onClick={actions.pay}
          >
            {pay.label}
          </button>
        )}
      </div>
    </div>
  );
}
