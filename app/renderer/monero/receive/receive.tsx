import { assetUrl } from "../../lib/page/asset-url.js";
import { RequestFields } from "../../lib/receive/described-request.js";
import { AddressCard, RequestCard } from "../../lib/receive/receive.js";
import { View } from "../../lib/ui/view.js";

export function ReceiveView() {
  return (
    <View name="receive" title="Receive">
      <AddressCard alt="Monero receive QR" logo="xmr.png" caption="Scan to send XMR">
        <p class="hint">Share this Monero address to receive XMR into the account on screen.</p>
        <ul class="assetTags" aria-label="Assets this address receives">
          <li class="chip">
            <img src={assetUrl("xmr.png")} alt="" />
            XMR
          </li>
        </ul>
      </AddressCard>
      <RequestCard hint="Pre-fill an amount in a shareable Monero payment link. The QR code above updates to match.">
        <RequestFields ticker="XMR" />
      </RequestCard>
    </View>
  );
}
