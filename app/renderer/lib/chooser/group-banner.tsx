// The unlocked group's wallets at the top of the switcher, for changing between them with one click.
import { LayoutGrid } from "lucide-static";
import { useState } from "preact/hooks";
import { compareNames } from "../../../contract/compare-names.js";
import { CHAINS } from "../../../contract/networks.js";
import type { ActiveGroup, GroupMemberView } from "../../../contract/records/groups.js";
import { lockGroup, memberKey } from "../groups/group-status.js";
import { NetworkMark } from "../page/network-mark.js";
import { Icon } from "../ui/icon.js";
import { MenuRow } from "./menu-row.js";

interface GroupBannerProps {
  group: ActiveGroup;
  /** The `memberKey` of the open wallet, or "". */
  currentKey: string;
  nameOf: (member: GroupMemberView) => string;
  onPick: (member: GroupMemberView) => void;
  onManage: () => void;
  onLocked: () => void;
}

export function GroupBanner(props: GroupBannerProps) {
  const { group, currentKey, nameOf, onPick, onManage, onLocked } = props;
  const [problem, setProblem] = useState("");
  const members = group.members
    .map((member) => ({ member, label: nameOf(member) }))
    .sort(
      (a, b) =>
        CHAINS.indexOf(a.member.chain) - CHAINS.indexOf(b.member.chain) ||
        compareNames(a.label, b.label),
    );

  async function lock(): Promise<void> {
    setProblem("");
    const failure = await lockGroup();
    if (failure) setProblem(failure);
    else onLocked();
  }

  return (
    <div class="groupBanner" role="group" aria-label="Active wallet group">
      <div class="groupBannerName">
        <Icon of={LayoutGrid} />
        <span class="rowText rowTitle">{group.name}</span>
        <span class="muted">{countWallets(members.length)}</span>
      </div>
      <div class="groupBannerMembers">
        {members.map(({ member, label }) => (
          <MenuRow
            key={memberKey(member.chain, member.walletFile)}
            mark={<NetworkMark chain={member.chain} isAlone />}
            label={label}
            isChosen={memberKey(member.chain, member.walletFile) === currentKey}
            disabled={!member.exists}
            title={
              member.exists
                ? member.walletFile
                : "Wallet file not found — put it back, or open Manage to remove it"
            }
            onClick={() => onPick(member)}
          />
        ))}
      </div>
      <div class="groupBannerActions">
        <button class="button compact" type="button" role="menuitem" onClick={onManage}>
          Manage
        </button>
        <button
          class="button compact"
          type="button"
          role="menuitem"
          title="Forget this group's passwords for this session"
          onClick={() => void lock()}
        >
          Lock
        </button>
      </div>
      {problem && (
        <div class="error" role="alert">
          {problem}
        </div>
      )}
    </div>
  );
}

function countWallets(count: number): string {
  return `${count} ${count === 1 ? "wallet" : "wallets"}`;
}
