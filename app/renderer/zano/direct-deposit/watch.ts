// Polls for new deposits, more often while the user is waiting for one.
import { $ } from "../../lib/ui/dom.js";
import { isUnlocked, state } from "../state.js";
import { getCachedDd } from "./cache.js";
import { ddExpectDeposit, ddHealth, ddRefresh, isServiceDown, NOT_FOUND } from "./requests.js";
import type { DdSwapSummary } from "./swaps.js";

const MINUTE_MS = 60_000;
const DD_POLL_MS = MINUTE_MS;
const DD_POLL_MIN_GAP_MS = 20_000;
/** The interval while the user isn't looking at Receive. */
const DD_POLL_IDLE_MS = 5 * MINUTE_MS;
/** The partner watches for about two hours after each signal. */
const DD_EXPECT_GAP_MS = 60 * MINUTE_MS;
/** A signal older than this is repeated when the user opens the view. */
const FRESH_SIGNAL_MS = 5 * MINUTE_MS;

/** When something was last done, and for which wallet. */
interface Deed {
  address: string;
  at: number;
}

const NEVER: Deed = { address: "", at: -Infinity };

/** A monotonic clock: setting the computer's time doesn't affect it. */
const now = () => performance.now();

/** `take` is called with the conversions of the wallet that the page is on. */
export function createDepositWatch(take: (swaps: DdSwapSummary[]) => void) {
  let running: { address: string; end: Promise<void> } | null = null;
  let lastPoll = NEVER;
  let lastSignal = NEVER;

  setInterval(tick, DD_POLL_MS);

  function poll(address: string, { isForced = false } = {}): Promise<void> {
    if (running?.address === address) return running.end;
    const isRecent = lastPoll.address === address && now() - lastPoll.at < DD_POLL_MIN_GAP_MS;
    if (isRecent && !isForced) return Promise.resolve();
    const own = { address, end: ask(address).finally(finish) };
    running = own;
    return own.end;

    function finish(): void {
      lastPoll = { address, at: now() };
      if (running === own) running = null;
    }
  }

  async function ask(address: string): Promise<void> {
    if (!getCachedDd(address)?.enabled) return ddHealth();
    if (lastSignal.address !== address || now() - lastSignal.at >= DD_EXPECT_GAP_MS) {
      lastSignal = { address, at: now() };
      void ddExpectDeposit(address);
    }
    const answer = await ddRefresh(address);
    if (answer?.ok) take(answer.data);
    // A service without this account converts nothing for it, however healthy it is.
    else if (answer && answer.status !== NOT_FOUND) await ddHealth();
  }

  function tick(): void {
    const { walletAddress, uiBusy } = state;
    if (uiBusy || !isUnlocked()) return;
    const isWatched = !document.hidden && $("receiveView").checkVisibility();
    // The user can't turn it on before the service is back, so keep checking for that.
    const isAwaited = isWatched && isServiceDown();
    if (!getCachedDd(walletAddress)?.enabled && !isAwaited) return;
    if (isWatched || now() - lastPoll.at >= DD_POLL_IDLE_MS) void poll(walletAddress);
  }

  /** Users who look at their addresses may be about to be paid. */
  function expectSoon(): void {
    if (now() - lastSignal.at > FRESH_SIGNAL_MS) lastSignal = NEVER;
  }

  return { poll, expectSoon };
}
