// Tells of payments whose sending the wallet had ended.
export function initNotices(): void {}
