// How Ethereum nodes refuse a transaction, whether this wallet broadcasts it or an outside one does.

const MAX_SHOWN_CHARS = 160;

/** The account can't pay. In lower case, like the other lists. */
export const LACKS_ETHER: readonly string[] = [
  "insufficient funds",
  "insufficientfunds",
  "upfront cost exceeds",
];

/**
 * Errors that mean that the transaction itself is invalid, so that no node accepts it. In lower case, from geth,
 * Nethermind, Besu, Erigon and Reth, in new versions and old ones.
 */
export const INVALID_TRANSACTION: readonly string[] = [
  ...LACKS_ETHER,
  // Too little gas for what every transaction costs.
  "intrinsic gas too low",
  "intrinsic gas exceeds gas limit",
  "intrinsicgas",
  "insufficient gas for floor data gas cost",
  "gas below floor data cost",
  // More gas than a block or a transaction may have.
  "exceeds block gas limit",
  "exceeds max transaction gas limit",
  "gas limit too high",
  "gas limit is too high",
  "gas limit reached",
  "gas limit cap exceeded",
  "gaslimitexceeded",
  "gaslimitcapexceeded",
  // The fields, the signature or the size.
  "max priority fee per gas higher than max fee per gas",
  "max priority fee per gas exceeds max fee per gas",
  "tip higher than fee cap",
  "invalid sender",
  "failed to recover sender",
  "invalid signature",
  "invalid transaction signature",
  "invalidtxsignature",
  "only replay-protected",
  "transaction type not supported",
  "tx type not supported",
  "notsupportedtxtype",
  "unsupported transaction type",
  "invalid transaction type",
  "oversized data",
  "transaction too large",
  "max initcode size exceeded",
  "maxtxsizeexceeded",
  "rlptoolong",
];

/** Text from outside as one short line. */
export function shortLine(text: string): string {
  const line = text
    .replace(/\p{Cc}+/gu, " ")
    .replace(/\s+/g, " ")
    .trim();
  return line.length > MAX_SHOWN_CHARS ? `${line.slice(0, MAX_SHOWN_CHARS - 3)}...` : line;
}
