import { assetUrl } from "../../lib/page/asset-url.js";
import { AddressCard, RequestCard } from "../../lib/receive/receive.js";
import { TextField } from "../../lib/ui/fields.js";
import { View } from "../../lib/ui/view.js";

const ASSETS = [
  ["ETH", "eth.svg"],
  ["USDT", "usdt.svg"],
  ["USDC", "usdc.svg"],
  ["DAI", "dai.png"],
] as const;

export function ReceiveView() {
  return (
    <View name="receive" title="Receive">
      <AddressCard alt="Ethereum receive QR" logo="eth.svg" caption="Scan to send ETH">
        <p class="hint">
          Share this Ethereum address to receive ETH and tokens. It never changes — the same address
          works for every payment.
        </p>
        <ul class="assetTags" aria-label="Assets this address receives">
          {ASSETS.map(([ticker, mark]) => (
            <li class="chip">
              <img src={assetUrl(mark)} alt="" />
              {ticker}
            </li>
          ))}
          <li class="chip">+ any ERC-20</li>
        </ul>
        <p class="hint">
          At an exchange, choose the network Ethereum (ERC-20): money sent over BNB Smart Chain,
          Polygon, Arbitrum or Base doesn't show here.
        </p>
      </AddressCard>
      <RequestCard hint="Pre-fill an amount in a shareable Ethereum payment link (EIP-681). The QR code above updates to match.">
        <TextField
          id="recvRequestAmount"
          label="Amount (ETH)"
          inputMode="decimal"
          placeholder="0.00"
        />
      </RequestCard>
    </View>
  );
}
