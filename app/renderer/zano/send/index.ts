// Payments of the Zano page.
export { keepNotePrivate, paintSendNoteHint } from "./note.js";
export { createSendPage } from "./page.js";
export { sendAmountField } from "./plan.js";
