// The reasons why an operation on wallet groups changed nothing.
import type { GroupRefusal } from "../../contract/records/groups.js";
import { describeFault } from "../describe-fault.js";
import { MAX_PASSWORD_LENGTH } from "./group-file.js";

export const NO_SESSION: GroupRefusal = {
  ok: false,
  reason: "no-session",
  message: "No group is unlocked",
};

export const DUPLICATE: GroupRefusal = {
  ok: false,
  reason: "duplicate",
  message: "This wallet is already in the group",
};

export const NOT_MEMBER: GroupRefusal = {
  ok: false,
  reason: "not-member",
  message: "This wallet is not in the group",
};

export function attempt<T>(operation: () => T): T | GroupRefusal {
  try {
    return operation();
  } catch (error) {
    const { code = "io" } = error as NodeJS.ErrnoException;
    return refuse(code, describeFault(error));
  }
}

export function refuse(reason: string, message?: string): GroupRefusal {
  return { ok: false, reason, ...(message && { message }) };
}

export function badPassword(whose: "Master" | "Wallet"): GroupRefusal {
  return refuse(
    "invalid-password",
    `${whose} password must be 1-${MAX_PASSWORD_LENGTH} characters`,
  );
}

export function nameTaken(): GroupRefusal {
  return refuse("exists", "A group with this name already exists");
}
