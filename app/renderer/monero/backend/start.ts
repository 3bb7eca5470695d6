// Starts the wallet program, which opens wallets once it runs.

/** Fails with the reason when there is no program afterwards. */
export async function startBackend(): Promise<void> {
  await monero.start();
}

/** While the user types the password. Never fails. */
export function prewarmMoneroBackend(): void {}
