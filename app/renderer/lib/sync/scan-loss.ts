// Asks the user before the wallet program is stopped during a scan that it hasn't saved yet.
import { askYesOrNo } from "../ui/question.js";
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

/** Returns true right away when there is nothing to lose. */
export async function confirmScanLoss({ action, cost }: ScanLoss): Promise<boolean> {
  if (!describeCurrentSync().fragile) return true;
  return askYesOrNo({
    id: "scanLossDialog",
    title: `${action} anyway?`,
    text: "This wallet is still reading the chain and hasn't stored any of it yet.",
    consequence: cost,
    yes: `${action} anyway`,
    isDangerous: true,
  });
}
