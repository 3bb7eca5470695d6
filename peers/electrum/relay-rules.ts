// The rules that nodes check before they relay a transaction, in their order and with their messages.
import { nameOf, sum, type Chain, type KnownTransaction } from "./chain.js";
import { judgeInput } from "./signatures.js";
import {
  decodeTransaction,
  encodeTransaction,
  txidOf,
  virtualSize,
  type Output,
  type Transaction,
} from "./transaction.js";

/** The minimum for a payment and for what a replacement adds, in satoshis per virtual byte. */
const RELAY_FEE_RATE = 1n;
/** Nodes refuse a higher rate as a mistake. In satoshis per virtual byte. */
const MAX_FEE_RATE = 10_000n;
/** Spending an output at this rate must not cost more than it holds. */
const DUST_FEE_RATE = 3n;
/**
 * In satoshis, of which one coin has 10^8, and a bigint like all amounts here.
 */
const MAX_MONEY_SAT = 21_000_000n * 10n ** 8n;
const MAX_VSIZE = 100_000;
const MIN_BYTES = 65;
const MAX_SCRIPT_SIG_BYTES = 1650;
/**
 * Counts the transaction itself, so one with 24 unconfirmed ancestors still passes.
 */
const MAX_CHAIN_LENGTH = 25;
const MAX_REPLACED = 100;
const REWARD_MATURITY = 100;
/**
 * A lower lock time is a block height, and one from here on is a Unix time in seconds.
 */
const LOCK_TIME_IS_SECONDS = 500_000_000;

/**
 * Matched against the script in hex, where two digits are one byte: `.{40}` is a hash of 20 bytes,
 * `.{64}` one of 32. The last alternative is a data output (6a) with up to 80 bytes after its push
 * length.
 */
const STANDARD_OUTPUT =
  /^(76a914.{40}88ac|a914.{40}87|0014.{40}|0020.{64}|5120.{64}|6a([0-4].|4c..).{0,160})$/;

/** A refusal, with a node's message. */
export class RefusedError extends Error {}

/** Adds a transaction to the mempool, or throws a `RefusedError`. */
export function relay(chain: Chain, bytes: Buffer): KnownTransaction {
  const transaction = decode(bytes);
  const txid = txidOf(transaction);
  const known = chain.transaction(txid);
  // Nodes accept a transaction again while it's in their mempool.
  if (known?.height === null) return known;
  // Once all its outputs are spent, a node has forgotten the transaction and reports its inputs as missing.
  if (known?.outputs.some((_, vout) => !chain.isSpentInBlock({ txid, vout })))
    throw new RefusedError("Transaction outputs already in utxo set");
  // The checks return their message instead of throwing it, so that they can be chained. The chain
  // gets the transaction only after all of them have passed.
  const refusal = judge(chain, transaction, txid);
  if (refusal) throw new RefusedError(refusal);
  return chain.accept(transaction);
}

function decode(bytes: Buffer): Transaction {
  try {
    const transaction = decodeTransaction(bytes);
    // Encoding it again catches bytes that can be read but aren't written in the shortest way. A
    // script length of 5 given as fd 05 00 decodes to 5 but is encoded as 05, so the bytes differ.
    if (transaction.inputs.length && encodeTransaction(transaction).equals(bytes))
      return transaction;
  } catch {
    // Refused below, like anything else that isn't exactly one transaction.
  }
  throw new RefusedError("TX decode failed. Make sure the tx has at least one input.");
}

/**
 * The first message wins. The coins are looked up only for a transaction whose form has passed, so
 * `judgeCoins` can count on distinct inputs and on outputs within the money limit.
 */
function judge(chain: Chain, transaction: Transaction, txid: string): string | null {
  return judgeForm(chain, transaction) ?? judgeCoins(chain, transaction, txid);
}

function judgeForm(chain: Chain, transaction: Transaction): string | null {
  const { version, inputs, outputs, lockTime } = transaction;
  const paidSat = outputs.map((output) => output.valueSat);
  if (!outputs.length) return "bad-txns-vout-empty";
  // The amount was decoded as unsigned, but nodes read the same 8 bytes as a signed number, in
  // which 2^63 and above are negative.
  if (paidSat.some((valueSat) => valueSat >= 1n << 63n)) return "bad-txns-vout-negative";
  if (paidSat.some((valueSat) => valueSat > MAX_MONEY_SAT)) return "bad-txns-vout-toolarge";
  // Outputs that are fine one by one can still be too much together, such as two of 11 million
  // coins.
  if (sum(paidSat) > MAX_MONEY_SAT) return "bad-txns-txouttotal-toolarge";
  if (new Set(inputs.map(nameOf)).size < inputs.length) return "bad-txns-inputs-duplicate";
  if (version < 1 || version > 3) return "version";
  if (virtualSize(transaction) > MAX_VSIZE) return "tx-size";
  if (inputs.some((input) => input.script.length > MAX_SCRIPT_SIG_BYTES)) return "scriptsig-size";
  if (outputs.some(({ script }) => !STANDARD_OUTPUT.test(script.toString("hex"))))
    return "scriptpubkey";
  if (outputs.some(isDust)) return "dust";
  if (encodeTransaction(transaction, { witness: false }).length < MIN_BYTES) return "tx-size-small";
  // A lock time has to lie before the next block or before now. At height 100 `next` is 101, so
  // 100 passes and 101 is refused, unless all inputs have the highest sequence, which switches the
  // lock time off.
  const next = lockTime < LOCK_TIME_IS_SECONDS ? chain.height() + 1 : Date.now() / 1000;
  if (lockTime >= next && inputs.some((input) => input.sequence !== 0xffffffff)) return "non-final";
  return null;
}

/** Whether spending it would cost more than it is worth. */
function isDust({ valueSat, script }: Output): boolean {
  // A data output can't be spent, so it may hold nothing at all.
  if (script[0] === 0x6a) return false;
  const isWitnessProgram = script[0] === 0 || script[0] === 0x51;
  const spendingBytes = isWitnessProgram ? 67 : 148;
  // The output's own size (8 bytes of amount, 1 of length and the script) counts along with the
  // input that spends it. For a script of 22 bytes that starts with 00, the limit is 3 * (8 + 1 +
  // 22 + 67) = 294: 294 satoshis pass, 293 are dust.
  return valueSat < DUST_FEE_RATE * BigInt(8 + 1 + script.length + spendingBytes);
}

function judgeCoins(chain: Chain, transaction: Transaction, txid: string): string | null {
  const { inputs } = transaction;
  // Coins that aren't found drop out, which the comparison of lengths below notices. Past that
  // check, `coins[i]` belongs to `inputs[i]`, as the signature check at the end needs it.
  const coins = inputs.flatMap((input) => chain.outputAt(input) ?? []);
  if (coins.length < inputs.length || inputs.some(chain.isSpentInBlock))
    return "bad-txns-inputs-missingorspent";
  for (const { txid: source } of inputs) {
    const { position, height } = chain.transaction(source)!;
    // Counted as of the next block, the first that could include the spending. A reward from block
    // 1 has depth 99 at height 99 and is refused; at height 100 it can be spent.
    const depth = chain.height() + 1 - (height ?? 0);
    if (height !== null && position === 0 && depth < REWARD_MATURITY)
      return `bad-txns-premature-spend-of-coinbase, tried to spend coinbase at depth ${depth}`;
  }
  const feeSat =
    sum(coins.map((c) => c.valueSat)) - sum(transaction.outputs.map((o) => o.valueSat));
  if (feeSat < 0n) return "bad-txns-in-belowout";
  const vsize = BigInt(virtualSize(transaction));
  if (feeSat < RELAY_FEE_RATE * vsize) return `min relay fee not met, ${feeSat} < ${vsize}`;
  if (feeSat > MAX_FEE_RATE * vsize)
    return "Fee exceeds maximum configured by user (e.g. -maxtxfee, maxfeerate)";
  const refusal =
    judgeReplacement(chain, transaction, { txid, feeSat, vsize }) ??
    judgeChainLength(chain, transaction);
  if (refusal) return refusal;
  // Signatures come last, so a transaction that also breaks a rule above is refused with that
  // rule's message.
  for (const [index, coin] of coins.entries()) {
    const failure = judgeInput(transaction, index, coin);
    if (failure) return failure;
  }
  return null;
}

function judgeReplacement(
  chain: Chain,
  transaction: Transaction,
  { txid, feeSat, vsize }: { txid: string; feeSat: bigint; vsize: bigint },
): string | null {
  const replaced = chain.conflictsOf(transaction);
  if (!replaced.length) return null;
  // Spending an output of a transaction that is to be replaced would remove the coin along with
  // it.
  const isReplaced = (source: string) => replaced.some((other) => other.txid === source);
  const spent = transaction.inputs.find((input) => isReplaced(input.txid));
  if (spent)
    return `bad-txns-spends-conflicting-tx, ${txid} spends conflicting transaction ${spent.txid}`;
  const insufficient = `insufficient fee, rejecting replacement ${txid}`;
  // Those that spend one of the same coins. They are compared as objects, so `spenderOf` and
  // `conflictsOf` have to return the same ones.
  const direct = replaced.filter((other) =>
    transaction.inputs.some((input) => chain.spenderOf(input) === other),
  );
  // Multiplied crosswise, because dividing bigints drops the fraction: 299 and 250 satoshis for
  // 200 vbytes each would both come to 1 per vbyte, while 59,800 and 50,000 differ. An equal rate
  // isn't enough.
  if (direct.some((other) => feeSat * BigInt(other.vsize) <= other.feeSat * vsize))
    return `${insufficient}; new feerate ${perKilobyte(feeSat, vsize)} <= old feerate`;
  if (replaced.length > MAX_REPLACED)
    return `too many potential replacements, rejecting replacement ${txid}; too many potential replacements (${replaced.length} > ${MAX_REPLACED})`;
  // An unconfirmed coin is allowed only if one of the direct conflicts already spent it.
  const known = new Set(direct.flatMap((other) => other.inputs.map(nameOf)));
  const added = transaction.inputs.findIndex(
    (input) => chain.transaction(input.txid)!.height === null && !known.has(nameOf(input)),
  );
  if (added >= 0)
    return `replacement-adds-unconfirmed, replacement ${txid} adds unconfirmed input, idx ${added}`;
  const replacedSat = sum(replaced.map((other) => other.feeSat));
  if (feeSat < replacedSat)
    return `${insufficient}, less fees than conflicting txs; ${toBtc(feeSat)} < ${toBtc(replacedSat)}`;
  // The replacement pays for everything it removes and then for its own relay. If that was 500
  // satoshis and it has 200 vbytes, it needs 700; with 650 the extra 150 are less than 200.
  const [moreSat, neededSat] = [feeSat - replacedSat, RELAY_FEE_RATE * vsize];
  if (moreSat < neededSat)
    return `${insufficient}, not enough additional fees to relay; ${toBtc(moreSat)} < ${toBtc(neededSat)}`;
  return null;
}

/** Limits the chain of unconfirmed transactions, for this one and for those that it depends on. */
function judgeChainLength(chain: Chain, transaction: Transaction): string | null {
  // A set, since two branches can lead to the same ancestor, which must count once and be visited
  // once.
  const ancestors = new Set<KnownTransaction>();
  const visit = ({ inputs }: Transaction) => {
    for (const { txid } of inputs) {
      const source = chain.transaction(txid)!;
      // A confirmed source ends the branch, as nothing before it can be unconfirmed.
      if (source.height !== null || ancestors.has(source)) continue;
      ancestors.add(source);
      visit(source);
    }
  };
  visit(transaction);
  const limit = `[limit: ${MAX_CHAIN_LENGTH}]`;
  if (ancestors.size + 1 > MAX_CHAIN_LENGTH)
    return `too-long-mempool-chain, too many unconfirmed ancestors ${limit}`;
  // The 1 is for the new transaction. An ancestor can be full even if this branch is short,
  // because its other descendants count too.
  const full = [...ancestors].find((a) => chain.withDescendants(a).length + 1 > MAX_CHAIN_LENGTH);
  return full ? `too-long-mempool-chain, too many descendants for tx ${full.txid} ${limit}` : null;
}

/**
 * The remainder is padded to 8 digits, so 1234 satoshis become 0.00001234.
 */
const toBtc = (sat: bigint) => `${sat / 10n ** 8n}.${String(sat % 10n ** 8n).padStart(8, "0")}`;
/**
 * Rounds down, which only affects the message: 299 satoshis for 200 vbytes are shown as
 * 0.00001495.
 */
const perKilobyte = (feeSat: bigint, vsize: bigint) => `${toBtc((feeSat * 1000n) / vsize)} BTC/kvB`;
