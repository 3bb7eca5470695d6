/*
 * Asks for confirmation before a wallet leaves the group, then sends the removal. `LeaveGroupForm`
 * gets `remove` as its action, which returns to the group on success or gives back a message on
 * failure.
 */
import type { ActiveGroup, GroupMemberView } from "../../../../contract/records/groups.js";
import { reasonText } from "../refusal-text.js";
import type { FormMessage } from "./group-form.js";
import type { GroupsViewActions } from "./groups-view.js";
import { LeaveGroupForm } from "./leave-group-form.js";

interface RemoveWalletViewProps extends GroupsViewActions {
  group: ActiveGroup;
  wallet: GroupMemberView;
}

export function RemoveWalletView({ group, wallet, show }: RemoveWalletViewProps) {
  const { chain, walletFile } = wallet;
  const goBack = () => show({ view: "manage" });

  async function remove(): Promise<FormMessage | void> {
    // A rejected call becomes null, so it ends in the same branch as a refusal and gets a message
    // too.
    const answer = await zano.groupsRemoveMember({ chain, walletFile }).catch(() => null);
    if (answer?.ok) return goBack();
    return { text: reasonText(answer, "Couldn't remove the wallet.") };
  }

  return (
    <LeaveGroupForm
      title={`Remove this wallet from ${group.name}?`}
      text="The wallet stays, but the group no longer opens it. It then needs its own password, so make sure first that you have it."
      wallets={[wallet]}
      onBack={goBack}
      action="Remove Wallet"
      leave={remove}
    />
  );
}
