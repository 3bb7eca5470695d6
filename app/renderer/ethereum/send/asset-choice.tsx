// The asset choice in the amount field: ether, or one of the wallet's tokens.
import type { EthereumToken, TokenBalance } from "../../../contract/records/ethereum.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { groupThousands } from "../../lib/send/send-amount.js";
import { $ } from "../../lib/ui/dom.js";
import { showDropdown } from "../../lib/ui/dropdown.js";
import { isInUse } from "../balances/portfolio.js";
import { state } from "../state.js";
import { TokenIcon } from "../token-icon.js";
import { describeAsset, findToken } from "./asset.js";

export function AssetIcon({ token }: { token: EthereumToken | null }) {
  return token ? (
    <TokenIcon token={token} />
  ) : (
    <img class="coin" src={assetUrl("eth.svg")} alt="" />
  );
}

/** Calls `onChoose` after the user has chosen another asset. */
export function initAssetChoice(onChoose: () => void): void {
  const wrapper = $("sendAssetSelect");
  wrapper.addEventListener("change", () => {
    state.sendAsset = findToken(wrapper.dataset.value!);
    onChoose();
  });
}

/** Shows the current balances. If the chosen token has left the wallet's list, ether replaces it. */
export function paintAssetChoice(): void {
  state.sendAsset &&= findToken(state.sendAsset.address);
  // A payment code can choose a hidden token of which the account has none.
  const tokens = state.tokens.filter((token) => isInUse(token) || token === state.sendAsset);
  const options = [null, ...tokens].map(describeOption);
  showDropdown($("sendAssetSelect"), options, state.sendAsset?.address ?? "");
}

function describeOption(token: TokenBalance | null) {
  const { ticker, balanceText } = describeAsset(token);
  // Anyone can give a contract the name of a known token.
  const knownName = token?.custom ? "" : token?.name;
  const name = token ? knownName || ticker : "Ethereum";
  return {
    value: token?.address ?? "",
    label: balanceText ? `${name} (${groupThousands(balanceText)} ${ticker})` : name,
    shortLabel: ticker,
    icon: <AssetIcon token={token} />,
  };
}
