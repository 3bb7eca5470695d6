// Starts the wallet program, which opens wallets once it runs.
import { probeDaemon } from "../nodes/node-probe.js";
import { isUnlocked } from "../state.js";

/** Makes sure that the program runs on the node that is set. Fails with the reason when it doesn't. */
export async function startBackend(): Promise<void> {
  const answer = await monero.start();
  if (!answer.ok) throw new Error("Unable to start monero-wallet-rpc");
}

/** While the user types the password, which the program needs only for opening a wallet. Never fails. */
export function prewarmMoneroBackend(): void {
  // A start for another node would close the wallet that is open.
  if (!isUnlocked()) void Promise.allSettled([startBackend(), probeDaemon()]);
}
