// The engines of the networks. Starting, quitting and the password checks use only this interface. A network
// whose engine isn't loaded has no open wallet and nothing to close.
import { type Chain, CHAINS, NETWORKS } from "../../contract/networks.js";
import type { MemberWallet } from "../../contract/records/groups.js";
import type { DesktopWindow } from "../../shell/index.js";
import type { PasswordCheck } from "./encrypted-file.js";
import type { OpenWallet } from "./wallet-session.js";

export interface Engine {
  /** Names it in logs. */
  label: string;
  /** Sets the window that receives pushes; opens no wallet. */
  init(window: DesktopWindow): unknown;
  /** Checks its connections after a sleep. 0 is a nap of unknown length. */
  handleSystemResume(napMs: number): unknown;
  /**
   * Closes its wallet, and resolves when everything is saved. Without `save` it only signals the end, for a
   * process that has no time left. With `isQuit` no other wallet waits for the end. Harmless when nothing is
   * open.
   */
  close(options?: { save?: boolean; isQuit?: boolean }): unknown;
  /** Whether the wallet of a password record is still the one that the engine has open. */
  isOpen(wallet: OpenWallet): boolean;
  /** Checks whether the password opens a wallet, without changing that wallet or the one that is open. */
  checkPassword(wallet: { walletFile: string; password: string }): Promise<PasswordCheck>;
}

const loaders = new Map<Chain, () => Promise<unknown>>();
const engines = new Map<Chain, Engine>();
let initEngine: ((engine: Engine) => void) | undefined;

/** `load` imports the network's engine and registers its requests. */
export function provideNetwork(chain: Chain, load: () => Promise<unknown>): void {
  loaders.set(chain, load);
}

/** Await it before the network's page opens, which sends requests at once. */
export async function loadNetwork(chain: Chain): Promise<void> {
  await loaders.get(chain)?.();
}

export function registerEngine(chain: Chain, engine: Engine): void {
  engines.set(chain, engine);
  initEngine?.(engine);
}

/** Calls `init` for every engine: at once for those that are loaded, for others when they are. */
export function initEngines(init: (engine: Engine) => void): void {
  initEngine = init;
  engines.forEach(init);
}

/** The loaded engines, in the order of the networks. */
export function getEngines(): { chain: Chain; engine: Engine }[] {
  return CHAINS.flatMap((chain) => {
    const engine = engines.get(chain);
    return engine ? [{ chain, engine }] : [];
  });
}

/** Checks a wallet of any network, whichever page is open. Never throws. */
export async function checkWalletPassword({
  chain,
  ...wallet
}: MemberWallet): Promise<PasswordCheck> {
  try {
    await loadNetwork(chain);
    const engine = engines.get(chain);
    if (engine) return await engine.checkPassword(wallet);
    return { status: "error", error: `${NETWORKS[chain].name} wallets are not available` };
  } catch (error) {
    return { status: "error", error: (error as Error).message };
  }
}

export function isWalletOpen(wallet: OpenWallet): boolean {
  return engines.get(wallet.chain)?.isOpen(wallet) ?? false;
}

/**
 * Closes the chain's wallet without waiting: a wallet program may take half a minute to save. Never throws,
 * since an engine that can't close must not keep the user on its page.
 */
export function closeWalletOf(chain: Chain): void {
  const closing = (async () => engines.get(chain)?.close())();
  closing.catch((error) => console.warn(`[ipc] stopping ${chain} failed:`, error));
}
