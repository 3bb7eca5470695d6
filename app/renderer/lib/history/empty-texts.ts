/** Shown in an empty history. Owners who find nothing there must not think that everything is lost. */
export const EMPTY_TEXTS = {
  none: "No transactions yet.",
  unread: "This wallet hasn't been read completely yet. Its transactions will appear here.",
  offline:
    "This wallet has no connection to its network, so its transactions can't be read yet. Check your internet connection, and your VPN if you use one.",
};
