// What the pages offer and the main process checks, so that neither takes what the other refuses. Lengths are
// in UTF-16 units, as a text field counts.

export const MAX_CONTACT_NAME_LENGTH = 80;
/** On a transaction. */
export const MAX_NOTE_LENGTH = 200;
/** Of the name under which somebody shares his notes. */
export const MAX_AUTHOR_LENGTH = 24;
/** As many notes or contacts as the server that passes them on takes at once. */
export const MAX_RECORDS_PER_PUSH = 15;
