// The contact book below the Send form, and what of it shows elsewhere: the list beside the address field,
// and the question whether to keep a new recipient.
import { render } from "preact";
import { Card } from "../ui/card.js";
import { $ } from "../ui/dom.js";
import { fillField } from "../ui/fill-field.js";
import { createContactDialog, type ContactDialogOptions } from "./contact-dialog.js";
import { ContactPicker, ContactRows } from "./contact-rows.js";
import { createContactStore, type Contact, type ContactStoreOptions } from "./contact-store.js";
import { askToSaveRecipient } from "./save-recipient.js";

export interface ContactBookOptions
  extends ContactStoreOptions, Omit<ContactDialogOptions, "store" | "onSaved"> {
  /** Where the page keeps that the user doesn't want to be asked about new recipients. */
  neverAskKey: string;
}

const DAMAGED_TEXT =
  "Your contacts can't be read: the file that holds them is damaged. It is kept as it is until you add a contact, and a copy of it afterwards.";
const NOT_DELETED_TEXT =
  "The contact could not be deleted. Make sure that this computer's disk has free space, then try again.";

export function ContactBookCard({ network }: { network: string }) {
  return (
    <Card
      id="contactBook"
      title="Contact Book"
      isFlush
      actions={
        <>
          <p class="hint">Save {network} addresses to send in one tap.</p>
          <button id="btnAddContact" class="button outline compact" type="button">
            Add contact
          </button>
        </>
      }
    >
      <div id="contactBookList" />
    </Card>
  );
}

/** Called once at the start of a page whose Send form has the fields `sendAddress` and `sendAmount`. */
export function createContactBook(options: ContactBookOptions) {
  const store = createContactStore(options);
  const openDialog = createContactDialog({ ...options, store, onSaved: repaint });
  const { anAddress } = options;
  const addressField = $<HTMLInputElement>("sendAddress");
  let problem = "";

  function repaint(): void {
    const contacts = store.getContacts();
    const actions = { send: ({ address }: Contact) => fill(address), edit: openDialog, remove };
    render(
      <ContactRows
        contacts={contacts}
        emptyText={`No contacts yet. Add ${anAddress} to send to it in one tap.`}
        notice={describeDamage()}
        problem={problem}
        actions={actions}
      />,
      $("contactBookList"),
    );
    $("sendContactPicker").hidden = contacts.length === 0;
    render(
      <ContactPicker
        contacts={contacts}
        isSelected={(address) => store.isSame(address, addressField.value.trim())}
        onChoose={fill}
      />,
      $("sendContactPicker"),
    );
  }

  function describeDamage(): string {
    if (store.isDamaged()) return DAMAGED_TEXT;
    const copy = store.getDamagedCopy();
    return (
      copy && `Your earlier contacts could not be read. Their damaged file was kept as ${copy}.`
    );
  }

  function fill(address: string): void {
    fillField(addressField, address);
    const amount = $<HTMLInputElement>("sendAmount");
    (amount.value ? addressField : amount).focus();
  }

  async function remove({ id }: Contact): Promise<void> {
    problem = await store.removeContact(id).then(
      () => "",
      () => NOT_DELETED_TEXT,
    );
    repaint();
  }

  /** After a payment. */
  async function promptSaveRecipient(address: string): Promise<void> {
    if (!address || store.findContactByAddress(address)) return;
    if (await askToSaveRecipient(address, options.neverAskKey)) openDialog({ name: "", address });
  }

  $("btnAddContact").addEventListener("click", () => openDialog());
  repaint();
  return { promptSaveRecipient };
}
