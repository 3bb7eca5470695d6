// The record of a wallet's engine for its page, which is sent whole after every change.
import type { PushChannel, PushChannels } from "../../bridge/channels.js";
import type { DesktopWindow } from "../../shell/index.js";

export function createPushedState<Channel extends PushChannel>(
  channel: Channel,
  initial: PushChannels[Channel],
) {
  type State = PushChannels[Channel];
  let window: DesktopWindow | undefined;
  let state: State = initial;

  function push(next: State): void {
    state = next;
    if (!window || window.isDestroyed()) return;
    try {
      window.send(channel, state);
    } catch {
      // The page asks for the record when it loads.
    }
  }

  return {
    /** Names the window that is told from now on. */
    init: (target: DesktopWindow): void => {
      window = target;
    },
    getState: (): State => state,
    /** Replaces the record with a copy that has the changes. */
    updateState: (changes: Partial<State>) => push({ ...state, ...changes }),
    /** Everything that isn't given goes back to how it is with no wallet open. */
    resetState: (changes: Partial<State> = {}) => push({ ...initial, ...changes }),
  };
}
