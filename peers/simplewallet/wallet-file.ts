// A wallet as stored in its file, which is encrypted with the password.
import { createCipheriv, createDecipheriv, randomBytes, scryptSync } from "node:crypto";
import { deserialize, serialize } from "node:v8";
import type { AssetDescriptor, MinedTransaction, Transaction } from "../zano-node/index.js";
import { deriveKeys } from "./keys.js";

export interface WalletState {
  secret: Buffer;
  address: string;
  /** In seconds: older blocks hold nothing for this wallet. */
  createdAt: number;
  /** How many blocks it has read. */
  height: number;
  /** Those that concern this wallet, oldest first. */
  transactions: MinedTransaction[];
  /** Those that aren't in a block. One whose block was replaced keeps its old height. */
  pending: (Transaction | MinedTransaction)[];
  /** The newest blocks that it has read, and the first one, by height. */
  blockIds: Map<number, string>;
  /** The assets that it was told to show. */
  whitelist: Record<string, AssetDescriptor>;
  /** The list of assets that it fetched last. */
  fetchedList: Record<string, AssetDescriptor>;
  /** When false, the list that an earlier run fetched stays in the file but isn't shown. */
  usesFetchedList: boolean;
  /** The recipients of its payments, by transaction: the chain doesn't reveal them. */
  recipients: Record<string, { addresses: string[]; aliases: string[] }>;
  /** Set for a view-only wallet. It doesn't see its coins being spent, but sets aside those that it would pay with. */
  viewOnly?: { setAside: string[] };
}

const [SALT_BYTES, IV_BYTES, TAG_BYTES] = [16, 12, 16];

/** The first block that the program expects until it has asked its node. No chain here has it. */
const FIRST_BLOCK = "cc608f59f8080e2fbfe3c8c80eb6e6a953d47cf2d6aebd345bada3a1cab99852";

const nothingRead = () => ({
  height: 1,
  blockIds: new Map([[0, FIRST_BLOCK]]),
  // Whatever the command line says.
  usesFetchedList: true,
  transactions: [],
  pending: [],
  whitelist: {},
  fetchedList: {},
  recipients: {},
});

/** `createdAt` is 0 for a wallet that may have coins in any block. */
export function newWallet(createdAt = 0, secret: Buffer = randomBytes(16)): WalletState {
  return {
    secret,
    address: deriveKeys(secret).address,
    createdAt,
    ...nothingRead(),
  };
}

/** Forgets everything but the keys, including what the chain can't restore. */
export function forgetBlocks(wallet: WalletState): void {
  Object.assign(wallet, nothingRead());
}

/** A cheap derivation, since the program pauses for as long as the real one takes anyway. */
const keyFor = (password: string, salt: Buffer) => scryptSync(password, salt, 32, { N: 4096 });

export function sealWallet(wallet: WalletState, password: string): Buffer {
  const [salt, iv] = [randomBytes(SALT_BYTES), randomBytes(IV_BYTES)];
  const cipher = createCipheriv("aes-256-gcm", keyFor(password, salt), iv);
  const data = Buffer.concat([cipher.update(serialize(wallet)), cipher.final()]);
  return Buffer.concat([salt, iv, cipher.getAuthTag(), data]);
}

/** An interrupted copy of a file may be empty. */
export const hasWholeHeader = (file: Buffer) => file.length > SALT_BYTES + IV_BYTES + TAG_BYTES;

/** Undefined when the password is wrong. */
export function unsealWallet(file: Buffer, password: string): WalletState | undefined {
  const data = file.subarray(SALT_BYTES + IV_BYTES + TAG_BYTES);
  const iv = file.subarray(SALT_BYTES, SALT_BYTES + IV_BYTES);
  try {
    const key = keyFor(password, file.subarray(0, SALT_BYTES));
    const decipher = createDecipheriv("aes-256-gcm", key, iv);
    decipher.setAuthTag(file.subarray(SALT_BYTES + IV_BYTES, SALT_BYTES + IV_BYTES + TAG_BYTES));
    return deserialize(Buffer.concat([decipher.update(data), decipher.final()])) as WalletState;
  } catch {
    return undefined;
  }
}
