// Starts the wallet program, which can open wallets once it is running.
import { probeDaemon } from "../nodes/node-probe.js";
import { isUnlocked } from "../state.js";

/** Makes sure that the program runs with the configured node. Throws with the reason if it doesn't. */
export async function startBackend(): Promise<void> {
  const answer = await monero.start();
  if (!answer.ok) throw new Error("Unable to start monero-wallet-rpc");
}

/** Called while the user types the password, which isn't needed to start the program. Never throws. */
export function prewarmMoneroBackend(): void {
  // If the node was changed, a start would close the open wallet.
  if (!isUnlocked()) void Promise.allSettled([startBackend(), probeDaemon()]);
}
