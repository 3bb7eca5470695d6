// What the pages can do with wallet groups. They need the master password, or a group that is unlocked.
import path from "node:path";
import type { GroupRefusal, GroupStatus } from "../../contract/records/groups.js";
import { getConfig, setConfig } from "../config/config.js";
import { handle } from "../handle.js";
import { groups } from "./groups.js";

handle("groups:list", groups.list);
handle("groups:status", groups.status);
handle("groups:create", (group) => remember(groups.create(group)));
handle("groups:unlock", async (group) => remember(await groups.unlock(group)));
handle("groups:unlockFor", async (wallet) =>
  remember(await groups.unlockFor(wallet, getConfig().lastGroupFile)),
);
handle("groups:lock", groups.lock);
handle("groups:addMember", groups.addMember);
handle("groups:updateMember", groups.updateMember);
handle("groups:checkOwnPassword", groups.checkOwnPassword);
handle("groups:removeMember", groups.removeMember);
handle("groups:changePassword", groups.changePassword);

handle("groups:rename", (request) => {
  const wasLast = groups.activeFile() === getConfig().lastGroupFile;
  const answer = groups.rename(request);
  return wasLast ? remember(answer) : answer;
});

handle("groups:delete", (request) => {
  const answer = groups.delete(request);
  const { lastGroupFile } = getConfig();
  if (answer.ok && lastGroupFile && path.resolve(lastGroupFile) === path.resolve(request.file)) {
    rememberFile("");
  }
  return answer;
});

/** When the user types a password for a wallet, it is tried on the group used last first. */
function remember(answer: GroupStatus | GroupRefusal): GroupStatus | GroupRefusal {
  if (answer.ok && answer.active) rememberFile(answer.file);
  return answer;
}

/** The group has already changed, and a setting that can't be saved doesn't undo that. */
function rememberFile(lastGroupFile: string): void {
  try {
    setConfig({ lastGroupFile });
  } catch (error) {
    console.warn("[groups] the group used last was not saved:", error);
  }
}
