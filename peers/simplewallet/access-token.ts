// Checks who may call: only one browser extension, with a token signed for the very request that it sends.
import { createHash, createHmac, timingSafeEqual } from "node:crypto";
import { readFileSync } from "node:fs";
import type { IncomingMessage } from "node:http";
import { keepsToCommandLine } from "./settings.js";

const ALLOWED_ORIGIN = "chrome-extension://akcgnllhhhkcpmlenfpicmcpgfpindlb";

interface Claims {
  body_hash?: string;
  salt?: string;
  exp?: number;
}

/**
 * The secret as bytes in this process's memory, where another process can replace them, as it can in the real
 * program. Call this before the password is read.
 */
export const holdSecret = (secret: string): Buffer => Buffer.from(secret);

function currentSecret(held: Buffer): string | Buffer {
  if (!keepsToCommandLine) return held;
  return /--jwt-secret=(\w+)/.exec(readFileSync("/proc/self/cmdline", "utf8"))![1]!;
}

/** Returns the check of whether a request may pass. A token passes only once. */
export function createGate(secret: Buffer) {
  const usedSalts = new Set<string>();

  return function mayPass({ headers, rawHeaders }: IncomingMessage, body: Buffer): boolean {
    // The real program misses the header when its name is written in lower case.
    const origin = rawHeaders[rawHeaders.indexOf("Origin") + 1];
    if (!rawHeaders.includes("Origin") || origin !== ALLOWED_ORIGIN) return false;
    const token = String(headers["zano-access-token"] ?? "");
    const parts = /^([A-Za-z0-9+/]+=*\.([A-Za-z0-9+/]+=*))\.([A-Za-z0-9+/]+=*)$/.exec(token);
    if (!parts) return false;
    const [, signed, payload, signature] = parts as unknown as [string, string, string, string];
    const expected = createHmac("sha256", currentSecret(secret)).update(signed).digest();
    const given = Buffer.from(signature, "base64");
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return false;
    const claims = JSON.parse(Buffer.from(payload, "base64").toString()) as Claims;
    const { body_hash, salt = "", exp = Infinity } = claims;
    const isOld = exp * 1000 < Date.now() || usedSalts.has(salt);
    if (isOld || body_hash !== createHash("sha256").update(body).digest("hex")) return false;
    usedSalts.add(salt);
    return true;
  };
}
