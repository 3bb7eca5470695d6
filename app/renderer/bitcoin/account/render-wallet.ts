// All that the page shows of its wallet.
export type ConnectionPhase = "connected" | "connecting" | "reconnecting" | "offline";

/** Binds the pushes of the wallet's state. */
export function initWalletDisplay(): void {}

export function setConnectionPhase(_phase: ConnectionPhase): void {}

/** Asks for everything anew. Never fails. */
export async function renderWallet(): Promise<void> {}
