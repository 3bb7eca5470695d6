// The record of a wallet's engine for its page, which is sent whole after every change.
import type { PushChannel, PushChannels } from "../../contract/channels.js";
import type { DesktopWindow } from "../../shell/index.js";

const GATHER_MS = 200;

export function createPushedState<Channel extends PushChannel>(
  channel: Channel,
  initial: PushChannels[Channel],
  /** Other changes wait a moment for those that follow, and are sent together. */
  isUrgent: (before: PushChannels[Channel], after: PushChannels[Channel]) => boolean = () => true,
) {
  type State = PushChannels[Channel];
  let window: DesktopWindow | undefined;
  let state: State = initial;
  let pendingSend: NodeJS.Timeout | undefined;

  function sendNow(): void {
    clearTimeout(pendingSend);
    pendingSend = undefined;
    if (!window || window.isDestroyed()) return;
    try {
      window.send(channel, state);
    } catch {
      // The page asks for the record when it loads.
    }
  }

  function replace(next: State): void {
    const before = state;
    state = next;
    if (isUrgent(before, next)) sendNow();
    else pendingSend ??= setTimeout(sendNow, GATHER_MS).unref();
  }

  return {
    /** Names the window that is told from now on. */
    init: (target: DesktopWindow): void => {
      window = target;
    },
    getState: (): State => state,
    /** Replaces the record with a copy that has the changes. */
    updateState: (changes: Partial<State>) => replace({ ...state, ...changes }),
    /** Everything that isn't given goes back to how it is with no wallet open. */
    resetState: (changes: Partial<State> = {}) => replace({ ...initial, ...changes }),
    /** Also when nothing has changed. */
    sendNow,
  };
}
