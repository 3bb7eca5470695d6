// Takes a prepared deposit through its transactions. It can only be cancelled between them: what the signer
// already has can't be taken back.
import { setTimeout as delay } from "node:timers/promises";
import type {
  BridgeDepositStep,
  UnconfirmedBroadcast,
} from "../../../contract/records/bridge-deposit.js";
import { RpcError } from "../../ethereum-rpc/client.js";
import type { Endpoints } from "../../ethereum-rpc/quorum.js";
import { readFeePerGasWei } from "../fee-per-gas.js";
import { waitForApproval } from "./approval-wait.js";
import { approvalPlan, readAllowance } from "./approvals.js";
import { readChainTime } from "./chain-time.js";
import { cancelled, DepositError, type DepositErrorCode, disputed } from "./deposit-error.js";
import { GAS_FALLBACK_APPROVE, GAS_FALLBACK_DEPOSIT } from "./gas-budgets.js";
import { assertGasFunds } from "./gas-funds.js";
import { preflight } from "./preflight.js";
import type { PreparedDeposit } from "./prepare-deposit.js";
import { waitForReceipt } from "./receipt-wait.js";
import { hasSentSince, readNextNonce, type RequestedTransaction } from "./replacements.js";
import type { BridgeSigner, BridgeTransaction, SentTransaction } from "./signer.js";

const WEI_PER_ETH = 1e18;
const WOULD_FAIL =
  "Nothing was deposited: the bridge's contracts would refuse the deposit right now. Try again later.";
const MAY_FAIL =
  "Nothing was deposited: one Ethereum endpoint reports that the deposit would fail, and no other one can check that right now. Try again in a minute.";
/** How long a node may take to see an approval that is already mined. */
const NODE_LAG_LIMIT_MS = 60_000;
/** How often a refused deposit is looked for. The endpoints may see it some seconds after the wallet has sent it. */
const LOOKS_FOR_REFUSED_DEPOSIT = 3;
/**
 * The errors that settle what became of a deposit. After any other, it may still be mined, and the bridge
 * reports it.
 */
const VERDICTS: readonly DepositErrorCode[] = [
  "TX_REVERTED",
  "TX_NOT_SENT",
  "TX_UNCONFIRMED",
  "TX_REPLACED",
];

export interface DepositRun {
  prepared: PreparedDeposit;
  manager: Endpoints;
  signer: Pick<BridgeSigner, "sendTransaction" | "isRefusal" | "isUnproven" | "givenUp">;
  /** Saves the uuid to disk. Nothing is signed unless this succeeds. */
  persistUuid: (uuid: string) => Promise<void>;
  /** Saves the deposit's hash to disk, so that a failure can still be found after the run has ended. */
  noteHash?: (hash: string) => void;
  /** Saves the deposit's nonce to disk, by which another transaction is recognised that takes its place. */
  noteNonce?: (nonce: number) => void;
  /** Throws if the bridge would no longer pay for the deposit. Called after approvals, because they take time. */
  assertStillPaid?: () => Promise<void>;
  onStep?: (step: BridgeDepositStep) => void;
  /** Whether the user has cancelled. */
  shouldAbort?: () => boolean;
  /** The delay before the endpoints are asked again about something that they may not have seen yet. */
  pollMs?: number;
  /** How long to wait for each transaction to be mined. */
  receiptTimeoutMs?: number;
}

export interface DepositSent {
  uuid: string;
  depositTxHash: string;
}

/**
 * Checks the contracts, has the token approved and sends the deposit. A `DepositError` with a `uuid` means that
 * the signer was given the deposit.
 */
export async function executeDeposit(run: DepositRun): Promise<DepositSent> {
  const { prepared, manager, shouldAbort = () => false } = run;
  const { uuid, account } = prepared;
  const onStep = tellSafely(run.onStep);
  const assertGoesOn = () => {
    if (shouldAbort()) throw cancelled();
  };

  assertGoesOn();
  onStep({ step: "preflight", label: "Checking the bridge contracts" });
  await preflight(manager.request, prepared);
  await run.persistUuid(uuid);
  await approve(run, onStep, assertGoesOn);

  assertGoesOn();
  onStep({ step: "deposit", uuid, label: "Confirm the deposit in your wallet" });
  const estimate = await estimateDeposit(run, assertGoesOn);
  const { gas } = estimate;
  onStep({ step: "depositCost", gas, ...(await costOf(run, gas)) });
  const nonce = await readNextNonce(manager, account);
  assertGoesOn();
  const sent = await sendDeposit(run, estimate, nonce);
  const { hash } = sent;
  const label = "Deposit sent — crediting qUSD";
  onStep({ step: "depositSent", hash, uuid, label, ...unconfirmed(sent) });
  await followDeposit(run, { account, hash, nonce });
  return { uuid, depositTxHash: hash };
}

type TellStep = (step: BridgeDepositStep) => void;

/** The deposit can't be estimated before its allowance is on the chain, so this waits for each approval. */
async function approve(run: DepositRun, onStep: TellStep, assertGoesOn: () => void): Promise<void> {
  const { prepared, manager } = run;
  const { account, token } = prepared;
  const { symbol } = token;
  const plan = approvalPlan(await readAllowance(manager.request, prepared), prepared);
  const total = plan.length;
  // Without approvals, the wallet's own check comes before anything is paid.
  if (total > 0) await assertGasFunds(manager, account, total);
  for (const [index, amount] of plan.entries()) {
    assertGoesOn();
    const isReset = amount === 0n;
    const reset = `Reset your ${symbol} allowance (required by ${symbol})`;
    const label = isReset ? reset : `Approve ${symbol} in your wallet`;
    onStep({ step: "approve", index, total, label });
    const transaction = prepared.approveTx(amount);
    const gas = await estimateGas(run, transaction).catch(() => GAS_FALLBACK_APPROVE);
    onStep({ step: "approveCost", index, gas, ...(await costOf(run, gas)) });
    const nonce = await readNextNonce(manager, account);
    assertGoesOn();
    const sent = await handOver(run, "approval", nonce, { ...transaction, gas: hex(gas) });
    const { hash } = sent;
    const waiting = "Waiting for the approval to confirm";
    onStep({ step: "approveSent", index, total, hash, label: waiting, ...unconfirmed(sent) });
    await waitForApproval({ ...run, amount, transaction: { account, hash, nonce } });
  }
  if (total > 0) await run.assertStillPaid?.();
}

interface Estimate {
  gas: number;
  /** When the deposit was encoded, in the chain's time. */
  encodedAt: number;
  /** How far the computer's clock is behind the chain's time. */
  clockLagMs: number;
}

/**
 * Estimates the deposit's gas. A public node is many machines behind one address, and one that hasn't seen the
 * approval yet reports that the deposit fails. That only counts once the allowance is visible.
 */
async function estimateDeposit(run: DepositRun, assertGoesOn: () => void): Promise<Estimate> {
  const { prepared, manager, pollMs = 4_000 } = run;
  const clockLagMs = (await readChainTime(manager)) - Date.now();
  const giveUpAt = performance.now() + NODE_LAG_LIMIT_MS;
  let isAllowed = false;
  for (;;) {
    const encodedAt = Date.now() + clockLagMs;
    try {
      const gas = await estimateGas(run, prepared.depositTxFor(encodedAt));
      return { gas, encodedAt, clockLagMs };
    } catch (error) {
      const isRevert = error instanceof RpcError && error.isRevert;
      if (!isRevert) return { gas: GAS_FALLBACK_DEPOSIT, encodedAt, clockLagMs };
      if (isAllowed || performance.now() > giveUpAt) {
        throw new DepositError("ESTIMATE_REVERTED", error.isUnconfirmed ? MAY_FAIL : WOULD_FAIL);
      }
    }
    const allowance = await readAllowance(manager.request, prepared).catch(() => 0n);
    isAllowed = allowance >= prepared.amountUnits;
    // The next request may reach another machine than the one that showed the allowance.
    await delay(pollMs);
    assertGoesOn();
  }
}

/** Includes a margin for what changes until the transaction is mined. */
async function estimateGas(
  { manager }: DepositRun,
  transaction: BridgeTransaction,
): Promise<number> {
  const estimate = await manager.request("eth_estimateGas", [transaction]);
  return Number((BigInt(estimate as string) * 125n) / 100n);
}

async function sendDeposit(
  run: DepositRun,
  { gas, encodedAt, clockLagMs }: Estimate,
  nonce: number,
): Promise<SentTransaction> {
  const { prepared, noteHash: onSigned = () => {} } = run;
  const transaction = { ...prepared.depositTxFor(encodedAt), gas: hex(gas) };
  // The signer compares it with the computer's clock.
  const validUntil = prepared.depositValidUntil(encodedAt) - clockLagMs;
  const sent = await handOver(run, "deposit", nonce, transaction, {
    uuid: prepared.uuid,
    validUntil,
    onSigned,
  });
  onSigned(sent.hash);
  return sent;
}

/** Throws the signer's refusal, or `TX_UNCONFIRMED` if the signer may still send the transaction. */
async function handOver(
  run: DepositRun,
  what: "approval" | "deposit",
  nonce: number,
  ...asked: Parameters<BridgeSigner["sendTransaction"]>
): Promise<SentTransaction> {
  const { signer } = run;
  const { uuid } = run.prepared;
  const answer = await signer.sendTransaction(...asked).catch(async (error: Error) => {
    if (signer.isUnproven?.(error)) throw await checkRefusal(run, what, nonce, error);
    if (signer.isRefusal(error)) throw error;
    return null;
  });
  const sent = readSent(answer);
  if (sent) return sent;
  const unclear = `The wallet did not say whether it sent the ${what}.`;
  if (what === "approval") {
    throw new DepositError("TX_UNCONFIRMED", `${unclear} Nothing was deposited.`);
  }
  const advice = "It may still go through: check your history before you deposit again.";
  const error = new DepositError("TX_UNCONFIRMED", `${unclear} ${advice}`);
  throw Object.assign(error, { uuid, depositTxHash: null });
}

/** Returns the refusal itself, unless the account may have sent the transaction in spite of it. */
async function checkRefusal(
  { prepared: { account, uuid }, manager, pollMs = 4_000 }: DepositRun,
  what: "approval" | "deposit",
  nonce: number,
  refusal: Error,
): Promise<Error> {
  const hasSent = (looks: number) => hasSentSince(manager, { account, nonce }, { looks, pollMs });
  if (what === "approval") {
    // Nothing was deposited in any case, so one look is enough.
    return (await hasSent(1)) ? disputed(what, true) : refusal;
  }
  const isSeen = await hasSent(LOOKS_FOR_REFUSED_DEPOSIT);
  if (isSeen === false) return refusal;
  return Object.assign(disputed(what, isSeen), { uuid, depositTxHash: null });
}

/** Also returns when nothing is known about the deposit: the bridge reports what becomes of it. */
async function followDeposit(run: DepositRun, transaction: RequestedTransaction): Promise<void> {
  try {
    await waitForReceipt({ ...run, transaction });
  } catch (error) {
    if (!(error instanceof DepositError) || !VERDICTS.includes(error.code)) return;
    throw Object.assign(error, { uuid: run.prepared.uuid, depositTxHash: transaction.hash });
  }
}

/** Null if the answer contains no transaction hash. */
function readSent(answer: string | SentTransaction | null): SentTransaction | null {
  const sent = typeof answer === "string" ? { hash: answer } : answer;
  return sent && /^0x[0-9a-f]{64}$/i.test(sent.hash) ? sent : null;
}

function unconfirmed(sent: SentTransaction): UnconfirmedBroadcast {
  const { broadcastUnconfirmed, resendUntil, refusal } = sent;
  if (broadcastUnconfirmed !== true) return {};
  return {
    broadcastUnconfirmed,
    ...(Number.isFinite(resendUntil) && { resendUntil: resendUntil as number }),
    ...(refusal && { refusal }),
  };
}

/** Leaves the figure out while the fee is unknown: 0 would read as free. */
async function costOf({ manager }: DepositRun, gas: number): Promise<{ costEth?: number }> {
  const costEth = ((await readFeePerGasWei(manager)) * gas) / WEI_PER_ETH;
  return costEth > 0 ? { costEth } : {};
}

/** A page that has closed mustn't make a deposit look failed. */
function tellSafely(onStep: TellStep = () => {}): TellStep {
  return (step) => {
    try {
      onStep(step);
    } catch {
      // The run's result says the same.
    }
  };
}

function hex(value: number): string {
  return `0x${value.toString(16)}`;
}
