// The balances of the open wallet, and all that shows them.
export { forgetHeaderSnapshot } from "./header-snapshot.js";
export { renderHeaderBalance, renderHeaderBalanceFromCache } from "./header.js";
export { describeAsset, toAmountText } from "./holdings.js";
export { formatUsd } from "./number-text.js";
export { refreshBalance } from "./refresh.js";
export { updateSendDialogBalances } from "./send-panel.js";
export { renderSidebarAccountCard } from "./sidebar-card.js";
