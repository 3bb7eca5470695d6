// Switching to another chain's page, and the notes that the old page leaves in page storage for the new
// one. Each note is read once.
import type { Chain } from "../../../contract/networks.js";
import { showNotice } from "../ui/notice.js";
import { currentChain } from "./current-chain.js";
import { takeItem, writeItem } from "./page-storage.js";
import {
  announceTransition,
  coverPage,
  explainStuckPage,
  STUCK_PAGE_TITLE,
  uncoverPage,
} from "./page-veil.js";

export type WelcomeAction = "create" | "restore" | "open";

export interface SwapIntent {
  kind: "bridgeDeposit";
  /** Asset keys: the coin, a colon and the network. */
  ownAsset: string;
  counterAsset: string;
  /** The amount to send, in coin units as decimal text. */
  amount: string;
  /** The user's own Zano address. */
  payoutAddress: string;
}

const WELCOME_KEY = "qw.welcomeIntent";
const RETURN_KEY = "qw.returnChain";
const SWAP_KEY = "qw.swapIntent";
const SWAP_INTENT_TTL_MS = 5 * 60_000;

let mayLeave = () => true;

/** Sets what to ask before the wallet is closed. The switch only happens when it returns true. */
export function askBeforeSwitch(question: () => boolean): void {
  mayLeave = question;
}

/** `walletFile` becomes the chain's last-used wallet, so that its page opens on it. Never throws. */
export function switchChain(chain: Chain, walletFile?: string): Promise<void> {
  return leaveFor(chain, walletFile);
}

/** `leaveNote` isn't called when the user stays. */
async function leaveFor(chain: Chain, walletFile?: string, leaveNote?: () => void): Promise<void> {
  try {
    if (!mayLeave()) return;
    leaveNote?.();
    await coverPage();
    announceTransition();
    await zano.openChain(chain, walletFile);
  } catch (error) {
    uncoverPage();
    // Otherwise the next page to open would find them.
    for (const key of [WELCOME_KEY, RETURN_KEY, SWAP_KEY]) takeItem(key);
    tellStuck(error);
  }
}

/** Never throws. */
export async function showNetworkSelector(): Promise<void> {
  await zano.showNetworkSelector().catch(tellStuck);
}

function tellStuck(error: unknown): void {
  console.warn("[chain-switch]", error);
  showNotice({ id: "stuckPageDialog", title: STUCK_PAGE_TITLE, text: explainStuckPage(error) });
}

/** The new page starts with `action`, and its Cancel button leads back here. */
export async function switchChainWithIntent(chain: Chain, action: WelcomeAction): Promise<void> {
  const origin = currentChain();
  await leaveFor(chain, undefined, () => {
    const noted = writeItem(WELCOME_KEY, `${chain}:${action}`);
    if (noted && origin !== chain) writeItem(RETURN_KEY, `${chain}:${origin}`);
  });
}

export function consumeWelcomeIntent(chain: Chain): string {
  return consumeNote(WELCOME_KEY, chain);
}

export function consumeReturnChain(chain: Chain): Chain | "" {
  return consumeNote(RETURN_KEY, chain) as Chain | "";
}

export async function switchChainWithSwapIntent(
  chain: Chain,
  intent: SwapIntent,
  walletFile?: string,
): Promise<void> {
  await leaveFor(chain, walletFile, () => {
    writeItem(SWAP_KEY, JSON.stringify({ ...intent, chain, ts: Date.now() }));
  });
}

export function consumeSwapIntent(chain: Chain): SwapIntent | null {
  try {
    const intent = JSON.parse(takeItem(SWAP_KEY)) as SwapIntent & { chain: Chain; ts: number };
    const isFresh = Math.abs(Date.now() - Number(intent.ts)) < SWAP_INTENT_TTL_MS;
    return intent.chain === chain && isFresh ? intent : null;
  } catch {
    return null;
  }
}

function consumeNote(key: string, chain: Chain): string {
  const note = takeItem(key);
  return note.startsWith(`${chain}:`) ? note.slice(chain.length + 1) : "";
}
