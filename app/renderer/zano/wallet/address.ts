// The open wallet's address.
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import { state, currentSession, isUnlocked } from "../state.js";
import { failureText, walletRpc } from "./calls.js";

export interface AddressOptions {
  /** The number of attempts after the first one. */
  retries?: number;
  /** The wait before the first retry. Each further wait is longer by the same amount. */
  delayMs?: number;
}

interface Lookup {
  isCurrent: () => boolean;
  address: Promise<string>;
}

let shared: Lookup | null = null;

/** Returns the known address, or asks the wallet program. Concurrent callers share a request. */
export async function showBaseAddress({
  retries = 6,
  delayMs = 250,
}: AddressOptions = {}): Promise<string> {
  if (state.walletAddress) return state.walletAddress;
  // A request for the previous wallet would return that wallet's address.
  if (shared?.isCurrent()) return shared.address;
  const isCurrent = currentSession();
  const lookup = { isCurrent, address: lookUp(isCurrent, retries, delayMs) };
  shared = lookup;
  try {
    return await lookup.address;
  } finally {
    if (shared === lookup) shared = null;
  }
}

/** Retries while the wallet program isn't ready. */
async function lookUp(isCurrent: () => boolean, retries: number, delayMs: number): Promise<string> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await askAddress(isCurrent);
    } catch (error) {
      const isPassing = /backend is not running|returned no address/i.test(failureText(error));
      if (!isPassing || attempt >= retries || !isCurrent()) throw error;
    }
    await new Promise((resolve) => setTimeout(resolve, delayMs * (attempt + 1)));
  }
}

async function askAddress(isCurrent: () => boolean): Promise<string> {
  const address = (await readLoadedAddress()) ?? (await askProgram());
  if (!isCurrent()) throw new Error("The wallet was locked or changed in the meantime.");
  if (!address) throw new Error("getaddress returned no address");
  state.walletAddress = address;
  dispatchEvent(new CustomEvent("zuderud-eviduv:address-ready", { detail: { address } }));
  return address;
}

/** Known as soon as the wallet is open, while a call would interrupt its scan. */
async function readLoadedAddress(): Promise<string | undefined> {
  // The state that was pushed to the page may be slightly out of date.
  const program = await zano.simplewalletState().catch(() => null);
  const isOwn = isSameWalletFile(program?.walletFile ?? "", state.currentWalletFile);
  return isOwn && isUnlocked() ? program?.walletAddress : undefined;
}

async function askProgram(): Promise<string | undefined> {
  const { result } = await walletRpc<{ address?: string }>("getaddress");
  return result?.address;
}
