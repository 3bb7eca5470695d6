// Gives an account of the open wallet another name.
import type { AccountEntry } from "../../../bridge/records/ethereum.js";
import { $, setText, submitOnEnter } from "../../lib/ui/dom.js";
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { accountDisplayLabel } from "../account-label.js";

const getDialog = () => $<HTMLDialogElement>("accountLabelDialog");
const getField = () => $<HTMLInputElement>("accountLabelInput");

let renamedIndex = 0;

export function initAccountLabelDialog(): void {
  submitOnEnter(getDialog());
  $("btnAccountLabelOk").addEventListener("click", () => {
    void runSingleFlight("rename-account", rename, { buttonId: "btnAccountLabelOk" });
  });
}

export function openAccountLabelDialog(account: AccountEntry): void {
  renamedIndex = account.index;
  showProblem("");
  getField().value = accountDisplayLabel(account);
  getDialog().showModal();
  getField().select();
}

/** The list follows the engine's report of the change. */
async function rename(): Promise<void> {
  const closed = new AbortController();
  getDialog().addEventListener("close", () => closed.abort(), { once: true });
  showProblem("");
  try {
    await eth.renameAccount(renamedIndex, getField().value);
    // Another account may have the dialog by now.
    if (!closed.signal.aborted) getDialog().close();
  } catch (error) {
    if (!closed.signal.aborted) showProblem((error as Error).message);
  }
}

function showProblem(text: string): void {
  setText($("accountLabelError"), text);
  $("accountLabelError").hidden = !text;
}
