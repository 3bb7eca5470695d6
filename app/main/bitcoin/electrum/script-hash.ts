import { createHash } from "node:crypto";

/** How Electrum servers identify an address: the hash of its output script, bytes reversed. */
export function toScriptHash(script: Uint8Array): string {
  return createHash("sha256").update(script).digest().reverse().toString("hex");
}
