/**
 * Returns at once and changes nothing, however often it is called.
 */
export function connect(): void {}
