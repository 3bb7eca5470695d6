// The tokens that the account holds although they aren't in the user's list, such as those of a wallet that was
// restored on a new computer. They show without pictures, which would make a fake look familiar.
import { useEffect, useState } from "preact/hooks";
import type { UnlistedToken } from "../../../contract/records/ethereum.js";
import { shortenAddress } from "../../lib/addresses/shorten-address.js";
import { formatTokenHolding } from "../amounts.js";
import { findToken } from "../send/asset.js";
import { state } from "../state.js";
import { hasHarmlessName } from "../token-name.js";

interface UnlistedHoldingsProps {
  isDisabled: boolean;
  onChoose: (address: string) => void;
}

/**
 * A reading keeps the contract list that it answers for, so that a render can tell whether the
 * balances still belong to the tokens it is about to show.
 */
interface Reading {
  /** The contracts that were asked, separated by commas. */
  contracts: string;
  /** Null if they couldn't be asked. */
  balances: readonly (string | null)[] | null;
}

export function UnlistedHoldings({ isDisabled, onChoose }: UnlistedHoldingsProps) {
  const [reading, setReading] = useState<Reading | null>(null);
  // Tokens that `findToken` already finds are left out, so one drops off this list once it can be
  // found there.
  const tokens = state.unlistedTokens.filter(
    (token) => hasHarmlessName(token) && !findToken(token.address),
  );
  // The filtered array is new at each render, but a string compares by value. The effect below
  // therefore asks again only when the addresses or their order change.
  const contracts = tokens.map(({ address }) => address).join();
  useEffect(() => {
    // Splitting "" would give one empty address instead of none, so an empty list must stop here.
    if (!contracts) return;
    // Each run of the effect has its own flag. The cleanup clears it when the list changes or the
    // component goes, so a slow answer to an earlier question can't overwrite a later one.
    let isLatest = true;
    const show = (balances: Reading["balances"]) => {
      if (isLatest) setReading({ contracts, balances });
    };
    eth.tokenBalances(contracts.split(",")).then(
      ({ balances }) => show(balances),
      () => show(null),
    );
    return () => {
      isLatest = false;
    };
  }, [contracts]);

  if (!contracts) return null;
  // After the list changes, the old reading stays in the state until the new answer comes. Its
  // balances are matched by position, so using them here could give one token the amount of
  // another.
  if (reading?.contracts !== contracts) {
    return <p class="hint">Checking which other tokens this account holds…</p>;
  }
  const { balances } = reading;
  if (!balances) return <p class="hint">Couldn't check which other tokens this account holds.</p>;
  // The equal `contracts` strings mean that both arrays have the same order. The position must be
  // read before filtering and sorting change it. An unknown balance counts as zero: with "5", null
  // and "0", only the first token remains.
  const held = tokens
    .map((token, place) => ({ token, amount: BigInt(balances[place] ?? 0) }))
    .filter(({ amount }) => amount > 0n)
    .sort((one, other) => one.token.symbol.localeCompare(other.token.symbol));
  if (!held.length) return <p class="hint">No other tokens found in this account.</p>;
  return (
    <section id="unlistedTokens" class="tokenChoice">
      <h3 id="unlistedTokensTitle">Also in this account</h3>
      <p class="hint">
        Anyone can send tokens, under any name. Click one to check its address before you add it.
      </p>
      <div class="card" role="group" aria-labelledby="unlistedTokensTitle">
        {held.map(({ token, amount }) => (
          <UnlistedHolding
            key={token.address}
            token={token}
            amount={amount}
            isDisabled={isDisabled}
            onChoose={onChoose}
          />
        ))}
      </div>
    </section>
  );
}

interface UnlistedHoldingProps extends UnlistedHoldingsProps {
  token: UnlistedToken;
  amount: bigint;
}

function UnlistedHolding({ token, amount, isDisabled, onChoose }: UnlistedHoldingProps) {
  const { address, symbol, decimals } = token;
  // The row shows `text`, and the exact figure appears as its tooltip.
  const { text, exact } = formatTokenHolding(amount, decimals);
  return (
    <button class="row" type="button" disabled={isDisabled} onClick={() => onChoose(address)}>
      <span class="rowText">
        <span class="rowTitle">{symbol}</span>
        <span class="rowExplanation mono">{shortenAddress(address, 10, 8)}</span>
      </span>
      <span class="figures" title={exact}>
        {text}
      </span>
    </button>
  );
}
