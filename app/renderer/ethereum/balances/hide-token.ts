// Takes a token out of the account's view, or brings it back. The account keeps its tokens and their history.
import type { TokenBalance } from "../../../contract/records/ethereum.js";
import { createLogger } from "../../lib/logger.js";
import { $ } from "../../lib/ui/dom.js";
import { currentSession } from "../state.js";

const log = createLogger("ethereum");

export const hideToken = ({ address }: TokenBalance) => changeList(() => eth.hideToken(address));
export const showToken = ({ address }: TokenBalance) => changeList(() => eth.addToken(address));

async function changeList(change: () => Promise<unknown>): Promise<void> {
  const isCurrent = currentSession();
  try {
    await change();
  } catch (error) {
    return log.warn("token list:", error instanceof Error ? error.message : error);
  }
  // The button that was pressed has gone. The one beside the list stays, and can undo the change.
  if (isCurrent() && document.activeElement === document.body) $("btnAddToken").focus();
}
