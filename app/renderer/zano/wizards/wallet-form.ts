// What the forms for new and restored wallets have in common: a name, a location for the wallet file, a
// password, and a progress log.
import { NETWORKS } from "../../../contract/networks.js";
import { joinNewWalletToGroup, mountGroupJoinField } from "../../lib/groups/join-field.js";
import { toWalletName } from "../../lib/page/wallet-name.js";
import { validatePasswords } from "../../lib/session/wallet-wizards.js";
import { $, appendLog, setText, submitOnEnter } from "../../lib/ui/dom.js";
import { resolveExePath, suggestWalletPath } from "../backend/program.js";
import { forgetReadHeight } from "../backend/read-height.js";
import { mayCloseWallet } from "../session/close-question.js";
import { teardownWalletSession } from "../session/lock.js";
import { checkProgram } from "../session/missing-program.js";
import { secretForms } from "../session/secret-forms.js";
import { currentSession } from "../state.js";
import { onViewShown, setUiBusy, switchView } from "../views.js";
import { forgetSidebarFigures } from "../wallet/balances/sidebar-card.js";

interface WalletFormOptions {
  view: "addWallet" | "restoreWallet";
  /** The proposed file name while the wallet has no name that a file can have. */
  fileName: string;
  locationButtonId: string;
}

interface Room {
  /** A path for the new wallet where no file exists yet. */
  walletFile: string;
  /** Call this after every wait: it throws once the page is on another wallet. */
  checkPage: () => void;
  /** Adds the finished wallet to the group that the form names. */
  joinGroup: (password: string) => Promise<void>;
}

export type WalletForm = ReturnType<typeof createWalletForm>;

export function createWalletForm({ view, fileName, locationButtonId }: WalletFormOptions) {
  const log = $(`${view}Log`);
  const groupField = mountGroupJoinField({ form: view, view, onViewShown, secretForms });
  const field = (part: string) => $<HTMLInputElement>(`${view}${part}`);
  const readName = () => field("Name").value.trim();
  let walletFile = "";
  let isChosenByHand = false;
  /** Counts the requests for a free path, because only the latest answer counts. */
  let questions = 0;

  function tell(line: string, { isProblem = false } = {}): void {
    log.classList.toggle("error", isProblem);
    appendLog(log, line);
    // The log is below the form, which may fill the window.
    if (isProblem) log.scrollIntoView({ block: "nearest" });
  }

  function refuse(problem: string): null {
    tell(problem, { isProblem: true });
    return null;
  }

  function setWalletFile(path: string): void {
    walletFile = path;
    setText($(`${view}PathHint`), path || "Choose a location…");
  }

  async function proposeFile(name: string): Promise<void> {
    const question = ++questions;
    const path = await suggestWalletPath(name);
    if (path && question === questions) setWalletFile(path);
  }

  async function chooseLocation(): Promise<void> {
    const path = await zano.saveWalletDialog().catch((error: Error) => refuse(error.message));
    if (!path) return;
    questions += 1;
    isChosenByHand = true;
    setWalletFile(path);
  }

  function clear(): void {
    log.replaceChildren();
    field("Name").value = "";
    secretForms.clear(view);
  }

  field("Name").addEventListener("input", () => {
    if (isChosenByHand) return;
    const name = toWalletName(readName());
    void proposeFile(name ? name + NETWORKS.zano.walletFileEnding : fileName);
  });
  $(locationButtonId).addEventListener("click", () => void chooseLocation());
  submitOnEnter($(`${view}View`));

  return {
    tell,
    clear,

    async open(): Promise<void> {
      clear();
      isChosenByHand = false;
      setWalletFile("");
      switchView(view);
      field("Name").focus();
      await proposeFile(fileName);
    },

    /** For a password whose own line already says what is wrong with it. */
    returnToPassword(): void {
      log.replaceChildren();
      field("Password").focus();
    },

    /** Returns the name and password, or null after showing what is wrong with the form. */
    read(ownProblem = ""): { name: string; password: string } | null {
      log.replaceChildren();
      const name = readName();
      const password = field("Password").value;
      const problem = name ? ownProblem : "Enter a wallet name.";
      if (problem) return refuse(problem);
      if (!validatePasswords(password, field("Password2").value, refuse)) return null;
      return walletFile ? { name, password } : refuse("Select wallet location first.");
    },

    /** Runs the form's action while the page is busy, and shows any error. */
    async run(reason: string, action: () => Promise<void>): Promise<void> {
      if (!mayCloseWallet()) return;
      setUiBusy(true, reason);
      try {
        await action();
      } catch (error) {
        tell((error as Error).message, { isProblem: true });
      } finally {
        setUiBusy(false);
      }
    },

    /** Closes the open wallet, unless the group that the form names can't be unlocked. */
    async makeRoom(): Promise<Room> {
      const isSameWallet = currentSession();
      const group = await groupField.prepare();
      if (!isSameWallet()) throw new Error("The page was locked before the wallet was created.");
      const closing = teardownWalletSession();
      const isCurrent = currentSession();
      await closing;
      const { resolved } = await resolveExePath();
      tell(`simplewallet: ${resolved ?? "(not found)"}`);
      if (!resolved) {
        // This shows the button for choosing the program.
        await checkProgram();
        throw new Error(
          "Zano's wallet program was not found. Choose it at the top of this form, then try again.",
        );
      }
      const freeFile = await zano.suggestNewWalletPath(walletFile);
      if (freeFile !== walletFile) {
        tell(`File already exists, using: ${freeFile}`);
        setWalletFile(freeFile);
      }
      function checkPage(): void {
        if (isCurrent()) return;
        throw new Error(
          `Another wallet was opened in the meantime. If the new one was finished, it is in your list of wallets: ${freeFile}`,
        );
      }
      checkPage();
      forgetReadHeight(freeFile);
      forgetSidebarFigures();
      return {
        walletFile: freeFile,
        checkPage,
        joinGroup: (password) =>
          joinNewWalletToGroup(group, { chain: "zano", walletFile: freeFile, password }, tell),
      };
    },
  };
}
