// The open wallet's alias, according to the chain.
import { createLogger } from "../../lib/logger.js";
import { currentSession, state } from "../state.js";
import { forgetRegistrations } from "./earlier-registrations.js";

const log = createLogger("alias-register");

/** Whether the chain has answered in this session. */
let isAnswered = () => false;

/** False as long as it isn't known: a second alias would cost as much as the first. */
export const ownsNoAlias = () => !state.myAlias && isAnswered();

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
  isAnswered = isCurrent;
  const [alias] = answer.aliases;
  if (!alias) return;
  state.myAlias = alias;
  await forgetRegistrations(walletAddress);
}
