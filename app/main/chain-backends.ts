// What the handlers that belong to no chain need of each chain's engine. An engine's request file
// fills its place when it loads; a chain without an engine has no open wallet and nothing to stop.
import type { Chain } from "../bridge/records/application.js";
import type { OpenWallet } from "./wallet-session.js";

export interface ChainBackend {
  /** Whether the wallet of a password record is still the one that the engine holds. */
  isOpen(wallet: OpenWallet): boolean;
  /** What ends when the application leaves the chain or restarts, in this order. */
  stop: (() => unknown)[];
}

const backends = new Map<Chain, ChainBackend>();

export function setChainBackend(chain: Chain, backend: ChainBackend): void {
  backends.set(chain, backend);
}

export function isWalletOpen(wallet: OpenWallet): boolean {
  return backends.get(wallet.chain)?.isOpen(wallet) ?? false;
}

/**
 * Asks everything of the chain to stop, without waiting: a wallet program may save for half a minute.
 * Never fails, since a part that can't be stopped must not keep the others running, nor the user here.
 */
export function stopChain(chain: Chain): void {
  for (const stop of backends.get(chain)?.stop ?? []) {
    const stopping = (async () => stop())();
    stopping.catch((error) => console.warn(`[ipc] stopping ${chain} failed:`, error));
  }
}
