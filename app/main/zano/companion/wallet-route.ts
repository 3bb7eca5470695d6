// Calls that the wallet program answers. Its secret changes at every start and the extension's doesn't, so
// the proxy signs each request again.
import type { IncomingHttpHeaders } from "node:http";
import { markSendOutcomeUnknown, WALLET_BUSY_ERROR } from "../../../contract/error-marks.js";
import { answeredError } from "../../request-errors.js";
import { isJsonRpcAnswer } from "../../wallet-program/send-outcome.js";
import { walletRpcUrl } from "../../wallet-program/started-program.js";
import { broadcastsTransaction, makesTransaction } from "../../wallets/rpc-policy.js";
import { REFUSED_TOKEN_STATUS, signCompanionToken } from "../program/access-token.js";
import { checkPayment, followPayment, pauseScan, storeWallet } from "../program/index.js";
import { type Answer, forward, JSON_TYPE, refuse } from "./answer.js";

/** It returns the seed phrase. */
const REFUSED_WALLET_METHOD = "get_restore_info";
/** The extension may ask for a whole history, which takes a kilobyte or two for each payment. */
const WALLET_LIMITS = { timeoutMs: 120_000, maxBytes: 50_000_000 };
/** Replaces the wallet program's own message, which reads as if the payment had been refused. */
const OUTCOME_UNKNOWN_TEXT = markSendOutcomeUnknown(
  "The wallet got no confirmation, so this may have gone out. Check its history before you try again.",
);

/** `mw_get_wallets` returns it. Inside a JSON string the quotes are escaped, so such text doesn't match. */
const SECRET_VIEW_KEY = /("view_sec_key"\s*:\s*)"[^"]*"/g;

const CONTROL_CHARACTERS = new Map(Object.entries({ b: "\b", f: "\f", n: "\n", r: "\r", t: "\t" }));

export interface WalletRouteOptions {
  walletIp: string;
  walletPort: number;
  /** The headers that the wallet program requires besides the token. */
  getWalletRpcHeaders: (url: string) => Record<string, string>;
  /** Null while no wallet program accepts calls. */
  getWalletSecret: () => string | null;
}

/** Returns null when the request is allowed. */
export function refuseSeedExport(body: Buffer): Answer | null {
  if (!decodeAsWallet(body).includes(REFUSED_WALLET_METHOD)) return null;
  const message = `${REFUSED_WALLET_METHOD} isn't available through the Companion bridge.`;
  return refuse(403, -32601, message);
}

export function createWalletRoute(options: WalletRouteOptions) {
  const url = walletRpcUrl(options.walletIp, options.walletPort);
  return async function askWallet(
    method: string,
    body: Buffer<ArrayBuffer>,
    received: IncomingHttpHeaders,
  ): Promise<Answer> {
    const secret = options.getWalletSecret();
    if (!secret) return refuse(502, -32000, "Wallet RPC unreachable.");
    const headers = {
      "Content-Type": received["content-type"] ?? JSON_TYPE,
      "Zano-Access-Token": signCompanionToken(secret, body),
      ...options.getWalletRpcHeaders(url),
    };
    const mayPay = broadcastsTransaction("wallet:rpc", method);
    const mayHaveGoneOut = followPayment();
    try {
      if (makesTransaction("wallet:rpc", method)) await checkPayment();
      const call = () => forward(url, body, headers, WALLET_LIMITS);
      const answer = blankSecretKeys(await pauseScan(call));
      // The token was valid when it was sent, and expired while the wallet program was busy.
      if (answer.status === REFUSED_TOKEN_STATUS) return refuse(502, -32000, WALLET_BUSY_ERROR);
      if (!mayPay) return answer;
      void storeWallet();
      const failure = findFailure(answer);
      const isUnknown = failure !== null && (await mayHaveGoneOut(failure));
      return isUnknown ? refuse(answer.status, -32000, OUTCOME_UNKNOWN_TEXT) : answer;
    } catch (error) {
      if (mayPay && (await mayHaveGoneOut(error))) {
        void storeWallet();
        return refuse(502, -32000, OUTCOME_UNKNOWN_TEXT);
      }
      const { name, message } = error as Error;
      const reason = name === "TimeoutError" ? "Wallet RPC timeout." : message;
      return refuse(502, -32000, reason || "Wallet RPC unreachable.");
    }
  };
}

/** Done for every reply, because the wallet program may read another method in a request than the proxy does. */
function blankSecretKeys(answer: Answer): Answer {
  const { body } = answer;
  if (!Buffer.isBuffer(body) || !body.includes('"view_sec_key"')) return answer;
  // Latin-1 keeps every other byte as it is.
  const text = body.toString("latin1").replace(SECRET_VIEW_KEY, '$1""');
  return { ...answer, body: Buffer.from(text, "latin1") };
}

/** Returns null for a payment that was made. An answer in another form may come from anywhere. */
function findFailure({ status, body }: Answer): Error | null {
  if (status >= 400) return answeredError(`HTTP ${status}`);
  const reply = parseReply(String(body));
  if (!isJsonRpcAnswer(reply)) return new Error("Not an answer of the wallet program");
  const { error } = reply as { error?: { message?: string } };
  return error ? answeredError(error.message ?? "") : null;
}

function parseReply(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Decodes escapes as the wallet program does, which drops characters above U+00FF. */
function decodeAsWallet(body: Buffer): string {
  return body
    .toString("latin1")
    .replace(/\\(?:u([0-9a-f]{4})|([^]))/gi, (_, hex: string | undefined, other: string) => {
      if (hex === undefined) return CONTROL_CHARACTERS.get(other) ?? other;
      const code = parseInt(hex, 16);
      return code <= 0xff ? String.fromCharCode(code) : "";
    });
}
