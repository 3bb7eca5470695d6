// Offers to bring back contacts that were deleted on another computer. It may be the user's own, or that of someone else
// who holds one of their wallets.
import { useState } from "preact/hooks";
import { afterChange, findDeletedContacts } from "./contact-list.js";

export const renderDeletedContacts = () => <DeletedContacts />;

function DeletedContacts() {
  const [problem, setProblem] = useState("");
  const deleted = findDeletedContacts();
  if (!deleted.length) return null;
  const [subject, them] =
    deleted.length === 1 ? ["1 contact was", "it"] : [`${deleted.length} contacts were`, "them"];

  async function settle(isWanted: boolean): Promise<void> {
    setProblem("");
    try {
      await zano.contactsSettleDeletions(
        deleted.map(({ id }) => id),
        isWanted,
      );
      await afterChange();
    } catch (error) {
      setProblem((error as Error).message);
    }
  }

  return (
    <div class="deletedContacts">
      <p role="status">
        {subject} deleted on another computer.{" "}
        <button type="button" onClick={() => void settle(true)}>
          Bring {them} back
        </button>
      </p>
      <button type="button" onClick={() => void settle(false)}>
        Leave {them} deleted
      </button>
      {problem && <p role="alert">{problem}</p>}
    </div>
  );
}
