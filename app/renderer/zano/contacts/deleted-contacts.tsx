// The contacts that were deleted on another computer. It may be the user's own, or that of someone else who holds one of
// their wallets.
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import type { ContactFields, DeletedContact } from "../../../contract/records/contacts.js";
import { setAddressTip } from "../../lib/addresses/address-tip.js";
import { shortenAddress } from "../../lib/addresses/shorten-address.js";
import { dateText } from "../../lib/amounts/time-text.js";
import { titleOf } from "../../lib/contacts/contact-texts.js";
import { LongList } from "../../lib/ui/long-list.js";
import { afterChange, getDeletedContacts } from "./contact-list.js";

type Settle = (deleted: DeletedContact[], isWanted: boolean) => void;

const ROW_HEIGHT_PX = 64;

/** Above the book, because the user may miss these contacts. */
export function renderDeletedContacts() {
  const deleted = getDeletedContacts().filter(({ replacement }) => !replacement);
  if (!deleted.length) return null;
  const subject = deleted.length === 1 ? "1 contact was" : `${deleted.length} contacts were`;
  return (
    <div class="deletedContacts">
      <p role="status">{subject} deleted on another computer.</p>
      <Deletions deleted={deleted} />
    </div>
  );
}

/** Below the book, which has what took their place. */
export function renderReplacedContacts() {
  const replaced = getDeletedContacts().filter(({ replacement }) => replacement);
  if (!replaced.length) return null;
  return (
    <details class="deletedContacts">
      <summary>Addresses replaced on another computer ({replaced.length})</summary>
      <Deletions deleted={replaced} />
    </details>
  );
}

function Deletions({ deleted }: { deleted: DeletedContact[] }) {
  const [problem, setProblem] = useState("");

  async function settle(settled: DeletedContact[], isWanted: boolean): Promise<void> {
    setProblem("");
    try {
      const keys = settled.map(({ key }) => key);
      await zano.contactsSettleDeletions(keys, isWanted);
      await afterChange();
    } catch (error) {
      setProblem((error as Error).message);
    }
  }
  const onSettle: Settle = (settled, isWanted) => void settle(settled, isWanted);

  return (
    <>
      {problem && <p role="alert">{problem}</p>}
      <LongList
        entries={deleted}
        rowHeightPx={ROW_HEIGHT_PX}
        drawRow={(entry) => <DeletedRow key={entry.key} deleted={entry} onSettle={onSettle} />}
      />
      {deleted.length > 1 && (
        <div class="deletedChoices">
          <button class="button compact" type="button" onClick={() => onSettle(deleted, true)}>
            Bring all back
          </button>
          <button class="button compact" type="button" onClick={() => onSettle(deleted, false)}>
            Leave all deleted
          </button>
        </div>
      )}
    </>
  );
}

function DeletedRow({ deleted, onSettle }: { deleted: DeletedContact; onSettle: Settle }) {
  const { contact, deletedAt, replacement } = deleted;
  const { address } = contact;
  const text = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => setAddressTip(text.current!, address), [address]);
  const successor = replacement && `now ${titleOf(replacement)} ${addressOf(replacement)}`;
  return (
    <li>
      <div class="row">
        <span class="rowText">
          <span class="rowTitle">{titleOf(contact)}</span>
          <span class="rowExplanation">
            <span ref={text} class="mono">
              {addressOf(contact)}
            </span>
            {["", dateText(deletedAt), successor].filter((part) => part !== undefined).join(" · ")}
          </span>
        </span>
        <button class="button compact" type="button" onClick={() => onSettle([deleted], true)}>
          Bring back
        </button>
        <button class="button compact" type="button" onClick={() => onSettle([deleted], false)}>
          Leave deleted
        </button>
      </div>
    </li>
  );
}

const addressOf = ({ address, alias }: ContactFields) => shortenAddress(address) || `@${alias}`;
