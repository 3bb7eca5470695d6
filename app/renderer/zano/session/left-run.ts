// A scan that continued after the application was closed keeps its wallet from opening, for hours at
// worst.
import type { LeftRun } from "../../../contract/records/zano.js";
import { $, find } from "../../lib/ui/dom.js";
import { askYesOrNo } from "../../lib/ui/question.js";

const QUESTION_ID = "endLeftRunDialog";

export function initLeftRun(): void {
  $("btnEndLeftRun").addEventListener("click", () => void endLeftRun());
}

export function describeLeftRun({ height, target }: LeftRun): string {
  const remedy = "The wallet opens when that is done. Until then you can cancel and open another.";
  if (height === null) {
    return `The wallet program from last time is still working on this wallet and doesn't report its progress. ${remedy}`;
  }
  const all = target && target > height ? ` of ${target.toLocaleString("en-US")}` : "";
  return `The scan from last time is still running, at block ${height.toLocaleString("en-US")}${all}. ${remedy}`;
}

/** Closes the question along with the button: the scan may end while the user is still deciding. */
export function offerToEndLeftRun(isOffered: boolean): void {
  $("btnEndLeftRun").hidden = !isOffered;
  if (!isOffered) find<HTMLDialogElement>(QUESTION_ID)?.close();
}

async function endLeftRun(): Promise<void> {
  const isWanted = await askYesOrNo({
    id: QUESTION_ID,
    title: "End the scan?",
    text: "What it has read since the wallet was last saved will be lost. The wallet then opens and reads that part again.",
    yes: "End the scan",
    no: "Let it run",
    isDangerous: true,
  });
  if (isWanted) await zano.simplewalletEndLeftRun();
}
