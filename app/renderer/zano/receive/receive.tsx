/*
 * Draws the Receive view: a card with the address and its QR code, a card for requesting an
 * amount, and the Direct Deposit card. The elements carry ids by which `initReceive` and
 * `wireDepositChoice` reach them, so the view has to be in the page before those run.
 */
import { getAssetsFor } from "../../../contract/zano-assets.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { AddressCard, RequestCard } from "../../lib/receive/receive.js";
import { SelectField, TextField } from "../../lib/ui/fields.js";
import { View } from "../../lib/ui/view.js";
import { DirectDepositCard } from "../direct-deposit/card.js";
import { DepositChoice, WalletAssetsHint } from "./deposit-choice.js";

/**
 * `initReceive` hands the same ids to `createReceive`, so the card and its logic agree.
 * `wireDepositChoice` spells out "recvQrLogo" itself, so a change of `qrLogo` has to be made there
 * too.
 */
export const RECEIVE_IDS = {
  address: "recvAddress",
  copyAddress: "btnCopyRecvAddress",
  qr: "recvQrFrame",
  qrImage: "recvQr",
  qrLogo: "recvQrLogo",
  caption: "recvQrCaption",
};

export function ReceiveView() {
  return (
    <View name="receive" title="Receive">
      <AddressCard
        ids={RECEIVE_IDS}
        alt="QR code for address"
        logo="qusd.svg"
        caption="Scan to send to this wallet"
        choice={<DepositChoice />}
      >
        <ul id="recvSupportedAssets" class="assetTags" aria-label="Assets this address receives">
          {getAssetsFor("receive").map(({ ticker, logo }) => (
            <li class="chip">
              <img src={assetUrl(logo)} alt="" />
              {ticker}
            </li>
          ))}
        </ul>
        <WalletAssetsHint />
        <div id="receiveAliasNudge" hidden />
      </AddressCard>
      <RequestCard hint="Pre-fill an amount in a shareable Zano payment link. The QR code above updates to match what you request.">
        <div class="columns">
          <SelectField id="recvRequestAsset" label="Asset" />
          <TextField id="recvRequestAmount" label="Amount" inputMode="decimal" placeholder="0.00" />
        </div>
      </RequestCard>
      <DirectDepositCard />
    </View>
  );
}
