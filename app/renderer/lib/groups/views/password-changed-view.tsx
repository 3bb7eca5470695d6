/*
 * Tells the user, after a change of the master password, which wallets still have the old one as
 * their own password. The wallets come in through the props and are listed with the same warning
 * below each name. The view sends no requests: the user either goes on to the group or closes the
 * dialog.
 */
import type { MemberTarget } from "../../../../contract/records/groups.js";
import { NetworkMark } from "../../page/network-mark.js";
import { walletNameFromPath } from "../../page/wallet-name.js";
import { DialogForm } from "../../ui/dialog.js";
import { memberKey } from "../group-status.js";
import { STILL_OPENED } from "../wallet-advice.js";
import { GROUPS_DIALOG_ID, type GroupsViewActions } from "./groups-view.js";

/** Shown if the old master password still opens wallets, which were created with it. */
export function PasswordChangedView({
  wallets,
  show,
}: GroupsViewActions & { wallets: MemberTarget[] }) {
  // Both forms end before "own password" in the text below. One wallet gives "but this wallet has
  // it as its own password.", two give "but these wallets have it as their own password."
  const having =
    wallets.length === 1 ? "this wallet has it as its" : "these wallets have it as their";
  return (
    <DialogForm
      id={GROUPS_DIALOG_ID}
      title="Master password changed"
      text={`The old one no longer opens the group, but ${having} own password.`}
      actions={
        <>
          <button class="button" type="button" onClick={() => void show({ view: "manage" })}>
            Show Group
          </button>
          <button class="button primary">Close</button>
        </>
      }
    >
      <ul class="card groupWallets">
        {wallets.map(({ chain, walletFile }) => (
          <li key={memberKey(chain, walletFile)}>
            <div class="row" title={walletFile}>
              <NetworkMark chain={chain} isAlone />
              <span class="rowText">
                <span class="rowTitle">{walletNameFromPath(walletFile, chain)}</span>
                <span class="rowExplanation">{STILL_OPENED}</span>
              </span>
            </div>
          </li>
        ))}
      </ul>
    </DialogForm>
  );
}
