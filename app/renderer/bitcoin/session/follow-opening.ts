// Words for what the wallet does while it opens: behind some firewalls it looks for a server for a minute.
import type { BitcoinState } from "../../../bridge/records/bitcoin.js";
import { isSameWalletFile } from "../../lib/session/same-wallet-file.js";

const STEPS: Partial<Record<BitcoinState["status"], string>> = {
  opening: "Opening wallet…",
  connecting: "Looking for a server that answers…",
  scanning: "Connected. Looking for your payments…",
};

/** Answers how to stop. */
export function followOpening(walletFile: string, tell: (text: string) => void): () => void {
  tell("Checking password…");
  return bitcoin.onState((state) => {
    const step = STEPS[state.status];
    // Another wallet may still be open, and has its own news.
    if (step && isSameWalletFile(state.walletFile ?? "", walletFile)) tell(step);
  });
}
