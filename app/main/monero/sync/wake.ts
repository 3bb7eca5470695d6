// Sleep is a usual way in which the wallet program dies unnoticed.

/** `napMs` is 0 when nobody saw the machine fall asleep. */
export function handleSystemResume(_napMs: number): void {}
