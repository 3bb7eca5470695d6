// JSON encrypted so that only the holder of a key can read or change it. Every file that the application
// encrypts itself contains it in this form.
import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";

export const CIPHER = "aes-256-gcm";

const IV_BYTES = 12;
const TAG_BYTES = 16;

export interface EncryptedJson {
  cipher: { name: typeof CIPHER; iv: string };
  /** The encrypted text and its authentication tag. */
  data: string;
}

/** The result doesn't contain `boundTo`; decrypting requires the same value again. */
export function encryptJson(content: unknown, key: Uint8Array, boundTo = ""): EncryptedJson {
  const iv = randomBytes(IV_BYTES);
  const text = Buffer.from(JSON.stringify(content));
  try {
    const cipher = createCipheriv(CIPHER, key, iv).setAAD(Buffer.from(boundTo));
    const data = Buffer.concat([cipher.update(text), cipher.final(), cipher.getAuthTag()]);
    return {
      cipher: { name: CIPHER, iv: iv.toString("base64") },
      data: data.toString("base64"),
    };
  } finally {
    text.fill(0);
  }
}

/** Returns null for anything that `encryptJson` can't have made. */
export function decodeEncrypted(iv: unknown, data: unknown): { iv: Buffer; data: Buffer } | null {
  const decoded = { iv: decodeBase64(iv), data: decodeBase64(data) };
  return decoded.iv.length === IV_BYTES && decoded.data.length > TAG_BYTES ? decoded : null;
}

/** Returns undefined when the key is wrong or anything has been changed. */
export function decryptJson(
  { iv, data }: { iv: Buffer; data: Buffer },
  key: Uint8Array,
  boundTo = "",
): unknown {
  const text = decrypt(iv, data, key, boundTo);
  try {
    return text && JSON.parse(text.toString());
  } finally {
    text?.fill(0);
  }
}

export function decodeBase64(value: unknown): Buffer {
  return Buffer.from(typeof value === "string" ? value : "", "base64");
}

function decrypt(iv: Buffer, data: Buffer, key: Uint8Array, boundTo: string): Buffer | undefined {
  const decipher = createDecipheriv(CIPHER, key, iv, { authTagLength: TAG_BYTES });
  decipher.setAAD(Buffer.from(boundTo)).setAuthTag(data.subarray(-TAG_BYTES));
  const text = decipher.update(data.subarray(0, -TAG_BYTES));
  try {
    decipher.final();
    return text;
  } catch {
    text.fill(0);
    return undefined;
  }
}
