// Gives the pages access to the Ethereum wallet outside the application, which is paired through WalletConnect.
import type { SwapAnswer } from "../../../contract/records/swap-requests.js";
import type { WcPairing, WcSessionSummary } from "../../../contract/records/wallet-connect.js";
import { createLogger } from "../logger.js";

const log = createLogger("wc-bridge");

/** Never rejects: without an answer, it reports that no wallet is connected and that none can be. */
export async function getWcSession(): Promise<WcSessionSummary> {
  try {
    return take(await zano.wcStatus(), "Wallet status unavailable");
  } catch (error) {
    log.warn("status failed:", error);
    return { connected: false, account: "", chainId: 1, onMainnet: false, configured: false };
  }
}

/** The link is for the wallet, whose answer arrives through `zano.onWcSession`. */
export async function requestPairing(): Promise<WcPairing> {
  return take(await zano.wcConnect(), "Couldn't start the connection");
}

/** Never rejects. */
export async function disconnectWc(): Promise<void> {
  try {
    take(await zano.wcDisconnect(), "Couldn't end the connection");
  } catch (error) {
    log.warn("disconnect failed:", error);
  }
}

/** Called when the page leaves its wallet. Never rejects. */
export async function endWcPairing(): Promise<void> {
  try {
    take(await zano.wcEndPairing(), "Couldn't end the connection");
  } catch (error) {
    log.warn("ending the pairing failed:", error);
  }
}

function take<Data>(answer: SwapAnswer<Data>, fallback: string): Data {
  if (answer.ok) return answer.data;
  throw Object.assign(new Error(answer.error || fallback), { code: answer.code });
}
