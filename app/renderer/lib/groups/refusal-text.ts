/*
 * Turns a refused group request into a sentence for the user. A text chosen by the reason comes
 * first, then the message sent with the refusal, and last the caller's fallback.
 */
import { DAMAGED_FILE_CODE, WRONG_PASSWORD_CODE } from "../../../contract/error-marks.js";
import type { GroupRefusal } from "../../../contract/records/groups.js";
import { FAULTS } from "./group-faults.js";

const TEXTS: Readonly<Record<string, string>> = {
  [WRONG_PASSWORD_CODE]: "Wrong password.",
  exists: "A group with this name already exists.",
  "invalid-password": "The password must be 1-1024 characters.",
  duplicate: "This wallet is already in the group.",
  "no-session": "The group is locked. Unlock it again.",
  "not-found": "The group file is missing.",
  [DAMAGED_FILE_CODE]: FAULTS.damaged.text,
  "bad-version": FAULTS.newer.text,
  "verify-failed": "Couldn't verify the wallet password.",
};

/** Says why a group request changed nothing. `null` stands for a request without an answer. */
export function reasonText(refusal: GroupRefusal | null, fallback: string): string {
  if (!refusal) return fallback;
  // An unlisted reason gets here with its own message; `||` also replaces an empty one by the
  // fallback.
  return TEXTS[refusal.reason] ?? (refusal.message || fallback);
}
