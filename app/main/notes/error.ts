import type { NotesFailure } from "../../contract/records/notes.js";

/** A failure that the page must tell apart from others. */
export class NotesError extends Error {
  constructor(
    message: string,
    readonly marks: Pick<NotesFailure, "code" | "starting">,
  ) {
    super(message);
  }
}
