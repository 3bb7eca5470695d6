// The aliases of the open wallet's address, according to the chain.
import { ZANO_ALIAS_RE } from "../../../contract/zano-recipient.js";
import { createLogger } from "../../lib/logger.js";
import { currentSession, state } from "../state.js";
import { findWaitingName, followRegistrations } from "./earlier-registrations.js";
import { forgetShownRegistrations } from "./registration-notes.js";

const log = createLogger("alias-register");

/** Whether the chain has answered in this session. */
let isAnswered = () => false;

/**
 * False until the aliases are known, because a second one would cost as much as the first. A known one is no obstacle:
 * it may be a stranger's.
 */
export const canRegister = () => !state.isViewOnly && isAnswered() && !findWaitingName();

export async function lookUpAliases(): Promise<void> {
  const { walletAddress } = state;
  if (!walletAddress) return;
  const isCurrent = currentSession();
  const answer = await zano.getAliasByAddress(walletAddress).catch((error: unknown) => {
    log.debug("the wallet's aliases are unknown:", error);
    return null;
  });
  if (!answer?.ok || !isCurrent()) return;
  const aliases = answer.aliases.filter((name) => ZANO_ALIAS_RE.test(name));
  state.aliases = aliases;
  await followRegistrations();
  await forgetShownRegistrations(walletAddress, aliases);
  if (isCurrent()) isAnswered = isCurrent;
}
