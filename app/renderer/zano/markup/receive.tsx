/*
 * Builds the receive view from two cards: one for the wallet's address with its QR code and the
 * assets it takes, the other for a payment link with an amount. This is only the starting state.
 * The address, the QR image, the link and the asset choices have no values here, and their ids are
 * what a script can find them by.
 */
import { Card } from "../../lib/markup/card.js";
import { SelectField, TextField } from "../../lib/markup/fields.js";
import { View } from "../../lib/markup/view.js";
import {
  BCHX_LOGO_URL,
  BTCX_LOGO_URL,
  ETHX_LOGO_URL,
  QUSD_LOGO_URL,
  SOLX_LOGO_URL,
  TONX_LOGO_URL,
  ZANO_LOGO_URL,
} from "../constants.js";

/**
 * The keys are both the list's labels and its order, as an object keeps such keys in the order
 * they are written.
 */
const SUPPORTED_ASSETS = {
  qUSD: QUSD_LOGO_URL,
  ZANO: ZANO_LOGO_URL,
  BTCX: BTCX_LOGO_URL,
  ETHX: ETHX_LOGO_URL,
  BCHX: BCHX_LOGO_URL,
  TONX: TONX_LOGO_URL,
  SOLX: SOLX_LOGO_URL,
};

/**
 * Without `disabled` the button starts enabled, as the one beside the address does.
 */
function CopyButton({ id, disabled }: { id: string; disabled?: boolean }) {
  return (
    <button id={id} class="button compact" type="button" disabled={disabled}>
      Copy
    </button>
  );
}

/**
 * The QR image has no source yet, while the logo over it starts as that of qUSD. The logos have an
 * empty alt text, since the ticker beside each already names it.
 */
function AddressCard() {
  return (
    <div class="card cardBody columns">
      <div class="stack">
        <TextField
          id="recvAddress"
          label="Your address"
          lines={3}
          class="mono"
          placeholder="—"
          readOnly
          actions={<CopyButton id="btnCopyRecvAddress" />}
        />
        <ul id="recvSupportedAssets" class="assetTags" aria-label="Assets this address receives">
          {Object.entries(SUPPORTED_ASSETS).map(([ticker, logo]) => (
            <li class="chip">
              <img src={logo} alt="" />
              {ticker}
            </li>
          ))}
        </ul>
      </div>
      <figure class="qrFigure">
        <div class="qrWrap">
          <img id="recvQr" alt="QR code for address" />
          <img id="recvQrLogo" src={QUSD_LOGO_URL} alt="" />
        </div>
        <figcaption id="recvQrCaption" class="muted">
          Scan to send to this wallet
        </figcaption>
      </figure>
    </div>
  );
}

/**
 * There is no link before an amount is entered, so its Copy button starts disabled; code that
 * fills in the link has to enable the button too.
 */
function RequestCard() {
  return (
    <Card title="Request payment">
      <p class="hint">
        Pre-fill an amount in a shareable Zano payment link. The QR code above updates to match what
        you request.
      </p>
      <div class="columns">
        <SelectField id="recvRequestAsset" label="Asset" />
        <TextField id="recvRequestAmount" label="Amount" inputMode="decimal" placeholder="0.00" />
      </div>
      <TextField
        id="recvRequestLink"
        label="Payment link"
        placeholder="Enter an amount above to generate a link…"
        readOnly
        actions={<CopyButton id="btnCopyRequestLink" disabled />}
      />
    </Card>
  );
}

export function ReceiveView() {
  return (
    <View name="receive" title="Receive">
      <AddressCard />
      <RequestCard />
    </View>
  );
}
