// The texts for a group that no password can open.
import type { GroupFault } from "../../../contract/records/groups.js";

interface FaultWords {
  /** Shown after the group's name. */
  tag: string;
  /** What is wrong, and what the user can do. */
  text: string;
}

export const FAULTS: Readonly<Record<GroupFault, FaultWords>> = {
  damaged: {
    tag: "Damaged",
    text: "The file of this group is damaged and can't be opened. Put a backup of the file in its place, or delete the group and make a new one.",
  },
  unreadable: {
    tag: "Can't be read",
    text: "The file of this group can't be read at the moment, but it may be fine. Check that you have access to it, then try again.",
  },
  newer: {
    tag: "Newer version",
    text: "This group was saved by a newer version of Zuderud Eviduv. Update the application to open it.",
  },
};
