// Interprets what a server says instead of taking a payment. Servers choose their own words, so these are
// only classified: records keep a code, the user reads the wallet's sentences, and the log gets a cleaned
// quote.
import type { AnswerView } from "../../../contract/records/bitcoin.js";
import type { AnswerCode, BroadcastAnswer } from "../model.js";

/** The server already has this very transaction, so the payment went out. */
const ALREADY_KNOWN_RE =
  /txn-already-in-mempool|txn-already-known|txn-same-nonwitness-data-in-mempool|already in (?:the )?block ?chain|already in utxo set|already have transaction/i;

/** A problem on the server's side is no verdict on the transaction, whatever else the message says. */
const SERVER_TROUBLE_RE =
  /internal error|timeout|time out|timed out|timedout|busy|unavailable|connection|warming up|loading block|overload|rate limit|excessive|try again/i;

const IF_IT_GOES_ON = "If this goes on, choose another server in Settings.";

interface Answer {
  /** Only refusals have one. */
  match?: RegExp;
  /** A clause that follows a colon. */
  says: string;
  /** What to do differently when making the payment again. */
  again?: string;
  /** What the user can do while the payment is open. */
  open?: string;
}

/** The order matters: the first match is the reason. */
const ANSWERS: Readonly<Record<AnswerCode, Answer>> = {
  conflict: {
    match: /mempool-conflict|rejecting replacement|replacement-failed/i,
    says: "another unconfirmed transaction spends one of the same coins",
  },
  "inputs-missing": {
    match: /inputs-missingorspent|missing inputs|missinginputs/i,
    says: "one of the coins it spends is missing or already spent",
  },
  "fee-too-low": {
    match: /min relay fee not met|min fee not met|insufficient fee/i,
    says: "its fee is lower than the server accepts right now",
    again:
      "Choose a higher fee, or, if the fee is already an ordinary one, another server in Settings.",
    open: "To pay a higher fee, give up on it and make the payment again; if the fee is already an ordinary one, choose another server in Settings.",
  },
  "too-long-chain": {
    match: /too-long-mempool-chain|too-large-cluster|TRUC-violation/i,
    says: "it spends coins from too long a chain of unconfirmed transactions",
    again: "Wait for the next block.",
  },
  "mempool-full": {
    match: /mempool full/i,
    says: "the server's queue of waiting transactions is full",
  },
  "bad-signature": {
    match: /script-verify-flag/i,
    says: "the server says one of its signatures is not valid",
  },
  dust: {
    match: /\bdust\b/i,
    says: "one of its outputs is too small to be relayed",
  },
  "not-final": {
    match: /non-final|non-BIP68-final/i,
    says: "it cannot be included in a block yet",
  },
  "fee-too-high": {
    match: /max-fee-exceeded|absurdly-high-fee|fee exceeds maximum/i,
    says: "the server considers its fee too high",
  },
  malformed: {
    match: /TX decode failed|bad-txns-|tx-size|scriptpubkey|scriptsig/i,
    says: "the server does not accept it as a valid transaction",
  },
  other: {
    says: "the server gave a reason this wallet does not recognise",
    open: IF_IT_GOES_ON,
  },
  "server-trouble": {
    says: "the server reported a problem of its own",
    open: IF_IT_GOES_ON,
  },
};

const QUOTE_MAX = 80;

export function meansAlreadyKnown(message: string): boolean {
  return ALREADY_KNOWN_RE.test(message);
}

/**
 * An answer counts as a refusal only if the wallet recognises it as one and nothing in it says otherwise.
 * If a payment went out and was called refused, the user would pay twice.
 */
export function describeAnswer(message: string): BroadcastAnswer {
  if (SERVER_TROUBLE_RE.test(message)) return { refused: false, code: "server-trouble" };
  const code = findRefusal(message);
  return code ? { refused: true, code } : { refused: false, code: "other" };
}

function findRefusal(message: string): AnswerCode | undefined {
  // Any other "already" may be another way to say that the server has the transaction.
  if (meansAlreadyKnown(message) || /already/i.test(message)) return undefined;
  const codes = Object.keys(ANSWERS) as AnswerCode[];
  return codes.find((code) => ANSWERS[code].match?.test(message));
}

/** Reads an answer back from disk. The first versions saved the server's own words. */
export function sanitizeAnswer(stored: unknown): BroadcastAnswer | null {
  if (typeof stored === "string") return stored.trim() ? describeAnswer(stored) : null;
  if (typeof stored !== "object" || stored === null) return null;
  const { code, refused } = stored as Record<string, unknown>;
  if (typeof code !== "string") return null;
  if (!isAnswerCode(code)) return { refused: false, code: "other" };
  return { refused: isRefusal(code) && refused !== false, code };
}

export function answerView(answer: BroadcastAnswer | null): AnswerView | null {
  if (!answer) return null;
  const { says, open = "" } = ANSWERS[answer.code];
  return { refused: answer.refused && isRefusal(answer.code), reason: says, advice: open };
}

/** Whether a server that dropped a payment may have done so because of its fee. */
export function maybeForItsFee(answer: BroadcastAnswer | null): boolean {
  return !answer?.refused || answer.code === "fee-too-low" || answer.code === "mempool-full";
}

/** Ends a sentence about a payment that has to be made again. */
export function answerText(answer: BroadcastAnswer | null): string {
  if (!answer) return "";
  const { says, again } = ANSWERS[answer.code];
  return again ? `${says}. ${again}` : `${says}.`;
}

function isAnswerCode(code: string): code is AnswerCode {
  return Object.hasOwn(ANSWERS, code);
}

function isRefusal(code: AnswerCode): boolean {
  return ANSWERS[code].match !== undefined;
}

/** One line for the log: no transaction, no id, nothing that could pass for the wallet's own words. */
export function safeQuote(message: string): string {
  const quote = message
    .replace(/^Electrum error:\s*/i, "")
    // Servers wrap a node's reason in these phrases.
    .replace(/the transaction was rejected by network rules\.?/gi, " ")
    .replace(/sendrawtransaction RPC error:?/gi, " ")
    // Some append the whole transaction.
    .replace(/\[[0-9a-f]{20,}\]/gi, " ")
    .replace(/[^A-Za-z0-9 .,:;()'-]/g, " ")
    .replace(/[A-Za-z0-9]{25,}/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return quote.length > QUOTE_MAX ? `${quote.slice(0, QUOTE_MAX - 3).trimEnd()}...` : quote;
}
