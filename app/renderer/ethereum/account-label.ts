import type { AccountEntry } from "../../contract/records/ethereum.js";
import { state } from "./state.js";

export function accountDisplayLabel({ label, index }: AccountEntry): string {
  return label.trim() || `Account ${index + 1}`;
}

/** Null until the engine has reported the wallet's accounts. */
export function activeAccount(): AccountEntry | null {
  return state.accounts.find(({ index }) => index === state.activeAccountIndex) ?? null;
}
