export interface WalletStateEvent {
  status: string;
}
export type WalletStateListener = (event: WalletStateEvent) => unknown;

/** Tells plug-ins when the Zano wallet program starts and stops. */
export function createWalletStateBus() {
  const listeners = new Map<string, Set<WalletStateListener>>([
    ["running", new Set()],
    ["stopped", new Set()],
  ]);
  let lastStatus: string | undefined;

  /** Returns a function that removes the listener. */
  function on(event: string, listener: WalletStateListener): () => void {
    const set = listeners.get(event);
    if (!set) throw new Error(`unknown bus event: ${event}`);
    if (typeof listener !== "function") throw new Error("listener must be a function");
    set.add(listener);
    return () => void set.delete(listener);
  }

  function broadcast(status: string): void {
    const set = listeners.get(status);
    if (!set || status === lastStatus) return;
    lastStatus = status;
    for (const listener of set) {
      // Called later, so that no plug-in runs in the middle of the backend's change of state.
      Promise.resolve({ status })
        .then(listener)
        .catch((error) => {
          console.error(`[plugin:loader] bus listener for "${status}" threw:`, error);
        });
    }
  }

  function clear(): void {
    for (const set of listeners.values()) set.clear();
    lastStatus = undefined;
  }

  return { on, broadcast, clear };
}
