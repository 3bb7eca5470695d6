// The Zano page's requests about the contact book.
import type { Failure } from "../../contract/records/application.js";
import { desktop } from "../../shell/index.js";
import { writeFileAtomic } from "../atomic-file.js";
import { handle } from "../handle.js";
import { isContactBookShared } from "../notes/sharing-entry.js";
import { pages } from "../window/pages.js";
import { getDamage } from "./book-file.js";
import { importContacts, previewImport } from "./import.js";
import {
  addContact,
  listContacts,
  listDeletedContacts,
  removeContact,
  settleDeletions,
  updateContact,
} from "./store.js";

const EXPORT_VERSION = 1;

const ANY_FILE = { name: "All files", extensions: ["*"] };

handle("contacts:list", () => ({
  contacts: listContacts(),
  deleted: listDeletedContacts(),
  isShared: isContactBookShared(),
  ...getDamage(),
}));
handle("contacts:add", addContact);
handle("contacts:update", ({ id, patch = {} }) => updateContact(id, patch));
handle("contacts:remove", removeContact);
handle("contacts:settleDeletions", ({ keys, isWanted }) => settleDeletions(keys, isWanted));

handle("contacts:export", () =>
  orFailure(async () => {
    const { canceled, filePath } = await desktop.showSaveDialog(pages.getWindow(), {
      title: "Export contacts",
      defaultPath: "zuderud-eviduv-contacts.json",
      filters: [{ name: "Contacts JSON", extensions: ["json"] }, ANY_FILE],
    });
    if (canceled || !filePath) return { ok: false, canceled: true };
    const contacts = listContacts().map(({ name, address, alias }) => ({ name, address, alias }));
    writeFileAtomic(filePath, JSON.stringify({ version: EXPORT_VERSION, contacts }, null, 2));
    return { ok: true, filePath, count: contacts.length };
  }),
);

handle("contacts:importPreview", () =>
  orFailure(async () => {
    const { canceled, filePaths } = await desktop.showOpenDialog(pages.getWindow(), {
      title: "Import contacts",
      filters: [{ name: "Contacts JSON", extensions: ["json", "txt"] }, ANY_FILE],
      properties: ["openFile"],
    });
    const [filePath] = filePaths;
    if (canceled || !filePath) return { ok: false, canceled: true };
    return { ok: true, filePath, ...previewImport(filePath) };
  }),
);

handle("contacts:importCommit", (options) =>
  orFailure(() => ({ ok: true, ...importContacts(options) })),
);

async function orFailure<Result>(run: () => Result | Promise<Result>): Promise<Result | Failure> {
  try {
    return await run();
  } catch (error) {
    return { ok: false, error: (error as Error).message };
  }
}
