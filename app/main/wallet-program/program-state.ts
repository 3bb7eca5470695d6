// The state of a managed wallet program, which reaches the window with every change.
import type { PushChannels } from "../../contract/channels.js";
import { createPushedState } from "../wallets/pushed-state.js";

type ProgramChannel = "simplewallet:state" | "monero:state";

/** A new status is sent at once; other changes together, since a scan prints many lines a second. */
export function createProgramState<Channel extends ProgramChannel>(channel: Channel) {
  const stopped: PushChannels[ProgramChannel] = { status: "stopped" };
  return createPushedState(
    channel,
    stopped as PushChannels[Channel],
    (before, after) => before.status !== after.status,
  );
}
