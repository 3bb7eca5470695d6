// The engines of the networks: what starts, quits and guards the application sees of each only this. A
// network whose engine isn't loaded has no open wallet and nothing to close.
import { type Chain, CHAINS, NETWORKS } from "../../contract/networks.js";
import type { MemberWallet } from "../../contract/records/groups.js";
import type { DesktopWindow } from "../../shell/index.js";
import type { PasswordCheck } from "./encrypted-file.js";
import type { OpenWallet } from "./wallet-session.js";

export interface Engine {
  /** Names it in logs. */
  label: string;
  /** Binds the window that pushes go to; opens no wallet. */
  init(window: DesktopWindow): unknown;
  /** Checks its connections after a sleep. 0 is a nap of unknown length. */
  handleSystemResume(napMs: number): unknown;
  /**
   * Closes its wallet, and settles when all is saved. Without `save` it only gives the sign to end, for
   * a process that has no time left. With `isQuit` no other wallet waits for the end. Harmless where nothing is
   * open.
   */
  close(options?: { save?: boolean; isQuit?: boolean }): unknown;
  /** Whether the wallet of a password record is still the one that the engine holds. */
  isOpen(wallet: OpenWallet): boolean;
  /** Whether the password opens a wallet, which stays as it is, like the one that is open. */
  checkPassword(wallet: { walletFile: string; password: string }): Promise<PasswordCheck>;
}

const loaders = new Map<Chain, () => Promise<unknown>>();
const engines = new Map<Chain, Engine>();
let initEngine: ((engine: Engine) => void) | undefined;

/** `load` brings the network's engine and registers its requests. */
export function provideNetwork(chain: Chain, load: () => Promise<unknown>): void {
  loaders.set(chain, load);
}

/** To be awaited before the network's page opens, which sends requests at once. */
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

/** Those that are loaded, in the order of the networks. */
export function getEngines(): { chain: Chain; engine: Engine }[] {
  return CHAINS.flatMap((chain) => {
    const engine = engines.get(chain);
    return engine ? [{ chain, engine }] : [];
  });
}

/** For a wallet of any network, whichever page is open. Never fails. */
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
 * Closes the chain's wallet without waiting: a wallet program may save for half a minute. Never fails,
 * since an engine that can't close must not keep the user on its page.
 */
export function closeWalletOf(chain: Chain): void {
  const closing = (async () => engines.get(chain)?.close())();
  closing.catch((error) => console.warn(`[ipc] stopping ${chain} failed:`, error));
}
