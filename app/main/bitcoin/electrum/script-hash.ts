import { createHash } from "node:crypto";

/** By which Electrum servers know an address: the hash of its output script, written backwards. */
export function toScriptHash(script: Uint8Array): string {
  return createHash("sha256").update(script).digest().reverse().toString("hex");
}
