// What users should know before they rely on a change of a group.

/** For a wallet whose own password is a master password. */
export const STILL_OPENED =
  "Whoever knows it can still open this wallet. To shut them out, send the money to a new wallet.";

/** For a wallet whose file is missing. The group has the only copy of its password. */
export const RENAMED_ADVICE =
  "Renamed it? First open it under its new name with the master password.";
