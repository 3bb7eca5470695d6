// The contact book below the Send form, the contact list beside the address field, and the question
// whether to save a new recipient.
import { render, type ComponentChildren } from "preact";
import { getInvoiceAddress } from "../send/requested-payment.js";
import { isSwapDeposit } from "../swap/one-time-addresses.js";
import { Card } from "../ui/card.js";
import { $, showLine } from "../ui/dom.js";
import { fillField } from "../ui/fill-field.js";
import { createContactDialog, type ContactDialogOptions } from "./contact-dialog.js";
import { ContactPicker, ContactRows, type BookMessage } from "./contact-rows.js";
import type { Contact } from "./contact-store.js";
import { describeReaders, recipientOf } from "./contact-texts.js";
import { askToSaveRecipient } from "./save-recipient.js";

export interface ContactBookOptions extends Omit<ContactDialogOptions, "onSaved"> {
  /** The storage key for the user's wish not to be asked about new recipients. */
  neverAskKey: string;
  /** Returns the address that the typed alias stands for, once that is known. */
  getResolvedAddress?: () => string | undefined;
  /** These return what the book shows above and below its contacts. */
  renderHead?: () => ComponentChildren;
  renderFoot?: () => ComponentChildren;
}

interface ContactBookCardProps {
  /** What the network's contacts are, as in "Bitcoin addresses". */
  contents: string;
  /** Buttons in front of the one that adds a contact. */
  children?: ComponentChildren;
}

export function ContactBookCard({ contents, children }: ContactBookCardProps) {
  return (
    <Card
      id="contactBook"
      title="Contact Book"
      isFlush
      actions={
        <>
          <p class="hint">Save {contents} to send in one tap.</p>
          {children}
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
  const { store, anAddress } = options;
  const openDialog = createContactDialog({ ...options, onSaved: () => repaint() });
  const addressField = $<HTMLInputElement>("sendAddress");

  /** A message stays until the book is painted again. */
  function repaint(message?: BookMessage): void {
    const contacts = store.getContacts();
    const send = (contact: Contact) => fill(recipientOf(contact));
    render(
      <ContactRows
        contacts={contacts}
        emptyText={`No contacts yet. Add ${anAddress} to send to it in one tap.`}
        notice={store.describeFault()}
        message={message}
        isShared={store.isShared?.() ?? false}
        actions={{ send, edit: openDialog, remove: (contact) => void remove(contact) }}
        head={options.renderHead?.()}
        foot={options.renderFoot?.()}
      />,
      $("contactBookList"),
    );
    $("sendContactPicker").hidden = contacts.length === 0;
    render(
      <ContactPicker
        contacts={contacts}
        isSelected={(recipient) => store.isSame(recipient, addressField.value.trim())}
        onChoose={fill}
      />,
      $("sendContactPicker"),
    );
    paintRecipientName();
  }

  function paintRecipientName(): void {
    const address = options.getResolvedAddress?.() ?? addressField.value.trim();
    showLine("sendContactName", store.findContactByAddress(address)?.name ?? "");
  }

  function fill(recipient: string): void {
    fillField(addressField, recipient);
    const amount = $<HTMLInputElement>("sendAmount");
    (amount.value ? addressField : amount).focus();
  }

  async function remove({ id }: Contact): Promise<void> {
    try {
      await store.removeContact(id);
      repaint();
      // The button that was pressed has gone with its contact.
      const isFocusLost = document.activeElement === document.body;
      if (isFocusLost) $("btnAddContact").focus({ preventScroll: true });
    } catch (error) {
      repaint({ text: (error as Error).message, isProblem: true });
    }
  }

  /** Called after a payment. */
  async function promptSaveRecipient(address: string, name = ""): Promise<void> {
    if (!address || store.findContactByAddress(address) || isSwapDeposit(address)) return;
    if (store.isSame(getInvoiceAddress(), address)) return;
    const isWanted = await askToSaveRecipient(address, options.neverAskKey, describeReaders(store));
    if (isWanted) openDialog({ name, address });
  }

  $("btnAddContact").addEventListener("click", () => openDialog());
  addressField.addEventListener("input", paintRecipientName);
  repaint();
  return {
    findContact: store.findContactByAddress,
    paintRecipientName,
    promptSaveRecipient,
    repaint,
  };
}
