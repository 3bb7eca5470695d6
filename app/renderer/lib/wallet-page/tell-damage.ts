// Names the damaged files with the user's data, each once.
import { copyDamagedRecords } from "../page/kept-record.js";
import { tell } from "../ui/notice.js";

export const UNREAD_DIALOG = {
  id: "unreadItemsDialog",
  title: "Some of your data can't be read",
};

const SETTINGS_LOST = "Your settings are back to their defaults.";
const RECORDS_LOST =
  "Notes, contacts, swaps or unconfirmed payments may be missing, so check History before you repeat a payment.";

/** Resolves when the user has closed the notice, if there is one. Call it when the page has created its records. */
export async function tellDamage(): Promise<void> {
  await copyDamagedRecords();
  const damaged = await zano.keptTakeDamaged().catch(() => []);
  if (!damaged.length) return;
  const losses = new Set(damaged.map((file) => (file.isSettings ? SETTINGS_LOST : RECORDS_LOST)));
  const files = damaged.map(({ file }) => file).join(", ");
  const text = `${[...losses].join(" ")} The damaged data is kept as ${files}`;
  await tell({ ...UNREAD_DIALOG, text });
}
