/** Shown for a new offer or order whose time is already over. */
export const EXPIRED_ON_ARRIVAL_TEXT =
  "This swap had already expired when it arrived, so this computer's clock seems to be ahead. Correct the date and time in your system's settings.";
