// The notes of a Zano wallet are shared under keys derived from its view secret, so that every holder
// of its seed has them and no one else. The keys are kept here, in memory only.
import { hkdfSync } from "node:crypto";
import { normalizeWalletPath } from "../wallet-path.js";
import { clearBackoff } from "./backoff.js";

export interface NotesKeys {
  /** Encrypts the records and derives their ids. */
  encKey: Uint8Array;
  /** Identifies the wallet's records on the server, without telling it which wallet that is. */
  bucketId: string;
  /** Proves to the server that its holder may write there. */
  writeToken: string;
}

// Changing any of these texts would cut off this version's users from all others.
const HKDF_SALT = "zuderud-eviduv-notes";
const LABELS = { encKey: "record-key-v1", bucketId: "bucket-id-v1", writeToken: "write-token-v1" };
const KEY_BYTES = 32;

const keysByWallet = new Map<string, NotesKeys>();
let wipes = 0;

export function storeKeys(walletFile: string, viewSecret: string): void {
  const keys = deriveKeysFromViewSecret(viewSecret);
  const wallet = normalizeWalletPath(walletFile);
  keysByWallet.get(wallet)?.encKey.fill(0);
  keysByWallet.set(wallet, keys);
}

export function hasKeys(walletFile: string): boolean {
  return keysByWallet.has(normalizeWalletPath(walletFile));
}

/** Throws if there are none. Call this again after every wait, since a lock may have wiped them. */
export function requireKeys(walletFile: string): NotesKeys {
  const keys = keysByWallet.get(normalizeWalletPath(walletFile));
  if (!keys) throw new Error("notes keys are not derived for this wallet");
  return keys;
}

/** Forgets the keys of one wallet, and returns whether there were any, or the keys of all. */
export function wipeKeys(walletFile?: string): boolean {
  wipes += 1;
  const wallets = walletFile ? [normalizeWalletPath(walletFile)] : [...keysByWallet.keys()];
  for (const wallet of wallets) keysByWallet.get(wallet)?.encKey.fill(0);
  const wiped = wallets.filter((wallet) => keysByWallet.delete(wallet));
  clearBackoff(walletFile);
  return !walletFile || wiped.length > 0;
}

/**
 * Returns a test for whether keys were wiped since. If so, keys derived meanwhile must not be kept.
 */
export function watchForWipes(): () => boolean {
  const before = wipes;
  return () => wipes !== before;
}

function deriveKeysFromViewSecret(viewSecret: string): NotesKeys {
  if (!/^[0-9a-f]{64}$/i.test(viewSecret)) throw new Error("view secret must be 64 hex characters");
  const material = Buffer.from(viewSecret, "hex");
  const derive = (label: string) =>
    Buffer.from(hkdfSync("sha256", material, HKDF_SALT, label, KEY_BYTES));
  const keys = {
    encKey: derive(LABELS.encKey),
    bucketId: derive(LABELS.bucketId).toString("hex"),
    writeToken: derive(LABELS.writeToken).toString("hex"),
  };
  material.fill(0);
  return keys;
}
