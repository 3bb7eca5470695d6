// The state that a wallet's engine sends to its page, always as a whole.
import type { PushChannel, PushChannels } from "../../contract/channels.js";
import type { DesktopWindow } from "../../shell/index.js";

const GATHER_MS = 200;

export function createPushedState<Channel extends PushChannel>(
  channel: Channel,
  initial: PushChannels[Channel],
  /** Changes that aren't urgent wait a moment for others, and are sent together. */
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
    /** Sets the window that receives the state from now on. */
    init: (target: DesktopWindow): void => {
      window = target;
    },
    getState: (): State => state,
    /** Replaces the record with a copy that has the changes. */
    updateState: (changes: Partial<State>) => replace({ ...state, ...changes }),
    /** Resets everything else to its value without an open wallet. */
    resetState: (changes: Partial<State> = {}) => replace({ ...initial, ...changes }),
    /** Sends the state even when nothing has changed. */
    sendNow,
  };
}
