import { getAssetsFor } from "../../../bridge/zano-assets.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { Card } from "../../lib/ui/card.js";
import { SelectField, TextField } from "../../lib/ui/fields.js";
import { View } from "../../lib/ui/view.js";

export function ReceiveView() {
  return (
    <View name="receive" title="Receive">
      <AddressCard />
      <RequestCard />
    </View>
  );
}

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
          {getAssetsFor("receive").map(({ ticker, logo }) => (
            <li class="chip">
              <img src={assetUrl(logo)} alt="" />
              {ticker}
            </li>
          ))}
        </ul>
      </div>
      <figure class="qrFigure">
        <div class="qrWrap">
          <img id="recvQr" alt="QR code for address" />
          <img id="recvQrLogo" src={assetUrl("qusd.svg")} alt="" />
        </div>
        <figcaption id="recvQrCaption" class="muted">
          Scan to send to this wallet
        </figcaption>
      </figure>
    </div>
  );
}

function CopyButton({ id, disabled }: { id: string; disabled?: boolean }) {
  return (
    <button id={id} class="button compact" type="button" disabled={disabled}>
      Copy
    </button>
  );
}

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
