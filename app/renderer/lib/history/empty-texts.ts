/** What a history without rows says. An owner who finds nothing there must not think that all is lost. */
export const EMPTY_TEXTS = {
  none: "No transactions yet.",
  unread: "This wallet has not been fully read yet. Its transactions will appear here.",
  offline:
    "This wallet has no connection, so its transactions can't be read yet. Check your internet connection.",
};
