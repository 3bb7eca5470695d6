// Two verdicts about a wallet program that one poll can't give, because they need a memory: has it
// stopped answering, and has its scan stopped moving? Both managed wallet programs use it.

/** Silence since the last answer before the wallet counts as unresponsive. */
const UNRESPONSIVE_MS = 60_000;
/** The same silence, before a restart is advised. */
const RECOVERY_MS = 120_000;
/** A height frozen for this long while the wallet is behind is a stall. */
const STALL_MS = 90_000;
/** How long one piece of evidence that the wallet is working vetoes the verdicts. */
const ACTIVITY_GRACE_MS = 120_000;
/** How long it may be impossible to ask anything before the wallet counts as wedged. */
const BLACKOUT_MS = 180_000;

const SYNC_HEALTH_DEFAULTS = {
  unresponsiveMs: UNRESPONSIVE_MS,
  recoveryMs: RECOVERY_MS,
  stallMs: STALL_MS,
  activityGraceMs: ACTIVITY_GRACE_MS,
  blackoutMs: BLACKOUT_MS,
};

export type SyncHealthOptions = Partial<typeof SYNC_HEALTH_DEFAULTS> & {
  /** Measures durations; it doesn't jump when the user sets the clock. */
  monotonic?: () => number;
  /** Gives the times that are shown. */
  wallclock?: () => number;
};

export interface HealthSample {
  /** This tick got any answer from the wallet. */
  rpcAnswered?: boolean;
  walletHeight?: number | null;
  /** The wallet is meaningfully behind the chain; the caller owns the threshold. */
  behind?: boolean;
  /** Evidence of work that is not a height increase. */
  activity?: boolean;
  /** The caller's proof that no call will ever be answered; given only while a restart is safe. */
  transportBroken?: boolean;
  pendingFullScan?: boolean;
  /** False when nothing could be asked at all, which is not the same as an unanswered question. */
  observable?: boolean;
}

export interface HealthVerdict {
  unresponsive: boolean;
  stalled: boolean;
  /** True only once per episode; an answer ends the episode. */
  recoveryAdvised: boolean;
  /** Null when there was never an answer. */
  silentMs: number | null;
  lastAnswerAt: number | null;
  lastHeightProgressAt: number | null;
  lastActivityAt: number | null;
}

/** Shown times are on the wall clock; every other time is monotonic. */
const EMPTY = {
  lastAnswerAt: null as number | null,
  lastHeightProgressAt: null as number | null,
  lastActivityAt: null as number | null,
  /** The last sign of work other than a rising height. */
  explicitActivity: null as number | null,
  height: null as number | null,
  /** Separate from the last answer, so that a wake can restart the countdown and keep the history. */
  silenceSince: null as number | null,
  stallSince: null as number | null,
  blackoutSince: null as number | null,
  lastSample: null as number | null,
  advised: false,
};

export function createSyncHealth(options: SyncHealthOptions = {}) {
  const { monotonic = () => performance.now(), wallclock = () => Date.now() } = options;
  const limits = { ...SYNC_HEALTH_DEFAULTS, ...options };
  let state = { ...EMPTY };

  function noteHeight(height: number, at: number): void {
    if (state.height !== null && height < state.height) {
      // The wallet has dropped blocks and reads them again.
      state.lastHeightProgressAt = null;
      state.stallSince = null;
    } else if (height > (state.height ?? 0)) {
      state.lastHeightProgressAt = at;
      state.lastActivityAt = at;
      state.stallSince = null;
    }
    state.height = height;
  }

  /** A missed poll is no evidence: it neither clears a running window nor hides a stall. */
  function isStalled(now: number, behind: boolean, heightGiven: boolean): boolean {
    if (behind && (state.height ?? 0) > 0) state.stallSince ??= now;
    else if (heightGiven) state.stallSince = null;
    return state.stallSince !== null && now - state.stallSince >= limits.stallMs;
  }

  function sample(input: HealthSample = {}): HealthVerdict {
    const { rpcAnswered, behind = false, activity, pendingFullScan, observable = true } = input;
    const transportBroken = input.transportBroken ?? false;
    const height = Number.isFinite(input.walletHeight) ? input.walletHeight! : null;
    const now = monotonic();
    const at = wallclock();
    const elapsed = Math.max(0, now - (state.lastSample ?? now));
    state.lastSample = now;

    if (rpcAnswered) {
      state.lastAnswerAt = at;
      state.silenceSince = now;
      state.advised = false;
    }
    if (observable) {
      state.blackoutSince = null;
    } else {
      // The windows are suspended, not reset.
      if (!rpcAnswered && state.silenceSince !== null) state.silenceSince += elapsed;
      if (state.stallSince !== null) state.stallSince += elapsed;
      state.blackoutSince ??= now;
    }
    if (height !== null) noteHeight(height, at);
    if (activity) {
      state.lastActivityAt = at;
      state.explicitActivity = now;
    }

    const working =
      state.explicitActivity !== null && now - state.explicitActivity <= limits.activityGraceMs;
    // A wallet that never spoke is starting up, not silent.
    const silentMs = state.silenceSince === null ? null : Math.max(0, now - state.silenceSince);
    const wedged =
      state.blackoutSince !== null &&
      now - state.blackoutSince >= limits.blackoutMs &&
      !pendingFullScan &&
      !working;
    const silentFor = (ms: number) => silentMs !== null && silentMs >= ms;
    const stalled = observable && isStalled(now, behind, height !== null) && !working;

    // The first blocks are pulled on the thread that serves calls, so silence proves nothing then.
    const fragileRestore = pendingFullScan && !((state.height ?? 0) > 0);
    const recoveryAdvised =
      !state.advised &&
      (transportBroken ||
        ((silentFor(limits.recoveryMs) || wedged) && !fragileRestore && !working));
    if (recoveryAdvised) state.advised = true;

    return {
      // Activity doesn't excuse a broken transport: a wallet at the tip of the chain still logs every new block.
      unresponsive: transportBroken || wedged || (silentFor(limits.unresponsiveMs) && !working),
      stalled,
      recoveryAdvised,
      silentMs,
      lastAnswerAt: state.lastAnswerAt,
      lastHeightProgressAt: state.lastHeightProgressAt,
      lastActivityAt: state.lastActivityAt,
    };
  }

  return {
    sample,
    /** Call it for another process, wallet or node, and for a rescan. */
    reset(): void {
      state = { ...EMPTY };
    },
    /** Time asleep is no evidence against the wallet: the countdowns start again. */
    noteResume(): void {
      const now = monotonic();
      if (state.silenceSince !== null) state.silenceSince = now;
      if (state.stallSince !== null) state.stallSince = now;
      if (state.blackoutSince !== null) state.blackoutSince = now;
      state.advised = false;
    },
  };
}
