// The deposit address of one coin, which the user chooses.
import { render } from "preact";
import { NO_SEED_NEEDED_TEXT } from "../../../contract/native-provider.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { readItem, writeItem } from "../../lib/page/page-storage.js";
import { createQrCode, QrFigure } from "../../lib/receive/qr-code.js";
import { providerWithSite } from "../../lib/swap/provider-names.js";
import { $, copyText, setText } from "../../lib/ui/dom.js";
import { TextField } from "../../lib/ui/fields.js";
import { KEEP_WORDS_TEXT } from "../constants.js";
import { DD_ASSETS } from "./assets.js";
import { CoinChips } from "./coin-chips.js";
import type { DepositAddresses } from "./terms.js";

/**
 * Lets the user pick a coin by chip and shows that coin's address as text, QR code and caption.
 * The markup is drawn empty, and `createDepositAddress` looks up its elements by id and returns
 * the function that fills them. The caller passes in addresses whenever they may have changed,
 * while a click on a chip redraws with the last ones passed. The choice is stored under this key,
 * and so outlives the page.
 */
const STORAGE_KEY = "qw_dd_selected_v1";
const MISSING_DEPOSIT_TEXT = `${providerWithSite("zavar")} converts the deposits. Ask there if one doesn't arrive. ${NO_SEED_NEEDED_TEXT}`;

export function DepositAddress() {
  return (
    <div class="columns">
      <div class="stack">
        <div id="ddAssetChips" class="assetTags" role="group" aria-label="Coin to receive" />
        <TextField
          id="ddSelectedAddr"
          label={<span id="ddSelectedNetwork" />}
          lines={2}
          class="mono"
          readOnly
          actions={
            <button id="btnDdCopyAddr" class="button compact" type="button">
              Copy
            </button>
          }
        />
        <FactList />
      </div>
      <QrFigure
        id="ddSelectedQr"
        imageId="ddSelectedQrImg"
        alt=""
        logo="btc.svg"
        logoId="ddQrLogoImg"
        captionId="ddSelectedCaption"
        caption=""
      />
    </div>
  );
}

/**
 * The first two items are filled by the card, from the terms of the wallet's deposit.
 */
function FactList() {
  return (
    <div class="labelled">
      <h3>Good to know</h3>
      <ul class="hint">
        <li id="ddFeeFact" />
        <li id="ddAccumNote" />
        <li>Your addresses never change. You can reuse them.</li>
        <li>{KEEP_WORDS_TEXT}</li>
        <li>{MISSING_DEPOSIT_TEXT}</li>
      </ul>
    </div>
  );
}

/** Returns a function that shows a wallet's addresses, or none. */
export function createDepositAddress(): (addresses: DepositAddresses | null) => void {
  const field = $<HTMLTextAreaElement>("ddSelectedAddr");
  const { renderReceiveQr } = createQrCode($("ddSelectedQr"));
  // Remembered so that `choose` can redraw without asking the caller.
  let known: DepositAddresses | null = null;
  // May be missing or name a coin that this wallet lacks; `show` copes with both.
  let chosen = readItem(STORAGE_KEY);

  const copy = $("btnDdCopyAddr");
  copy.addEventListener("click", () => void copyText(field.value, copy));

  function choose(key: string): void {
    chosen = key;
    writeItem(STORAGE_KEY, key);
    show(known);
  }

  function show(addresses: DepositAddresses | null): void {
    known = addresses;
    const coins = DD_ASSETS.filter(({ key }) => addresses?.[key]);
    // Falls back to the first coin without overwriting the choice. With "BCH" stored and only BTC
    // and ETH available, BTC shows, and BCH returns once it has an address.
    const coin = coins.find(({ key }) => key === chosen) ?? coins[0];
    const chips = coins.map((one) => ({ ...one, title: `${one.name} — ${one.network}` }));
    render(
      <CoinChips chips={chips} chosen={coin?.key ?? ""} onChoose={choose} />,
      $("ddAssetChips"),
    );
    // The assertion holds because `coins` has only those with an address.
    const address = coin ? addresses![coin.key] : "";
    // The card calls this on every paint, so the QR code is drawn again only for a different
    // address. Tokens may share one address, which is why the texts below are set regardless.
    if (field.value !== address) {
      field.value = address;
      void renderReceiveQr(address);
    }
    // Without a coin the field is already empty, and the labels keep their last text.
    if (!coin) return;
    const { ticker, network, logo } = coin;
    setText($("ddSelectedNetwork"), `${ticker} address on ${network}`);
    setText($("ddSelectedCaption"), `Send only ${ticker} on the ${network} network.`);
    $<HTMLImageElement>("ddSelectedQrImg").alt = `QR code for ${ticker} deposit address`;
    $<HTMLImageElement>("ddQrLogoImg").src = assetUrl(logo);
  }

  return show;
}
