// Runs one deposit to the stablecoin's bridge, from the page's request to its answer. The deposit doesn't
// depend on the page: it continues if that locks or is replaced by another.
import { randomUUID } from "node:crypto";
import { isNothingDeposited } from "../../../contract/nothing-deposited.js";
import { isBelowShownPayout } from "../../../contract/payout-limit.js";
import type {
  BridgeDepositAnswer,
  BridgeDepositFailure,
  BridgeDepositRequest,
  BridgeDepositStep,
  BridgeRefusal,
} from "../../../contract/records/bridge-deposit.js";
import { getConfig } from "../../config/config.js";
import { probeEndpoint } from "../../ethereum-rpc/probes.js";
import { sendToPage } from "../../window/send-to-page.js";
import { fmtAmount } from "../bridge/amounts.js";
import { stablecoinBridge } from "../bridge/registered-bridge.js";
import { toUnits } from "../deposits/amounts.js";
import { cancelled, type DepositError } from "../deposits/deposit-error.js";
import { executeDeposit } from "../deposits/execute-deposit.js";
import { prepareDeposit } from "../deposits/prepare-deposit.js";
import type { BridgeSigner } from "../deposits/signer.js";
import { CHAIN_ID } from "../deposits/tokens.js";
import { refuse, refuseAmount, refuseTarget, refuseWhileOff } from "./check-request.js";
import {
  appendBridgeDeposit,
  noteDepositHash,
  noteDepositNonce,
  noteFailedDeposit,
} from "./deposit-records.js";
import { loadEndpoints } from "./own-endpoints.js";
import { beginBridgeRun, type BridgeRun, endBridgeRun } from "./run-slot.js";

/** As many as the swap form shows. */
const PAYOUT_DECIMALS = 8;

type TellStep = (step: BridgeDepositStep) => void;

interface RunOptions {
  request: BridgeDepositRequest;
  stepChannel: "wc:step" | "eth:bridgeStep";
  /** Returns the wallet that signs, or why it can't. */
  resolveSigner: (onStep: TellStep) => Promise<BridgeSigner | BridgeRefusal>;
}

interface Deposit {
  request: BridgeDepositRequest;
  signer: BridgeSigner;
  run: BridgeRun;
  onStep: TellStep;
}

/** Never rejects. */
export async function runBridgeDeposit({
  request,
  stepChannel,
  resolveSigner,
}: RunOptions): Promise<BridgeDepositAnswer> {
  const refusal = refuseTarget(request) ?? refuseAmount(request) ?? refuseWhileOff();
  if (refusal) return refusal;
  const run = beginBridgeRun(request.runId || randomUUID());
  if (!run) {
    return refuse(
      "A bridge deposit is already in progress. Cancel it before starting another.",
      "WC_BUSY",
    );
  }
  const onStep: TellStep = (step) => {
    // The user may still approve a request that the wallet got before the run was cancelled.
    const counts = !run.signal.aborted || step.step === "depositSent";
    if (counts) sendToPage(stepChannel, { ...step, runId: run.id });
  };

  let signer: BridgeSigner | undefined;
  try {
    const resolved = await resolveSigner(onStep);
    if ("ok" in resolved) return resolved;
    signer = resolved;
    run.signal.addEventListener("abort", () => resolved.close?.());
    return await makeDeposit({ request, signer, run, onStep });
  } catch (error) {
    const failure = describeFailure(error, run);
    if (failure.code !== "CANCELLED") console.warn("[bridge] deposit failed:", failure.error);
    onStep({ step: "error", label: failure.error });
    return failure;
  } finally {
    signer?.close?.();
    endBridgeRun(run);
  }
}

async function makeDeposit({
  request,
  signer,
  run,
  onStep,
}: Deposit): Promise<BridgeDepositAnswer> {
  const { token, amount, zanoAddress, destinationAsset } = request;
  const manager = await loadEndpoints();
  if (await isPublicNodeForeign()) {
    return refuse("The bridge's Ethereum node is not on mainnet. Please contact support.");
  }
  onStep({ step: "prepare", label: "Preparing your deposit" });
  const refusal = (await refuseAddress(zanoAddress)) ?? (await refusePayout(request));
  if (refusal) return refusal;

  const prepared = prepareDeposit({
    appData: await stablecoinBridge.applicationData(),
    tokenSymbol: token,
    amount,
    ethAccount: signer.account,
    zanoAddress,
    destinationAsset,
  });
  const { uuid, depositTxHash } = await executeDeposit({
    prepared,
    manager,
    signer,
    persistUuid: async (uuid) =>
      appendBridgeDeposit({
        uuid,
        runId: run.id,
        token: prepared.token.symbol,
        amount,
        zanoAddress,
        ethAccount: signer.account,
        createdAt: Date.now(),
      }),
    noteHash: (hash) => noteDepositHash(prepared.uuid, hash),
    noteNonce: (nonce) => noteDepositNonce(prepared.uuid, nonce),
    async assertStillPaid() {
      const refusal = await refusePayout(request);
      if (refusal) throw new Error(refusal.error);
    },
    onStep,
    shouldAbort: () => run.signal.aborted,
  }).catch((error: unknown) => {
    const failure = describeFailure(error, run);
    if (isNothingDeposited(failure)) noteFailedDeposit(prepared.uuid, failure.error);
    throw error;
  });
  return { ok: true, data: { uuid, depositTxHash, account: signer.account, runId: run.id } };
}

/** Whether the bridge's node is on another chain. One that doesn't answer is no reason to hold back a good deposit. */
async function isPublicNodeForeign(): Promise<boolean> {
  const probed = await probeEndpoint(getConfig().ethRpcUrl.trim()).catch(() => null);
  return probed !== null && probed.chainId !== CHAIN_ID;
}

async function refuseAddress(zanoAddress: string): Promise<BridgeRefusal | null> {
  const verdict = await stablecoinBridge.verifyZanoAddress(zanoAddress);
  if (verdict?.valid !== false) return null;
  return refuse("The bridge rejected this wallet's Zano address.");
}

/** The price may have changed since the user agreed, and nothing asks them again. */
async function refusePayout(request: BridgeDepositRequest): Promise<BridgeRefusal | null> {
  const { token, amount, payoutAmount, destinationAsset } = request;
  const ticker = destinationAsset?.toUpperCase() === "ZANO" ? "ZANO" : "qUSD";
  const pair = { coinFrom: token, networkFrom: "ETH", coinTo: ticker, networkTo: "ZANO" };
  const verdict = await stablecoinBridge.payPreflight({ ...pair, amount: Number(amount) });
  if (!verdict.ok) return refuse(verdict.message);
  const pays = fmtAmount(verdict.estimatedOutput ?? 0, PAYOUT_DECIMALS);
  const [payout, shown] = [pays, payoutAmount].map((text) => toUnits(text, PAYOUT_DECIMALS));
  if (!isBelowShownPayout(payout!, shown!)) return null;
  return refuse(
    `The price has changed: the bridge now pays out ${pays} ${ticker}, not ${payoutAmount} ${ticker}. Nothing was deposited. Start the swap again if you agree to the new quote.`,
  );
}

/** Once the wallet has been given the deposit, its outcome must be reported, even if the run was cancelled. */
function describeFailure(thrown: unknown, run: BridgeRun): BridgeDepositFailure {
  const mayBePaid = Boolean((thrown as Partial<DepositError>).uuid);
  const error = run.signal.aborted && !mayBePaid ? cancelled() : thrown;
  const { message, code, uuid, depositTxHash } = error as Partial<DepositError>;
  return {
    ...refuse(message || String(error), code),
    ...(uuid && { uuid }),
    ...(depositTxHash && { depositTxHash }),
  };
}
