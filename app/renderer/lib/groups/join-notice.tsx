// Says that a new wallet didn't join its group. By then, the wallet has replaced the form that created it.
import { LayoutGrid, X } from "lucide-static";
import { render } from "preact";
import type { GroupListEntry } from "../../../contract/records/groups.js";
import { leaveSeedBackup } from "../seed/back-up-seed.js";
import { Icon } from "../ui/icon.js";
import { isGroupUnlocked } from "./group-status.js";
import { openGroupsDialog } from "./groups-dialog.js";

/** The group that a new wallet was meant to join. */
export type JoinedGroup = Pick<GroupListEntry, "file" | "name">;

const DURATION_MS = 30_000;
/** These cover the notice, for example while the user writes down the new wallet's seed. */
const COVERS = "dialog[open], .overlay:not(.hidden), #seedBackupView:not(.hidden)";

let host: HTMLElement | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Replaces an earlier notice. */
export function showJoinNotice(group: JoinedGroup, problem: string): void {
  host ??= document.body.appendChild(document.createElement("div"));
  render(<JoinNotice group={group} problem={problem} />, host);
  waitForReader();
}

function waitForReader(): void {
  clearTimeout(timer);
  timer = setTimeout(() => {
    if (document.querySelector(COVERS)) waitForReader();
    else dismiss();
  }, DURATION_MS);
}

function dismiss(): void {
  clearTimeout(timer);
  render(null, host!);
}

async function manage({ file, name }: JoinedGroup): Promise<void> {
  if (!(await leaveSeedBackup())) return;
  dismiss();
  const isUnlocked = await isGroupUnlocked(file);
  openGroupsDialog(isUnlocked ? { view: "manage" } : { view: "unlock", file, name });
}

function JoinNotice({ group, problem }: { group: JoinedGroup; problem: string }) {
  return (
    <div class="joinNotice" role="alert">
      <Icon of={LayoutGrid} />
      <div>
        <h3>Wallet not added to “{group.name}”</h3>
        <p>
          {problem} The wallet itself is ready to use — you can add it from the group's Manage view.
        </p>
        <button class="button compact" type="button" onClick={() => void manage(group)}>
          Manage Group
        </button>
      </div>
      <button class="iconButton" type="button" aria-label="Dismiss" onClick={dismiss}>
        <Icon of={X} />
      </button>
    </div>
  );
}
