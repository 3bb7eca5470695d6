// The open wallet's alias, according to the chain.
import { createLogger } from "../../lib/logger.js";
import { currentSession, state } from "../state.js";
import { findWaitingName, followRegistrations } from "./earlier-registrations.js";
import { forgetEarlierRegistrations } from "./registration-notes.js";

const log = createLogger("alias-register");

/** Whether the chain has answered in this session. */
let isAnswered = () => false;

/** False as long as it isn't known whether the wallet has an alias: a second one would cost as much as the first. */
export const canRegister = () =>
  !state.isViewOnly && !state.myAlias && isAnswered() && !findWaitingName();

/** Looks up the alias unless it is known. The wallet may have got one since the last time. */
export async function getMyAlias(): Promise<void> {
  const { walletAddress, myAlias } = state;
  if (myAlias || !walletAddress) return;
  const isCurrent = currentSession();
  const answer = await zano.getAliasByAddress(walletAddress).catch((error: unknown) => {
    log.debug("the wallet's alias is unknown:", error);
    return null;
  });
  if (!answer?.ok || !isCurrent()) return;
  const [alias] = answer.aliases;
  if (alias) {
    state.myAlias = alias;
    await forgetEarlierRegistrations(walletAddress);
  } else await followRegistrations();
  if (isCurrent()) isAnswered = isCurrent;
}
