// What an endpoint's refusal of a signed payment means. Gateways can fail on their own, even after their
// node took the payment, so only what a node clearly says about the payment itself counts.
import { RpcError, TransportError } from "../../ethereum-rpc/client.js";
import { INVALID_TRANSACTION, LACKS_ETHER } from "../../node-refusals.js";
import { isNotSent } from "../../request-errors.js";

/**
 * - `known`: the node says that it has the payment. Some say so about one that they have just refused,
 *   so only finding the hash proves it.
 * - `rejected`: the node refused the payment.
 * - `unsent`: the endpoint never read it.
 * - `lost`: the endpoint may have it.
 */
type SendOutcome = "known" | "rejected" | "unsent" | "lost";

/** `verdict`: any node would refuse. `policy`: another node may still accept the same bytes. */
type RefusalKind = "verdict" | "policy";

/** These match the whole message, since a longer one may say the opposite. */
const ALREADY_KNOWN = [
  /^(?:[\w .-]{1,40}: ?)?(?:already known|existing txn with same hash)\.?$/i,
  /^known transaction(?:: ?\S+)?$/i,
  /^alreadyknown(?:[,:] .*)?$/is,
  /^transaction with the same hash was already imported\.?$/i,
  /^transaction already imported$/i,
];

/** In lower case, like `INVALID_TRANSACTION`. */
const NONCE_USED = ["nonce too low", "nonce is too low", "oldnonce"];
const VERDICTS = [...INVALID_TRANSACTION, ...NONCE_USED];

/** The fee is below this node's floor. */
const FEE_TOO_LOW = [
  "underpriced",
  "fee too low",
  "feetoolow",
  "gas price too low",
  "gas price below",
  "below configured minimum gas price",
  "below minimum required priority fee",
  "less than block base fee",
];

/** Another pending payment has the nonce. */
const NONCE_PENDING = [
  "replacement transaction underpriced",
  "replacementnotallowed",
  "ownnoncealreadyused",
  "tries to replace pending",
  "could not replace existing tx",
];

/** The account delegates to a contract (EIP-7702), so pools accept fewer of its transactions. */
const DELEGATED = [
  "limit reached for delegated accounts",
  "tx from delegated accounts",
  "delegation nonce gap",
];

const POLICIES = [
  ...FEE_TOO_LOW,
  ...NONCE_PENDING,
  ...DELEGATED,
  // The endpoint serves another chain.
  "invalid chain id",
  "invalidtxchainid",
  "wrong chainid",
  // The fee is above this node's cap.
  "exceeds the configured cap",
  "transaction fee cap exceeded",
  // The nonce is further ahead than the pool allows.
  "nonce too high",
  "nonce too far in future",
  "nonce is too distant",
  "noncegap",
  // The pool is full or not running.
  "txpool is full",
  "transaction pool is full",
  "sub-pool is full",
  "pool already terminated",
  "transaction pool not enabled",
  "node is syncing",
  "initial sync is still in progress",
];

/** The first match counts: a refused replacement is also called underpriced. */
const ADVICE: readonly (readonly [phrases: readonly string[], advice: string])[] = [
  [
    NONCE_PENDING,
    "Another payment from this account is still waiting, and only a higher fee would replace it. Try again once it has gone through, or with a higher fee if you want to replace it.",
  ],
  [DELEGATED, "Try again once your earlier payment has gone through."],
  [FEE_TOO_LOW, "Its fee is too low. Try again, with a higher fee if you can choose one."],
  [
    NONCE_USED,
    "Another payment from this account, perhaps from another wallet with the same phrase, has just taken its place. Try again.",
  ],
  [
    LACKS_ETHER,
    "The account doesn't have enough ether for the payment and its network fee. Add some ether, or send less.",
  ],
];

/** The server rejected the request without reading it, or redirected it, which isn't followed. */
const TURNED_AWAY_STATUSES = [301, 302, 303, 307, 308, 401, 402, 403, 404, 405, 429, 451];

const NEVER_CONNECTED_CODES = new Set([
  "ECONNREFUSED",
  "ENOTFOUND",
  "EHOSTUNREACH",
  "ENETUNREACH",
  "EAI_AGAIN",
  "UND_ERR_CONNECT_TIMEOUT",
  "CERT_HAS_EXPIRED",
  "CERT_NOT_YET_VALID",
  "CERT_REVOKED",
  "CERT_UNTRUSTED",
  "CERT_REJECTED",
  "CERT_SIGNATURE_FAILURE",
  "DEPTH_ZERO_SELF_SIGNED_CERT",
  "SELF_SIGNED_CERT_IN_CHAIN",
  "UNABLE_TO_GET_ISSUER_CERT",
  "UNABLE_TO_GET_ISSUER_CERT_LOCALLY",
  "UNABLE_TO_VERIFY_LEAF_SIGNATURE",
  "INVALID_CA",
  "ERR_TLS_CERT_ALTNAME_INVALID",
]);

export function sendOutcome(error: unknown): SendOutcome {
  if (isNotSent(error)) return "unsent";
  if (error instanceof RpcError) {
    if (isAlreadyKnown(error)) return "known";
    return refusalKind(error) ? "rejected" : "lost";
  }
  if (error instanceof TransportError && error.httpStatus !== undefined) {
    return TURNED_AWAY_STATUSES.includes(error.httpStatus) ? "unsent" : "lost";
  }
  const failures = socketFailures(error);
  return failures.length > 0 && failures.every(neverConnected) ? "unsent" : "lost";
}

/** Whether the request reached a server, which may then have read the payment. */
export function hasAnswered(error: Error): boolean {
  if (isNotSent(error)) return false;
  return error instanceof RpcError || (error as TransportError).httpStatus !== undefined;
}

/** Null if the error isn't a node's refusal. */
export function refusalKind(error: unknown): RefusalKind | null {
  if (!(error instanceof RpcError) || isNotSent(error) || isAlreadyKnown(error)) return null;
  // Checked first, since it leaves the payment a chance.
  if (error.message.toLowerCase() === "syncing" || saysOneOf(POLICIES, error)) return "policy";
  return saysOneOf(VERDICTS, error) ? "verdict" : null;
}

/** The node says that a transaction with this nonce has been mined, perhaps this very one. */
export function isNonceUsed(error: Error): boolean {
  return saysOneOf(NONCE_USED, error);
}

/** What the user can do about a refusal. "" if the node's own words are all that is known. */
export function adviseOn(refusal: Error): string {
  return ADVICE.find(([phrases]) => saysOneOf(phrases, refusal))?.[1] ?? "";
}

function saysOneOf(phrases: readonly string[], { message }: Error): boolean {
  return phrases.some((phrase) => message.toLowerCase().includes(phrase));
}

function isAlreadyKnown({ message }: RpcError): boolean {
  return ALREADY_KNOWN.some((pattern) => pattern.test(message));
}

interface SocketFailure {
  code: string;
  syscall?: unknown;
}

/** A host with several addresses has one for each. The error that lists them only repeats one. */
function socketFailures(error: unknown): SocketFailure[] {
  if (!(error instanceof Error)) return [];
  const { code, cause, errors } = error as { code?: unknown; cause?: unknown; errors?: unknown };
  if (Array.isArray(errors) && errors.length > 0) return errors.flatMap(socketFailures);
  const own = typeof code === "string" ? [error as unknown as SocketFailure] : [];
  return [...own, ...socketFailures(cause)];
}

/** `ETIMEDOUT` can also mean that an established connection went silent. */
function neverConnected({ code, syscall }: SocketFailure): boolean {
  return NEVER_CONNECTED_CODES.has(code) || (code === "ETIMEDOUT" && syscall === "connect");
}
