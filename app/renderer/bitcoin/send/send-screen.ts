export function initSend(): void {}
