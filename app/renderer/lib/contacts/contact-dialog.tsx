// The dialog that adds or edits a contact. It closes once the contact is saved.
import type { ComponentChildren } from "preact";
import { MAX_CONTACT_NAME_LENGTH } from "../../../contract/limits.js";
import { Dialog } from "../ui/dialog.js";
import { $, setText, showLine } from "../ui/dom.js";
import { TextField } from "../ui/fields.js";
import type { Contact, ContactFields, ContactStore } from "./contact-store.js";
import { describeNamesake, describeReaders, recipientOf } from "./contact-texts.js";

export interface ContactDialogProps {
  /** As in "Bitcoin address". */
  addressLabel: string;
  placeholder: string;
  /** Shown in the address field, after its text. */
  addressStatus?: ComponentChildren;
}

/** Checks a typed address, and returns the fields to save. */
export type CheckContactAddress = (
  text: string,
) => Promise<({ ok: true } & Omit<ContactFields, "name">) | { ok: false; reason: string }>;

export interface ContactDialogOptions {
  store: ContactStore;
  /** As in "a Bitcoin address". */
  anAddress: string;
  checkAddress: CheckContactAddress;
  /** Called once the dialog's fields are filled. */
  onOpen?: (draft: ContactDraft) => void;
  /** Called after a contact was added or edited. */
  onSaved: () => void;
}

/** The dialog's initial content. With an id that contact is edited, and without one a new contact is added. */
export type ContactDraft = ContactFields & { id?: string };

const showProblem = (text: string) => showLine("contactDialogError", text);
const isSameName = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

export function ContactDialog({ addressLabel, placeholder, addressStatus }: ContactDialogProps) {
  return (
    <Dialog
      id="contactDialog"
      title="Add contact"
      actions={
        <>
          <button id="btnContactCancel" class="button">
            Cancel
          </button>
          <button id="btnContactSave" class="button primary" type="button">
            Add contact
          </button>
        </>
      }
    >
      <TextField
        id="contactNameInput"
        label="Name (optional)"
        maxLength={MAX_CONTACT_NAME_LENGTH}
        placeholder="e.g. Alice"
        aria-describedby="contactDialogReaders"
        autocapitalize="off"
      />
      <TextField
        id="contactAddressInput"
        label={addressLabel}
        class="mono"
        placeholder={placeholder}
        actions={addressStatus}
        autocapitalize="off"
        messageId="contactDialogError"
      />
      <p id="contactDialogReaders" class="hint" hidden />
    </Dialog>
  );
}

/** Returns the function that opens the dialog. */
export function createContactDialog(options: ContactDialogOptions) {
  const dialog = $<HTMLDialogElement>("contactDialog");
  const nameField = $<HTMLInputElement>("contactNameInput");
  const addressField = $<HTMLInputElement>("contactAddressInput");
  let draft: ContactDraft = { name: "", address: "" };
  let isSaving = false;

  function open(content: ContactDraft = { name: "", address: "" }): void {
    if (dialog.open) return;
    draft = content;
    nameField.value = content.name;
    addressField.value = recipientOf(content);
    setText($("contactDialogTitle"), content.id ? "Edit contact" : "Add contact");
    setText($("btnContactSave"), content.id ? "Save changes" : "Add contact");
    showLine("contactDialogReaders", content.id ? "" : describeReaders(options.store));
    showProblem("");
    setSaving(false);
    dialog.showModal();
    options.onOpen?.(content);
    nameField.focus();
  }

  async function submit(): Promise<void> {
    if (isSaving) return;
    const closed = new AbortController();
    dialog.addEventListener("close", () => closed.abort(), { signal: closed.signal });
    showProblem("");
    setSaving(true);
    const problem = await save(closed.signal);
    // The dialog may be open for another contact by now.
    if (closed.signal.aborted) return;
    setSaving(false);
    if (!problem) return dialog.close();
    showProblem(problem);
    addressField.focus();
  }

  /** Returns why the contact couldn't be saved, or "". */
  async function save(closed: AbortSignal): Promise<string> {
    const { store, anAddress, checkAddress, onSaved } = options;
    const { id } = draft;
    const name = nameField.value.trim().slice(0, MAX_CONTACT_NAME_LENGTH).trim();
    const text = addressField.value.trim();
    if (!text) return `Enter ${anAddress}.`;
    const check = await checkAddress(text).catch(() => ({ ok: false as const, reason: "" }));
    if (closed.aborted) return "";
    if (!check.ok) return check.reason || `That doesn't look like ${anAddress}.`;
    const { address, alias } = check;
    const namesake = id && isSameName(name, draft.name) ? undefined : findNamesake(name, address);
    if (namesake) return describeNamesake(namesake);
    try {
      if (id) await store.editContact({ id, name, address, alias });
      else await store.addContact({ name, address, alias });
    } catch (error) {
      return (error as Error).message || "Could not save contact.";
    }
    onSaved();
    return "";
  }

  /** The payee may have a new address. With two contacts of one name, the old address would still get paid. */
  function findNamesake(name: string, address: string): Contact | undefined {
    const { getContacts, isSame } = options.store;
    return name
      ? getContacts().find(
          (contact) => isSameName(contact.name, name) && !isSame(contact.address, address),
        )
      : undefined;
  }

  function setSaving(value: boolean): void {
    isSaving = value;
    nameField.readOnly = value;
    addressField.readOnly = value;
    $<HTMLButtonElement>("btnContactSave").disabled = value;
  }

  for (const field of [nameField, addressField]) {
    field.addEventListener("keydown", (event) => {
      if (event.key !== "Enter" || event.isComposing) return;
      // Enter would press the form's first button, which is Cancel.
      event.preventDefault();
      void submit();
    });
  }
  addressField.addEventListener("input", () => showProblem(""));
  $("btnContactSave").addEventListener("click", () => void submit());
  return open;
}
