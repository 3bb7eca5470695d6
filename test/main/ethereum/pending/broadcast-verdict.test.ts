/*
 * Pins down how a failed broadcast is read: as a refusal, as a sign that the node already has the
 * payment, as proof that nothing was sent, or as no answer at all. Node messages go in as an
 * `RpcError` and must give both an outcome and, for refusals, a kind; gateway statuses and socket
 * errors go in as a `TransportError` and give an outcome alone. The distinction matters because a
 * payment wrongly taken for unsent could still be mined after the user has paid again.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import {
  explainRefusal,
  refusalKind,
  sendOutcome,
} from "../../../../app/main/ethereum/pending/broadcast-verdict.js";
import { RpcError, TransportError } from "../../../../app/main/ethereum-rpc/client.js";

// As geth, Nethermind, Besu, Erigon, Reth and anvil word them.
const known = `
already known
ALREADY_EXISTS: already known.
ALREADY_EXISTS: existing txn with same hash
AlreadyKnown
Known transaction
Known transaction: 0xabc
transaction already imported`;

/**
 * Refusals that concern the transaction itself: its nonce, funds, gas, size, type or signature.
 */
const verdicts = `
nonce too low: next nonce 8, tx nonce 7
STALE: nonce too low
OldNonce
insufficient funds for gas * price + value: balance 1, tx cost 2, overshot 1
InsufficientFunds, Account balance: 1, cumulative cost: 2
Upfront cost exceeds account balance
intrinsic gas too low: gas 20000, minimum needed 21000
insufficient gas for floor data gas cost: gas 21000, minimum needed 21400
transaction invalid, intrinsic gas too low
gas below floor data cost
Intrinsic gas exceeds gas limit
INTERNAL_ERROR: IntrinsicGas
exceeds block gas limit
transaction gas limit too high (cap: 16777216, tx: 30000000)
gas limit reached
TxGasLimitCapExceeded: Gas limit 30000000 exceeds cap 16777216.
GasLimitExceeded
Transaction gas limit exceeds block gas limit
Transaction gas limit cap exceeded
gas limit is too high
exceeds max transaction gas limit
invalid sender
transaction type not supported
oversized data: transaction size 200000, limit 131072
failed to recover sender
InvalidTxSignature: Signature is invalid.
unsupported transaction type
transaction too large
Invalid signature
Invalid transaction type
Max priority fee per gas exceeds max fee per gas
RLPTooLong
invalid transaction signature`;

/**
 * Refusals that depend on the node's settings, pool or chain. Some share words with a verdict, so
 * the more specific reading has to win: "invalid sender" alone is a verdict, but with "invalid
 * chain id" behind it a policy, and so is "insufficient funds or transaction underpriced", which
 * leaves the cause open.
 */
const policies = `
invalid sender: invalid chain id for signer: have 1 want 5
InvalidTxChainId: Expected 1, got 5.
Wrong chainId
invalid chain id, expected: 1
invalid chain ID
transaction underpriced
transaction gas price below minimum: gas tip cap 1, minimum needed 1000000
FeeTooLow, MaxFeePerGas too low
Gas price below configured minimum gas price
Gas price below current base fee
FEE_TOO_LOW: underpriced
fee too low
transaction priority fee below minimum required priority fee 1000000
max fee per gas less than block base fee
replacement transaction underpriced
future transaction tries to replace pending
ReplacementNotAllowed
could not replace existing tx
txpool is full
FeeTooLowToCompete
pending sub-pool is full
baseFee sub-pool is full
nonce too high: tx nonce 9, gapped nonce 7
nonce too far in future
NonceGap, Future nonce. Expected nonce: 7
Transaction nonce is too distant from current sender nonce
tx fee (1.20 ether) exceeds the configured cap (1.00 ether)
Transaction fee cap exceeded
in-flight transaction limit reached for delegated accounts
gapped-nonce tx from delegated accounts
delegation nonce gap
pool already terminated
node is syncing
Syncing
Initial sync is still in progress
Transaction pool not enabled. (Either txpool explicitly disabled, or node not yet in sync).
insufficient funds or transaction underpriced`;

/**
 * Near misses that must not match. "transaction already known to the pool" and "not already known"
 * contain a known phrase, yet prove nothing, and "rate limit exceeded" must not pass for a gas
 * limit. They count as lost, so the payment is still treated as possibly sent.
 */
const unclear = `
Internal error
rate limit exceeded
over rate limit
upstream is syncing, try again
transaction already known to the pool
the payment is not already known
`;

const readings = [
  [known, "known", null],
  [verdicts, "rejected", "verdict"],
  [policies, "rejected", "policy"],
  [unclear, "lost", null],
] as const;

for (const [messages, outcome, kind] of readings) {
  test(`recognises refusals that mean "${kind ?? outcome}"`, () => {
    // Trimming first drops the line breaks at the ends of the template strings, which would
    // otherwise be tested as empty messages.
    for (const message of messages.trim().split("\n")) {
      const error = new RpcError(message, -32_000);
      assert.deepEqual([sendOutcome(error), refusalKind(error)], [outcome, kind], message);
    }
  });
}

test("a payment that a gateway turned away was never read, but one that it failed on may have been", () => {
  // Object keys come back from `Object.entries` as strings, hence the `Number(status)` below.
  const outcomes = { 402: "unsent", 403: "unsent", 429: "unsent", 451: "unsent", 502: "lost" };
  for (const [status, outcome] of Object.entries(outcomes)) {
    const error = new TransportError("node.example", { httpStatus: Number(status) });
    assert.equal(sendOutcome(error), outcome, status);
  }
});

test("a payment counts as unsent only when none of the host's addresses accepted the connection", () => {
  const failure = (code: string, details = {}) =>
    Object.assign(new Error(code), { code, ...details });
  // Imitates the error Node raises when it has tried several addresses: the top-level code is that
  // of the first attempt alone. With ECONNREFUSED and ECONNRESET it reads ECONNREFUSED, so the
  // reset shows up only in the inner errors.
  const several = (...codes: string[]) =>
    Object.assign(new AggregateError(codes.map((code) => failure(code))), { code: codes[0] });
  // ETIMEDOUT appears twice because its code isn't enough: while connecting, no bytes had left,
  // but while reading, the payment may have arrived. Without a cause, nothing is proven and the
  // outcome is "lost".
  const outcomes = [
    [failure("CERT_HAS_EXPIRED"), "unsent"],
    [failure("UND_ERR_CONNECT_TIMEOUT"), "unsent"],
    [failure("ETIMEDOUT", { syscall: "connect" }), "unsent"],
    [failure("ETIMEDOUT", { syscall: "read" }), "lost"],
    [several("ECONNREFUSED", "ENETUNREACH"), "unsent"],
    [several("ECONNREFUSED", "ECONNRESET"), "lost"],
    [undefined, "lost"],
  ] as const;
  for (const [cause, outcome] of outcomes) {
    const error = new TransportError("node.example: failed", { cause });
    assert.equal(sendOutcome(error), outcome, String(cause?.message));
  }
});

test("a payment from a delegated account only has to wait for the earlier one", () => {
  const { advice } = explainRefusal("in-flight transaction limit reached for delegated accounts");
  assert.equal(advice, "Try again once your earlier payment has gone through.");
});
