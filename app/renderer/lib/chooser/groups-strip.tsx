// The wallet groups at the top of the launcher.
import { LayoutGrid, Lock, Plus, TriangleAlert } from "lucide-static";
import { CHAINS } from "../../../contract/networks.js";
import type { GroupListEntry } from "../../../contract/records/groups.js";
import { FAULTS } from "../groups/group-faults.js";
import { getActiveGroup } from "../groups/group-status.js";
import { openGroupsDialog } from "../groups/groups-dialog.js";
import { openGroupEntryWallet } from "../groups/open-group-wallet.js";
import { Icon } from "../ui/icon.js";

export function GroupsStrip({ groups }: { groups: readonly GroupListEntry[] }) {
  return (
    <section class="groupsStrip" aria-labelledby="groupsStripTitle">
      <h2 id="groupsStripTitle">
        <Icon of={LayoutGrid} />
        Wallet Groups
      </h2>
      {groups.map(({ file, name, active, fault }) =>
        fault ? (
          <GroupTile
            key={file}
            icon={TriangleAlert}
            name={name}
            text={FAULTS[fault].tag}
            title={file}
            class="faulty"
            onClick={() => openGroupsDialog({ view: "fault", group: { file, name, fault } })}
          />
        ) : (
          <GroupTile
            key={file}
            icon={active ? LayoutGrid : Lock}
            name={name}
            text={active ? "Unlocked — open a wallet" : "One password unlocks all"}
            title={file}
            class={active ? "active" : ""}
            onClick={() =>
              active
                ? void openUnlocked()
                : openGroupsDialog({ view: "unlock", file, name, opensWallet: true })
            }
          />
        ),
      )}
      <GroupTile
        icon={Plus}
        name="New group"
        text="Group wallets behind one password"
        class="new"
        onClick={() => openGroupsDialog({ view: "create", defaultChains: CHAINS })}
      />
    </section>
  );
}

interface GroupTileProps {
  icon: string;
  name: string;
  text: string;
  title?: string;
  class: string;
  onClick: () => void;
}

function GroupTile({ icon, name, text, title, class: kind, onClick }: GroupTileProps) {
  return (
    <button
      class={`groupTile card row ${kind}`.trim()}
      type="button"
      title={title}
      data-busy-disable
      onClick={onClick}
    >
      <span class="disc">
        <Icon of={icon} />
      </span>
      <span class="rowText">
        <span class="rowTitle">{name}</span>
        <span class="rowExplanation">{text}</span>
      </span>
    </button>
  );
}

/** The group may have been locked since the tile was drawn. */
async function openUnlocked(): Promise<void> {
  const group = await getActiveGroup();
  if (group && (await openGroupEntryWallet(group.members))) return;
  openGroupsDialog({ view: "manage" });
}
