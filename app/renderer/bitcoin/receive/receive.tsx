import { assetUrl } from "../../lib/page/asset-url.js";
import { RequestFields } from "../../lib/receive/described-request.js";
import { AddressCard, RequestCard } from "../../lib/receive/receive.js";
import { View } from "../../lib/ui/view.js";

export function ReceiveView() {
  return (
    <View name="receive" title="Receive">
      <AddressCard alt="Bitcoin receive QR" logo="btc.svg" caption="Scan to send BTC">
        <p id="receiveFreshHint" class="hint">
          Share this Bitcoin address to receive BTC. A fresh address is issued after each payment
          for better privacy.
        </p>
        <p id="receiveMayBeUsedHint" class="hint" hidden>
          This address may have been used before. Payments to it still arrive, but with less
          privacy. A fresh one shows here once the wallet has checked its addresses.
        </p>
        <ul class="assetTags" aria-label="Assets this address receives">
          <li class="chip">
            <img src={assetUrl("btc.svg")} alt="" />
            BTC
          </li>
        </ul>
      </AddressCard>
      <RequestCard hint="Pre-fill an amount in a shareable Bitcoin payment link (BIP21). The QR code above updates to match.">
        <RequestFields ticker="BTC" />
      </RequestCard>
    </View>
  );
}
