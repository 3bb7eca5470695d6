// Finds out what became of a payment whose reply was lost.

/** For whoever has opened a wallet: it may hold a payment that a crash or a lock left open. */
export function resumeSettling(): void {}
