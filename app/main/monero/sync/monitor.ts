// Keeps the state record true while the wallet program runs.

/** Of a program that has just become ready. */
export function startSyncMonitor(_program: { instance: number }): void {}

/** When the program is asked to stop, and when it has ended. */
export function stopSyncMonitor(): void {}
