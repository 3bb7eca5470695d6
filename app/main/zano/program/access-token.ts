// The access token that Zano's wallet program and the Zano Companion extension check. It binds one
// request body to the secret that the program was started with.
import { createHash, createHmac, randomBytes, timingSafeEqual } from "node:crypto";

const TOKEN_LIFE_SECONDS = 60;
/** The wallet program's HTTP status for an invalid or expired token. */
export const REFUSED_TOKEN_STATUS = 401;

const nowInSeconds = () => Math.floor(Date.now() / 1000);

export type CompanionTokenVerdict =
  { ok: true; payload: Record<string, unknown> } | { ok: false; error: string };

/** The key is the secret's 64 characters as they stand, not the 32 bytes that they spell. */
export function generateCompanionSecret(): string {
  return randomBytes(32).toString("hex");
}

/** `httpBody` must be the very text that is sent. */
export function signCompanionToken(secret: string, httpBody: string | Uint8Array): string {
  if (!secret) throw new Error("signCompanionToken: missing secret");
  const header = { alg: "HS256", typ: "JWT" };
  const payload = {
    body_hash: sha256(httpBody),
    user: "zano_extension",
    salt: randomBytes(32).toString("hex"),
    exp: nowInSeconds() + TOKEN_LIFE_SECONDS,
  };
  const signed = `${encode(JSON.stringify(header))}.${encode(JSON.stringify(payload))}`;
  return `${signed}.${sign(secret, signed)}`;
}

/** `rawBody` is the request's body exactly as it arrived. */
export function verifyCompanionToken(
  secret: string,
  token: unknown,
  rawBody: string | Uint8Array,
): CompanionTokenVerdict {
  const refuse = (error: string) => ({ ok: false as const, error });
  if (!secret) return refuse("No wallet secret configured.");
  if (typeof token !== "string" || !token.trim()) {
    return refuse("Missing Zano-Access-Token header.");
  }
  const parts = token.trim().split(".");
  if (parts.length !== 3) return refuse("Malformed token.");
  const [head, body, signature] = parts as [string, string, string];
  if (!isSame(sign(secret, `${head}.${body}`), signature)) {
    return refuse("Invalid token signature.");
  }
  const header = decode(head);
  const payload = decode(body);
  if (!header || !payload) return refuse("Unreadable token.");
  if (header.alg !== "HS256") return refuse("Unsupported token algorithm.");
  if (typeof payload.exp !== "number" || payload.exp < nowInSeconds()) {
    return refuse("Token expired.");
  }
  const hash = payload.body_hash;
  if (typeof hash !== "string" || hash.toLowerCase() !== sha256(rawBody)) {
    return refuse("Token does not match request body.");
  }
  return { ok: true, payload };
}

function sha256(body: string | Uint8Array): string {
  return createHash("sha256").update(body).digest("hex");
}

/** Standard base64, not the URL-safe one that tokens of this kind use elsewhere, without padding. */
function encode(data: string | Buffer): string {
  return Buffer.from(data as string)
    .toString("base64")
    .replaceAll("=", "");
}

function sign(secret: string, text: string): string {
  return encode(createHmac("sha256", secret).update(text).digest());
}

function isSame(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}

function decode(part: string): Record<string, unknown> | null {
  try {
    const value = JSON.parse(Buffer.from(part, "base64").toString("utf8")) as unknown;
    return value && typeof value === "object" ? (value as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}
