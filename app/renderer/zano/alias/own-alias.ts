// The alias that the open wallet owns, as the chain tells it.
import { createLogger } from "../../lib/logger.js";
import { currentSession, state } from "../state.js";
import { forgetRegistrations } from "./earlier-registrations.js";

const log = createLogger("alias-register");

/** Whether the chain has been asked in this session. */
let isAnswered = () => false;

/** False as long as nobody knows: a second alias would cost as much as the first. */
export const ownsNoAlias = () => !state.myAlias && isAnswered();

/** Looks it up, unless it is known. A wallet without an alias may have got one since the last time. */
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
