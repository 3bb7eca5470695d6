// The hidden tokens that the account has some of. A token that the user hides while it is empty is hidden in all
// wallets, including those that hold it, and this account may receive some later.
import { Fragment } from "preact";
import type { TokenBalance } from "../../../contract/records/ethereum.js";
import { formatTokenHolding } from "../amounts.js";
import { state } from "../state.js";
import { tokenName } from "../token-name.js";
import { showToken } from "./hide-token.js";
import { isInUse, readBalance, sortByValue } from "./portfolio.js";

export function HiddenHoldings() {
  const hidden = state.tokens.filter((token) => token.hidden && isInUse(token));
  const held = sortByValue(hidden).filter(readBalance);
  if (!held.length) return null;
  return (
    <p class="cardFootnote">
      Hidden:{" "}
      {held.map((token, place) => (
        <Fragment key={token.address}>
          {place > 0 && ", "}
          <HiddenHolding token={token} />
        </Fragment>
      ))}
    </p>
  );
}

function HiddenHolding({ token }: { token: TokenBalance }) {
  const name = tokenName(token);
  const { text } = formatTokenHolding(readBalance(token)!, token.decimals);
  return (
    <button type="button" title={`Show ${name} again`} onClick={() => void showToken(token)}>
      {text} {name}
    </button>
  );
}
