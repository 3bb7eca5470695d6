// Asks the user before the wallet program is stopped during a scan that it hasn't saved yet.
import { askYesOrNo } from "../ui/question.js";
import { doesClosingLoseScan } from "./scan-banner.js";
import { describeCurrentSync } from "./sync-details.js";

export interface ScanLoss {
  /** What the user is about to do, worded as a button's label, such as "Switch". */
  action: string;
  /** What it does to the scan. */
  cost: string;
}

export const NODE_CHANGE: ScanLoss = {
  action: "Switch",
  cost: "Switching nodes restarts the wallet, which would start that scan from the beginning.",
};

/** A restart of the application. */
export const RESTART: ScanLoss = {
  action: "Restart",
  cost: "A restart stops the wallet, which would start that scan from the beginning next time.",
};

/** Returns true right away when there is nothing to lose. */
export async function confirmScanLoss(loss: ScanLoss): Promise<boolean> {
  if (!describeCurrentSync().fragile) return true;
  if (loss === RESTART && !doesClosingLoseScan()) return true;
  const { action, cost } = loss;
  return askYesOrNo({
    id: "scanLossDialog",
    title: `${action} anyway?`,
    text: "This wallet is still reading the chain and hasn't stored any of it yet.",
    consequence: cost,
    yes: `${action} anyway`,
    isDangerous: true,
  });
}
