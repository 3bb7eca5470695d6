// The encrypted part of a deposit, for the bridge's operator alone: where to pay.
import {
  constants,
  createCipheriv,
  createPublicKey,
  publicEncrypt,
  randomBytes,
} from "node:crypto";
import { checksumAddress } from "../../../contract/ethereum-address.js";
import { CHAIN_ID } from "./tokens.js";

const ENVELOPE_VERSION_BYTE = 0x11;
const PAYLOAD_VERSION = 1;
const KEY_BYTES = 32;
const IV_BYTES = 12;

export interface Payload {
  uuid: string;
  ethAccount: string;
  zanoAddress: string;
  tokenAddress: string;
  amountUnits: bigint;
  minDaiOut: bigint;
  destinationAsset: string;
}

/** The operator expects these names in this order, whatever the token is. */
export function buildPayload(payload: Payload): string {
  const paysZano = payload.destinationAsset.toUpperCase() === "ZANO";
  return JSON.stringify({
    v: PAYLOAD_VERSION,
    uuid: payload.uuid,
    ethAccount: checksumAddress(payload.ethAccount),
    zanoAddress: payload.zanoAddress,
    ...(paysZano && { destinationAsset: "ZANO" }),
    depositAsset: checksumAddress(payload.tokenAddress),
    amountUsdt: String(payload.amountUnits),
    minDaiOut: String(payload.minDaiOut),
    gasRefill: 0,
    chainId: CHAIN_ID,
    ts: Date.now(),
  });
}

/**
 * Returns a version byte, the IV, the AES-256-GCM key wrapped with the operator's RSA key, the encrypted
 * payload and its tag. The operator's key is given as the base64 of its DER form.
 */
export function encryptPayload(payload: string, rsaPublicKey: string): Buffer {
  const publicKey = createPublicKey({
    key: Buffer.from(rsaPublicKey, "base64"),
    format: "der",
    type: "spki",
  });
  const key = randomBytes(KEY_BYTES);
  const iv = randomBytes(IV_BYTES);
  const padding = constants.RSA_PKCS1_OAEP_PADDING;
  const wrappedKey = publicEncrypt({ key: publicKey, padding, oaepHash: "sha256" }, key);
  const cipher = createCipheriv("aes-256-gcm", key, iv);
  return Buffer.concat([
    Buffer.of(ENVELOPE_VERSION_BYTE),
    iv,
    wrappedKey,
    cipher.update(payload, "utf8"),
    cipher.final(),
    cipher.getAuthTag(),
  ]);
}
