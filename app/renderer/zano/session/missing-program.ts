// Without Zano's wallet program, no wallet can be opened or created, and a user without a wallet can't
// reach Settings.
import { runSingleFlight } from "../../lib/ui/single-flight.js";
import { locateSimplewallet, resolveExePath } from "../backend/program.js";
import { onViewShown, type ZanoView } from "../views.js";

const VIEWS_WITH_NOTICE: ZanoView[] = ["welcome", "addWallet", "restoreWallet"];

const findNotices = () => document.querySelectorAll<HTMLElement>(".missingProgram");

/** Shows any problem with the wallet program, and returns whether it can be used. */
export async function checkProgram(): Promise<boolean> {
  const problem = await findProblem();
  paint(problem);
  return !problem;
}

export function initMissingProgram(): void {
  for (const notice of findNotices()) {
    notice.querySelector("button")!.addEventListener("click", () => {
      void runSingleFlight("choose-program", () => chooseProgram(notice));
    });
  }
  onViewShown((view) => {
    if (VIEWS_WITH_NOTICE.includes(view)) void checkProgram();
  });
}

async function findProblem(): Promise<string> {
  try {
    const program = await resolveExePath();
    if (program.resolved !== null) return "";
    return `Zano's wallet program, simplewallet, was not found. Without it, no Zano wallet can be opened or created. ${program.advice} Download it from zano.org into that folder, then choose it here.`;
  } catch (error) {
    // The program is blocked, too old, or made for another system.
    return (error as Error).message;
  }
}

function paint(problem: string): void {
  for (const notice of findNotices()) {
    notice.hidden = !problem;
    notice.querySelector("p")!.textContent = problem;
  }
}

async function chooseProgram(notice: HTMLElement): Promise<void> {
  const refusal = await locateSimplewallet().then(
    () => "",
    (error: Error) => error.message,
  );
  if (refusal) return paint(`${await findProblem()} ${refusal}`);
  if (!(await checkProgram())) return;
  // The button that had the focus is gone.
  notice.closest("section, #unlockCard")!.querySelector<HTMLElement>("input, .row")!.focus();
}
