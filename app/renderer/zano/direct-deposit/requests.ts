// The page's requests for Direct Deposit. Answers are cached for the wallet that they are about, and returned
// only while the page is still on that wallet: shown with another wallet, its deposit addresses would take
// the other wallet's money.
import type {
  DirectDepositAnswer,
  DirectDepositStatus,
} from "../../../contract/records/direct-deposit.js";
import { createListeners } from "../../lib/listeners.js";
import { state } from "../state.js";
import { clearCachedDd, switchAllOff, setCachedDd } from "./cache.js";
import { type DdSwapSummary, extractSwaps } from "./swaps.js";

/** Null if the page has left the wallet meanwhile. */
type AnswerForWallet<Data> = DirectDepositAnswer<Data> | null;

/** The service no longer knows the account, or isn't there any more. */
export const NOT_FOUND = 404;
/** 0 is no answer at all; gateways return the others when the service behind them is down. */
const OUTAGES: (number | null)[] = [0, NOT_FOUND, 502, 503];

const listeners = createListeners<[isDown: boolean]>("zavar-dd");
let isDown = false;
let requests = 0;
/** The latest request that showed whether the service is up. */
let witness = 0;

export const isServiceDown = () => isDown;
export const onServiceDownChange = listeners.add;

/** Asks only the configuration, not the service. */
export async function ddStatus(zanoAddress: string): Promise<AnswerForWallet<DirectDepositStatus>> {
  const answer = await settle(zano.zavarDdStatus({ zanoAddress }));
  if (answer.ok) {
    const { enabled, proxyConfigured, account } = answer.data;
    if (proxyConfigured)
      setCachedDd(zanoAddress, { enabled: enabled && account !== null, account: account ?? {} });
    else clearCachedDd(zanoAddress);
  }
  return forWallet(zanoAddress, answer);
}

/** The partner shows the label to its operator. */
export async function ddEnable(zanoAddress: string, label: string): Promise<AnswerForWallet<void>> {
  const answer = await askService(() => zano.zavarDdEnable({ zanoAddress, label }));
  if (!answer.ok) return forWallet(zanoAddress, answer);
  setCachedDd(zanoAddress, { enabled: true, account: answer.data });
  return forWallet(zanoAddress, { ok: true, data: undefined });
}

/** Turns it off for all wallets. The addresses keep working. */
export async function ddDisable(): Promise<DirectDepositAnswer> {
  const answer = await settle(zano.zavarDdDisable());
  if (answer.ok) switchAllOff();
  return answer;
}

/** Returns the latest conversions. */
export async function ddRefresh(zanoAddress: string): Promise<AnswerForWallet<DdSwapSummary[]>> {
  const answer = await askService(() => zano.zavarDdRefresh({ zanoAddress }));
  if (!answer.ok) return forWallet(zanoAddress, answer);
  // The feature may have been turned off meanwhile.
  setCachedDd(zanoAddress, { account: answer.data });
  return forWallet(zanoAddress, { ok: true, data: extractSwaps(answer.data) });
}

/** Asks the partner to watch for a deposit. */
export function ddExpectDeposit(zanoAddress: string): Promise<DirectDepositAnswer> {
  return askService(() => zano.zavarDdExpectDeposit({ zanoAddress }));
}

/** Tells an outage from a single failure. The result is in `isServiceDown`. */
export async function ddHealth(): Promise<void> {
  const request = ++requests;
  const answer = await settle(zano.zavarDdHealth());
  noteService(request, !(answer.ok && answer.data.up));
}

function forWallet<Data>(
  zanoAddress: string,
  answer: DirectDepositAnswer<Data>,
): AnswerForWallet<Data> {
  return state.walletAddress === zanoAddress ? answer : null;
}

async function askService<Data>(
  ask: () => Promise<DirectDepositAnswer<Data>>,
): Promise<DirectDepositAnswer<Data>> {
  const request = ++requests;
  const answer = await settle(ask());
  if (answer.ok) noteService(request, false);
  else if (OUTAGES.includes(answer.status)) noteService(request, true);
  return answer;
}

function settle<Data>(
  answer: Promise<DirectDepositAnswer<Data>>,
): Promise<DirectDepositAnswer<Data>> {
  return answer.catch((error: Error) => ({ ok: false, error: error.message, status: 0 }));
}

/** A request that timed out after half a minute must not overrule a later one. */
function noteService(request: number, isDownNow: boolean): void {
  if (request < witness) return;
  witness = request;
  if (isDown === isDownNow) return;
  isDown = isDownNow;
  listeners.tell(isDown);
}
