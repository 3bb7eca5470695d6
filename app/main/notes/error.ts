import type { NotesFailure } from "../../bridge/records/notes.js";

/** A failure that the page must tell from others. */
export class NotesError extends Error {
  constructor(
    message: string,
    readonly marks: Pick<NotesFailure, "code" | "starting">,
  ) {
    super(message);
  }
}
