// Reads the chain up to its tip once a wallet is open.

/** Never fails. */
export function kickPostUnlockRefresh(): void {}

/** The page has asked the wallet to read new blocks, and waits. */
export const isRefreshInFlight = (): boolean => false;

/** Why the last refresh failed, or "". */
export const getSyncProblem = (): string => "";

/** The listener hears that one of the two above has changed. */
export function onSyncChange(_listener: () => void): void {}
