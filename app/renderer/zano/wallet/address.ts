// The address of the open wallet.
import { isSameWalletFile } from "../../lib/page/same-wallet-file.js";
import { state, currentSession, isUnlocked } from "../state.js";
import { failureText, walletRpc } from "./calls.js";

export interface AddressOptions {
  /** After the first attempt. */
  retries?: number;
  /** Before the first retry; each one waits that much longer than the one before. */
  delayMs?: number;
}

interface Lookup {
  isCurrent: () => boolean;
  address: Promise<string>;
}

let shared: Lookup | null = null;

/** The known address, or else the wallet program's answer, which all who ask meanwhile share. */
export async function showBaseAddress({
  retries = 6,
  delayMs = 250,
}: AddressOptions = {}): Promise<string> {
  if (state.walletAddress) return state.walletAddress;
  // A lookup of the wallet before would answer with that wallet's address.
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

/** Rides out the moments in which the wallet program is not ready. */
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
  if (!isCurrent()) throw new Error("The wallet was locked or changed meanwhile.");
  if (!address) throw new Error("getaddress returned no address");
  state.walletAddress = address;
  dispatchEvent(new CustomEvent("zuderud-eviduv:address-ready", { detail: { address } }));
  return address;
}

/** The program answers no call while it scans or looks for its node, which can take hours. */
async function readLoadedAddress(): Promise<string | undefined> {
  // What is pushed to the page can be a moment older.
  const program = await zano.simplewalletState().catch(() => null);
  const isOwn = isSameWalletFile(program?.walletFile ?? "", state.currentWalletFile);
  return isOwn && isUnlocked() ? program?.walletAddress : undefined;
}

async function askProgram(): Promise<string | undefined> {
  const { result } = await walletRpc<{ address?: string }>("getaddress");
  return result?.address;
}
