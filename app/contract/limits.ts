// Limits that the pages offer and the main process checks, so that neither accepts what the other refuses. Lengths are
// in UTF-16 units, as a text field counts.

export const MAX_CONTACT_NAME_LENGTH = 80;
/** The limit for a note on a transaction. */
export const MAX_NOTE_LENGTH = 200;
/** The limit for the name under which users share their notes. */
export const MAX_AUTHOR_LENGTH = 24;
/** The most notes or contacts that the server accepts at once. */
export const MAX_RECORDS_PER_PUSH = 15;
