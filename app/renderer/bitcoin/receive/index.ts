export function initReceive(): void {}
