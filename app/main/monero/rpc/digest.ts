// The login that keeps everyone but this application out of the wallet program (RFC 2617, MD5).
import { createHash, randomBytes } from "node:crypto";
import type { WalletLogin } from "../running-program.js";

export interface Challenge {
  realm: string;
  nonce: string;
  qop: string;
  opaque?: string;
  /** The login was right, but its nonce has expired. */
  isStale: boolean;
}

const PARAMETER = /([\w-]+)\s*=\s*(?:"([^"]*)"|([^\s,"]+))/g;
const OFFERS_AUTH = /(^|[\s,])auth($|[\s,])/i;

/**
 * Null if the header doesn't ask for a digest. The program offers MD5 and MD5-sess in separate headers with the
 * same nonce, and they arrive joined into one string.
 */
export function parseChallenge(header: string | undefined): Challenge | null {
  if (!/^\s*digest\s/i.test(header ?? "")) return null;
  const parameters = new Map(
    [...header!.matchAll(PARAMETER)].map(([, name, quoted, bare]) => [
      name!.toLowerCase(),
      quoted ?? bare ?? "",
    ]),
  );
  const nonce = parameters.get("nonce");
  if (!nonce) return null;
  return {
    realm: parameters.get("realm") ?? "",
    nonce,
    qop: parameters.get("qop") ?? "",
    opaque: parameters.get("opaque"),
    isStale: parameters.get("stale")?.toLowerCase() === "true",
  };
}

/** The value of the `Authorization` header; `count` says how often the call has answered a challenge. */
export function answerChallenge(
  { realm, nonce, qop, opaque }: Challenge,
  { user, password }: WalletLogin,
  { method, path, count }: { method: string; path: string; count: number },
): string {
  const secret = md5(user, realm, password);
  const request = md5(method, path);
  const nc = String(count).padStart(8, "0");
  const cnonce = randomBytes(8).toString("hex");
  const hasAuth = OFFERS_AUTH.test(qop);
  const response = hasAuth
    ? md5(secret, nonce, nc, cnonce, "auth", request)
    : md5(secret, nonce, request);
  return `Digest ${[
    `username="${user}"`,
    `realm="${realm}"`,
    `nonce="${nonce}"`,
    `uri="${path}"`,
    `response="${response}"`,
    "algorithm=MD5",
    ...(hasAuth ? ["qop=auth", `nc=${nc}`, `cnonce="${cnonce}"`] : []),
    ...(opaque === undefined ? [] : [`opaque="${opaque}"`]),
  ].join(", ")}`;
}

function md5(...parts: string[]): string {
  return createHash("md5").update(parts.join(":")).digest("hex");
}
