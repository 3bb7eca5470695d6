// What users read of a group that no password opens.
import type { GroupFault } from "../../../contract/records/groups.js";

interface FaultWords {
  /** Stands behind the group's name. */
  tag: string;
  /** What is the case, and what to do. */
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
