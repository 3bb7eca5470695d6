// What the active account holds, in the sidebar and on the account view.
export function initBalances(): void {}
