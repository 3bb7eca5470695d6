// Offers to save the recipient whom the user has just paid.
import { setAddressTip } from "../addresses/address-tip.js";
import { shortenAddress } from "../addresses/shorten-address.js";
import { readItem, writeItem } from "../page/page-storage.js";
import { Dialog } from "../ui/dialog.js";
import { ask, renderDialog } from "../ui/show-dialog.js";

const ID = "saveRecipientDialog";

/**
 * Returns whether the user wants to save the address as a contact. Doesn't ask any more once the user has
 * declined for good. `readers` says who else will see the contact.
 */
export async function askToSaveRecipient(
  address: string,
  neverKey: string,
  readers: string,
): Promise<boolean> {
  if (readItem(neverKey) === "1") return false;
  const dialog = renderDialog(<SaveRecipientDialog address={address} readers={readers} />, ID);
  setAddressTip(dialog.querySelector<HTMLElement>("#saveRecipientAddr")!, address);
  const answer = await ask(dialog, "add");
  if (answer === "never") writeItem(neverKey, "1");
  return answer === "add";
}

function SaveRecipientDialog({ address, readers }: { address: string; readers: string }) {
  return (
    <Dialog
      id={ID}
      title="Save this recipient?"
      text="You sent to an address that isn't in your Contact Book. Add it for quick sending next time."
      actions={
        <>
          <button id="btnSaveRecipientDismiss" class="button" value="">
            Not now
          </button>
          <button id="btnSaveRecipientAdd" class="button primary" value="add">
            Add to contacts
          </button>
          <button id="btnSaveRecipientNever" class="linkButton" value="never">
            Don't show this again
          </button>
        </>
      }
    >
      <p class="mono">
        <span id="saveRecipientAddr">{shortenAddress(address)}</span>
      </p>
      {readers && <p class="hint">{readers}</p>}
    </Dialog>
  );
}
