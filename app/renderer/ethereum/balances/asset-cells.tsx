// The cells of the balance card: ether first, then the tokens by value.
import { Plus, X } from "lucide-static";
import type { ComponentChildren } from "preact";
import type { TokenBalance } from "../../../contract/records/ethereum.js";
import { approxWorth, formatPrice } from "../../lib/amounts/dollars.js";
import { assetUrl } from "../../lib/page/asset-url.js";
import { IconButton } from "../../lib/ui/icon-button.js";
import { Icon } from "../../lib/ui/icon.js";
import { ETH_DECIMALS, formatTokenHolding } from "../amounts.js";
import { assetPriceUsd, getEthPriceUsd, tokenPriceUsd } from "../prices.js";
import { state } from "../state.js";
import { TokenIcon } from "../token-icon.js";
import { describeImitation, tellingAddress, tokenName, tokenSymbol } from "../token-name.js";
import { openAddTokenDialog } from "./add-token.js";
import { hideToken } from "./hide-token.js";
import { readBalance, sortByValue } from "./portfolio.js";

interface AssetCellProps {
  icon: ComponentChildren;
  symbol: string;
  /** Sets a token apart from the one that it could be mistaken for. */
  contract?: string;
  nameHint: string;
  /** Null while unknown, or if it could not be read. */
  amount: bigint | null;
  unreadableHint?: string;
  decimals: number;
  /** `price` is for the value. `spotPrice` is the market's, also shown by itself. */
  price: number | null;
  spotPrice: number | null;
  /** Shown in place of a value that isn't known. */
  warning?: string;
  /** A button in the cell's corner. */
  action?: ComponentChildren;
}

export function AssetCells({ isKnown }: { isKnown: boolean }) {
  const price = getEthPriceUsd();
  const shown = state.tokens.filter(({ hidden }) => !hidden);
  return (
    <>
      <AssetCell
        icon={<img class="coin" src={assetUrl("eth.svg")} alt="" />}
        symbol="ETH"
        nameHint="Ether — the network's native asset, and what gas is paid in"
        amount={state.balanceWei}
        decimals={ETH_DECIMALS}
        price={price}
        spotPrice={price}
      />
      {sortByValue(shown).map((token) => (
        <TokenCell key={token.address} token={token} isKnown={isKnown} />
      ))}
      {isKnown && !shown.length && (
        <li>
          <button class="addTokenCell" type="button" onClick={openAddTokenDialog}>
            <Icon of={Plus} />
            Add token
          </button>
        </li>
      )}
    </>
  );
}

function TokenCell({ token, isKnown }: { token: TokenBalance; isKnown: boolean }) {
  const name = tokenName(token);
  return (
    <AssetCell
      icon={<TokenIcon token={token} />}
      symbol={tokenSymbol(token)}
      contract={tellingAddress(token)}
      nameHint={token.name || token.symbol}
      amount={readBalance(token)}
      unreadableHint={isKnown ? `The ${name} balance isn't known right now` : undefined}
      decimals={token.decimals}
      price={assetPriceUsd(token)}
      spotPrice={tokenPriceUsd(token)}
      warning={describeImitation(token)}
      action={
        <IconButton
          icon={X}
          label={`Hide ${name}`}
          hint={`Hide ${name} — your balance is unaffected, and “Add token” lists it to show it again`}
          onClick={() => void hideToken(token)}
        />
      }
    />
  );
}

function AssetCell(props: AssetCellProps) {
  const { icon, symbol, contract, nameHint, action } = props;
  const { amount, unreadableHint, decimals, price, spotPrice, warning } = props;
  const holding = amount === null ? null : formatTokenHolding(amount, decimals);
  const text = holding?.text ?? "—";
  const spot = spotPrice === null ? "" : `${formatPrice(spotPrice)} per ${symbol}`;
  const value = amount ? approxWorth(amount, decimals, price) : "";
  const isRounded = holding && holding.exact !== holding.text;
  return (
    <li class={amount === 0n ? "balanceCard empty" : "balanceCard"}>
      <div class="balanceHeader">
        {icon}
        <h3 title={nameHint}>
          {symbol}
          {contract && <small>{contract}</small>}
        </h3>
        {action}
      </div>
      <p
        class="amount"
        style={{ "--characters": text.length }}
        title={isRounded ? `${holding.exact} ${symbol}` : holding ? undefined : unreadableHint}
      >
        {text}
      </p>
      {value || spot || !warning ? (
        <p class="hint figures" title={value && spot}>
          {value || spot}
        </p>
      ) : (
        <p class="hint warning">{warning}</p>
      )}
    </li>
  );
}
