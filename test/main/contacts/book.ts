// Gives each test its own contact book in a separate folder.
import { dataFolder } from "../../support/data-folder.js";
import { mkdtempSync } from "node:fs";
import path from "node:path";
import { setConfig } from "../../../app/main/config/config.js";
import "../../../app/main/contacts/requests.js";
import { walletKeyHash } from "../../../app/main/wallet-path.js";
import { desktop, type Desktop } from "../../../app/shell/index.js";
import { formatAddress } from "../../../peers/zano-address.js";
import { request } from "../../support/request.js";

export const [ALICE, BOB] = [1, 2].map((byte) => formatAddress(Buffer.alloc(64, byte))) as [
  string,
  string,
];

const getFolder = desktop.getFolder.bind(desktop);

export const newFolder = () => mkdtempSync(path.join(dataFolder, "book-"));

/** Switches to the book in the folder. Returns the path of its file. */
export function openBook(folder = newFolder()): string {
  Object.assign(desktop, {
    getFolder: (name) => (name === "userData" ? folder : getFolder(name)),
  } satisfies Partial<Desktop>);
  return path.join(folder, "contacts.json");
}

/** Lets wallets share the contact book. Returns their keys. */
export function shareWith(...walletFiles: string[]): string[] {
  const entry = { enabled: true, contactsSync: true, author: "Me", deviceId: "", updatedAt: 1 };
  setConfig({ notesSync: Object.fromEntries(walletFiles.map((file) => [file, entry])) });
  return walletFiles.map((file) => walletKeyHash(file));
}

/** Leaves out what differs from run to run. */
export async function listContacts(): Promise<string[]> {
  const { contacts } = await request("contacts:list");
  return contacts.map(({ name, address, alias }) => describe(name, alias, address));
}

export function describe(name: string, alias: string, address = ""): string {
  return `${name} @${alias} ${address}`;
}
