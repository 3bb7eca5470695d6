// The parts that every Receive view shares: the wallet's address, and a link that asks for a certain amount.
import type { ComponentChildren } from "preact";
import {
  atomicToDisplayString,
  parseAmountToAtomic,
  readAmount,
  withDecimalPoint,
} from "../amounts/currency.js";
import { groupThousands } from "../send/send-amount.js";
import { Card } from "../ui/card.js";
import { $, copyText, setText, showLine } from "../ui/dom.js";
import { TextField } from "../ui/fields.js";
import { createQrCode, QrFigure } from "./qr-code.js";

/** The ids of elements that differ between pages. */
export interface ReceiveIds {
  address: string;
  copyAddress: string;
  qr: string;
  qrImage?: string;
  qrLogo?: string;
  caption: string;
}

interface AddressCardProps {
  ids?: ReceiveIds;
  /** Describes the QR code for screen readers. */
  alt: string;
  /** Shown in the centre of the code: a file in the pages' assets. */
  logo: string;
  /** Shown below the code while no amount is requested. */
  caption: string;
  /** A control above the address that chooses which one to show. */
  choice?: ComponentChildren;
  /** Tells what the address can receive. */
  children?: ComponentChildren;
}

interface RequestCardProps {
  hint: string;
  /** The fields that describe the request. */
  children: ComponentChildren;
}

export interface PaymentRequest {
  /** Empty if there is nothing to ask for. */
  link: string;
  ticker: string;
  /** Set if the link contains the amount exactly as typed: an amount with more decimals then has no link. */
  decimalPoint?: number;
}

/** An address on another network, which can't be used to request an amount. */
export interface OtherAddress {
  address: string;
  caption: string;
}

export interface ReceiveOptions {
  ids?: ReceiveIds;
  /** The ids of the fields that make up the request. */
  fields: readonly string[];
  /**
   * Reads the rest of the request, and builds the link that pays it to this address. `amount` is in whole coins,
   * as typed, but with a decimal point instead of a comma, because links only know that.
   */
  readRequest: (address: string, amount: string) => PaymentRequest;
  /** Scanners expect this before the address in a code without a link: "bitcoin:". */
  scheme?: string;
  /** The maximum number of decimals in the caption. */
  captionDecimals?: number;
  /** Registers a listener that is called whenever the page's session begins or ends. */
  onSessionChange: (listener: () => void) => void;
}

const DEFAULT_IDS: ReceiveIds = {
  address: "receiveAddress",
  copyAddress: "btnCopyAddress",
  qr: "receiveQr",
  caption: "receiveQrCaption",
};
const TYPING_PAUSE_MS = 220;
/** No coin has more decimals. */
const MAX_DECIMALS = 18;

export function AddressCard(props: AddressCardProps) {
  const { ids = DEFAULT_IDS, alt, logo, caption, choice, children } = props;
  return (
    <div class="card cardBody columns">
      <div class="stack">
        {choice}
        <TextField
          id={ids.address}
          label="Your address"
          lines={3}
          class="mono"
          placeholder="—"
          readOnly
          actions={<CopyButton id={ids.copyAddress} />}
        />
        {children}
      </div>
      <QrFigure
        id={ids.qr}
        imageId={ids.qrImage}
        alt={alt}
        logo={logo}
        logoId={ids.qrLogo}
        captionId={ids.caption}
        caption={caption}
      />
    </div>
  );
}

export function RequestCard({ hint, children }: RequestCardProps) {
  return (
    <Card title="Request payment">
      <p class="hint">{hint}</p>
      {children}
      <TextField
        id="recvRequestLink"
        label="Payment link"
        placeholder="Enter an amount above to generate a link…"
        readOnly
        actions={<CopyButton id="btnCopyRequestLink" disabled />}
        messageId="recvRequestError"
      />
    </Card>
  );
}

function CopyButton({ id, disabled }: { id: string; disabled?: boolean }) {
  return (
    <button id={id} class="button compact" type="button" disabled={disabled}>
      Copy
    </button>
  );
}

export function createReceive({
  ids = DEFAULT_IDS,
  fields,
  readRequest,
  scheme = "",
  captionDecimals = 8,
  onSessionChange,
}: ReceiveOptions) {
  const addressField = $<HTMLInputElement>(ids.address);
  const amountField = $<HTMLInputElement>("recvRequestAmount");
  const linkField = $<HTMLInputElement>("recvRequestLink");
  const copyLink = $<HTMLButtonElement>("btnCopyRequestLink");
  const caption = $(ids.caption);
  const plainCaption = caption.textContent;
  const { renderReceiveQr, setLoading } = createQrCode($(ids.qr));
  let typingTimer: ReturnType<typeof setTimeout> | undefined;
  let address = "";
  let other: OtherAddress | null = null;

  function showAddress(own: string, placeholder = "—"): void {
    address = own;
    addressField.placeholder = placeholder;
    refresh();
  }

  /** Replaces the wallet's own address until it is called with null. The link still pays the wallet. */
  function showOther(shown: OtherAddress | null): void {
    other = shown;
    refresh();
    if (!other) return;
    setText(caption, other.caption);
    void renderReceiveQr(other.address);
  }

  /** The code always contains what the view shows: the link or, without one, the address. */
  function refresh(): void {
    addressField.value = other?.address ?? address;
    const amount = withDecimalPoint(amountField.value);
    const { link, ticker, decimalPoint } = readRequest(address, amount);
    linkField.value = link;
    copyLink.disabled = !link;
    const reading = readAmount(amount, decimalPoint, ticker);
    // A zero isn't an error: it is how "0.5" begins.
    const isUnreadable =
      !reading.ok &&
      (reading.reason === "format" ||
        (reading.reason === "decimals" && decimalPoint !== undefined));
    showLine("recvRequestError", isUnreadable ? reading.message : "");
    if (other) return;
    const atomic = parseAmountToAtomic(amount, MAX_DECIMALS);
    const figure = groupThousands(atomicToDisplayString(atomic, MAX_DECIMALS, captionDecimals));
    setText(caption, link && atomic ? `Scan to pay ${figure} ${ticker}` : plainCaption);
    void renderReceiveQr(link || (address && scheme + address));
  }

  function refreshAfterTyping(): void {
    clearTimeout(typingTimer);
    typingTimer = setTimeout(refresh, TYPING_PAUSE_MS);
  }

  for (const id of fields) $(id).addEventListener("input", refreshAfterTyping);
  for (const [id, field] of [
    [ids.copyAddress, addressField],
    [copyLink.id, linkField],
  ] as const) {
    const button = $(id);
    button.addEventListener("click", () => void copyText(field.value, button));
  }
  // The previous wallet's address and request must not show in the next session.
  onSessionChange(() => {
    for (const id of fields) $<HTMLInputElement>(id).value = "";
    showAddress("");
  });
  return { showAddress, showOther, refresh, setLoading };
}
