// The new scan of the chain that the user can start in Settings.
import type { ComponentChildren } from "preact";
import { confirmWithPassword } from "../session/password-confirm.js";
import { describeCurrentSync } from "../sync/sync-details.js";
import { Dialog } from "../ui/dialog.js";
import { $, setText, showLine, submitOnEnter } from "../ui/dom.js";

export interface RescanRequest {
  walletFile: string;
  password: string;
  /** Shows the scan's progress. */
  say: (progress: string) => void;
}

export interface RescanDialogOptions {
  /** The password of the page's session, or null while the page is locked. */
  getPassword: () => string | null;
  getWalletFile: () => string;
  /** Called before the dialog opens. */
  prepare?: () => void;
  /** Returns what is wrong with the page's own fields in the dialog, or "". */
  checkFields?: () => string;
  /** Returns the error message, or "". The dialog stays open until then. */
  rescan: (request: RescanRequest) => Promise<string>;
}

const getDialog = () => $<HTMLDialogElement>("rescanDialog");
const showProblem = (text: string) => showLine("rescanProblem", text);

interface RescanDialogProps {
  /** Where the scan begins, after "from". */
  start: string;
  /** What the user has to do without until the scan has ended. */
  cost: string;
  /** The page's own fields. */
  children?: ComponentChildren;
}

export function RescanDialog({ start, cost, children }: RescanDialogProps) {
  return (
    <Dialog
      id="rescanDialog"
      title="Rescan wallet"
      text={`Zuderud Eviduv will re-read the blockchain from ${start} and rebuild the wallet’s transaction list. Use this if a restored wallet is missing funds or transactions.`}
      actions={
        <>
          <button id="btnRescanCancel" class="button">
            Cancel
          </button>
          <button id="btnConfirmRescan" class="button primary" type="button">
            Rescan wallet
          </button>
        </>
      }
    >
      {children}
      <p class="hint">
        Your seed phrase, keys and coins are not affected — only the local copy of your history is
        rebuilt. {cost}
      </p>
      <p id="rescanScanLoss" class="notice" hidden>
        This wallet is still reading the chain. A rescan starts that scan from the beginning.
      </p>
      <p id="rescanProgressRow" class="progressLine" hidden>
        <span class="spinner" />
        <span id="rescanProgressText" />
      </p>
      <p id="rescanProblem" class="error" role="alert" hidden />
    </Dialog>
  );
}

export function initRescanDialog(options: RescanDialogOptions): void {
  submitOnEnter(getDialog());
  $("btnSettingsRescanWallet").addEventListener("click", () => {
    if (!options.getPassword()) return;
    options.prepare?.();
    openDialog();
  });
  $("btnConfirmRescan").addEventListener("click", () => void confirmRescan(options));
}

function openDialog(): void {
  $("rescanScanLoss").hidden = describeCurrentSync().pct === null;
  showProblem("");
  setRunning(false);
  getDialog().showModal();
}

async function confirmRescan(options: RescanDialogOptions): Promise<void> {
  const { getPassword, getWalletFile, rescan } = options;
  const walletFile = getWalletFile();
  const password = getPassword();
  if (!password) return;
  const fault = options.checkFields?.() ?? "";
  showProblem(fault);
  if (fault) return;
  const isConfirmed = await confirmWithPassword({
    getPassword,
    getWalletFile,
    force: true,
    title: "Rescan wallet",
    hint: "Enter your wallet password to start the rescan.",
  });
  if (!isConfirmed) return;
  setRunning(true);
  const problem = await rescan({ walletFile, password, say }).finally(() => setRunning(false));
  if (!problem) return getDialog().close();
  showProblem(problem);
}

/** The scan can't be interrupted once it has begun, so the dialog stays until it has ended. */
function setRunning(isRunning: boolean): void {
  getDialog().closedBy = isRunning ? "none" : "closerequest";
  $("rescanProgressRow").hidden = !isRunning;
  for (const control of getDialog().querySelectorAll<HTMLInputElement>("input, button")) {
    control.disabled = isRunning;
  }
}

function say(progress: string): void {
  setText($("rescanProgressText"), progress);
}
