// Pays a plan after checking everything that can be checked without paying.
import { markSendOutcomeUnknown, VIEW_ONLY_TEXT } from "../../../contract/error-marks.js";
import { STANDARD_ZANO_ADDRESS_RE } from "../../../contract/zano-recipient.js";
import { createLogger } from "../../lib/logger.js";
import { keepUntilListed, payRecorded } from "../../lib/send/send-attempts.js";
import { SESSION_ENDED_TEXT } from "../../lib/send/send-flow.js";
import { FEE_ATOMIC, MIXIN } from "../constants.js";
import { recordSentRecipient } from "../history/tx-recipients.js";
import { setTxNote } from "../notes/own-notes.js";
import { state } from "../state.js";
import { refreshBalance } from "../wallet/balances/refresh.js";
import { walletRpc } from "../wallet/calls.js";
import { checkFunds } from "./funds.js";
import {
  checkOwnPayment,
  confirmSendText,
  repeatWarningFor,
  toAttempt,
  type SendPlan,
} from "./plan.js";
import { INVALID_ADDRESS_TEXT, SendRefusal } from "./refusals.js";

const log = createLogger("send");

interface TransferResult {
  tx_details?: { id?: string };
  tx_hash?: string;
  /** Filled if the wallet lacks the key to sign the payment. */
  tx_unsigned_hex?: string;
}

/**
 * Returns the transaction's id. Throws a `SendRefusal`, the wallet's own refusal, or an error that is marked if
 * the payment may have gone out.
 */
export async function send(plan: SendPlan, sessionEnded: () => boolean): Promise<string> {
  const unseenWarning = plan.repeatWarning ? "" : repeatWarningFor(plan);
  if (unseenWarning) throw new SendRefusal(unseenWarning);

  const checkSession = () => {
    if (sessionEnded() || state.currentWalletFile !== plan.walletFile) {
      throw new SendRefusal(SESSION_ENDED_TEXT);
    }
  };
  // A silent node blocks every call to the wallet program.
  await zano.walletCheckNode();
  await checkRecipient(plan, checkSession);
  checkFunds(plan);
  log.info("sending", confirmSendText(plan).amount, "to", plan.toRaw);
  const txId = await payRecorded(toAttempt(plan), () => transfer(plan, checkSession));
  log.info("send ok, txId:", txId);
  keepUntilListed(toAttempt(plan), txId);

  await keepRecord(plan, txId);
  refreshBalance().catch(() => {});
  return txId;
}

async function checkRecipient(
  { toRaw, assetId }: SendPlan,
  checkSession: () => void,
): Promise<void> {
  const own = await askWallet("getaddress", {}, "address");
  const split = { integrated_address: toRaw };
  const standard = await askWallet("split_integrated_address", split, "standard_address");
  // Checked first: no answer from a locked wallet doesn't mean that the address is wrong.
  checkSession();
  if (!standard && !STANDARD_ZANO_ADDRESS_RE.test(toRaw)) {
    throw new SendRefusal(INVALID_ADDRESS_TEXT);
  }
  if ((standard || toRaw) === own) checkOwnPayment(assetId);
}

/** Returns "" if the wallet can't tell. */
async function askWallet(method: string, params: object, field: string): Promise<string> {
  const reply = await walletRpc<Record<string, string>>(method, params).catch(() => null);
  return reply?.result?.[field] ?? "";
}

/** Returns the transaction's id. */
async function transfer(plan: SendPlan, lastCheck: () => void): Promise<string> {
  const { toRaw: address, amountAtomic, assetId, comment } = plan;
  const params = {
    destinations: [{ address, amount: String(amountAtomic), asset_id: assetId }],
    fee: String(FEE_ATOMIC),
    mixin: MIXIN,
    hide_receiver: true,
    push_payer: false,
    ...(comment && { comment }),
  };
  const { result } = await walletRpc<TransferResult>("transfer", params, { lastCheck });
  if (result?.tx_unsigned_hex) throw new SendRefusal(VIEW_ONLY_TEXT);
  const txId = result?.tx_details?.id || result?.tx_hash;
  if (txId) return txId;
  const message = "The wallet answered the transfer without a transaction id.";
  throw new Error(markSendOutcomeUnknown(message));
}

/** The payment has gone out, so a failure here is only logged. */
async function keepRecord(plan: SendPlan, txId: string): Promise<void> {
  const { toRaw, aliasLabel, note, walletFile, plannedAt } = plan;
  const steps: Record<string, () => Promise<void>> = {
    "remember the recipient": () =>
      recordSentRecipient(txId, { address: toRaw, alias: aliasLabel }, plannedAt),
    "save the note": () => setTxNote(txId, note, walletFile),
  };
  for (const [name, step] of Object.entries(steps)) {
    try {
      await step();
    } catch (error) {
      log.warn(`after send: could not ${name}:`, (error as Error).message);
    }
  }
}
