// Why a swap failed, or may have gone through after all, in words for the user.
import { isSendOutcomeUnknown } from "../../../contract/error-marks.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../lib/send/send-outcome.js";
import { describeStatus } from "../../lib/swap-view/form/quote-problem.js";
import { PAYMENT_FREEZE_WORDING } from "../send/refusals.js";
import { failureText } from "../wallet/calls.js";

/** The wallet didn't sign the swap. */
export class SwapWalletError extends Error {}

type SwapStage = "offer" | "sign" | "accept";

/** The first match counts. */
const WALLET_WORDINGS: [words: RegExp, text: string][] = [
  PAYMENT_FREEZE_WORDING,
  [/not_enough_money/i, "Insufficient funds for this swap (including the 0.01 ZANO fee)."],
  [
    /method not found|unknown method/i,
    "This wallet build does not expose ionic_swap_generate_proposal. Update simplewallet to a build that supports IONIC swaps.",
  ],
  [
    /^no_connection_to_daemon/,
    "The Zano node can't be reached, so nothing was swapped. Try again in a minute, or switch to a different node.",
  ],
  [
    /^wallet_busy/,
    "The wallet was busy for too long, so nothing was swapped. Try again in a minute.",
  ],
  [/unlock|wallet is locked/i, "Wallet is locked. Unlock it and try again."],
  [
    /not synchronized|not synced|not ready/i,
    "Wallet is still syncing. Wait for the backend to finish, then retry.",
  ],
  [
    /^(Wallet RPC error)?$/,
    "Wallet RPC error (no message returned). Check the backend log for details.",
  ],
];

interface ServerWording {
  stage?: SwapStage;
  status?: number;
  words?: RegExp;
  text: string;
}

/** The first row that matches in all its conditions counts. */
const SERVER_WORDINGS: ServerWording[] = [
  {
    status: 510,
    text: "Swap liquidity is unavailable right now. Please try again in a moment.",
  },
  {
    stage: "offer",
    status: 404,
    text: "That swap pair isn't currently supported. Pick a different asset combination.",
  },
  // The server states its limits in a different unit than the user's.
  {
    words: /exceeds the current maximum/i,
    text: "That's more than the swap server can fill in one trade right now. Try a smaller amount.",
  },
  {
    words: /below the current minimum/i,
    text: "That's below the swap server's minimum trade size right now. Try a larger amount.",
  },
  {
    stage: "accept",
    words: /drift/i,
    text: "The market price moved while you were confirming, so the quoted rate is no longer valid. Please try again — you'll get a fresh quote.",
  },
  {
    stage: "accept",
    status: 400,
    words: /expired/i,
    text: "Swap offer expired. Please try again.",
  },
  {
    stage: "accept",
    status: 400,
    words: /amount/i,
    text: "Swap amount mismatch. Please retry the swap.",
  },
  {
    stage: "accept",
    status: 400,
    words: /asset/i,
    text: "Swap asset mismatch. Please retry the swap.",
  },
  {
    stage: "accept",
    status: 403,
    text: "No available inputs in server wallet. Please wait a few minutes and try again.",
  },
  {
    stage: "accept",
    status: 500,
    words: /^$/,
    text: "Could not accept swap proposal. Please try again.",
  },
];

/** The main process's own wording, used if the server gave no reason or couldn't be reached. */
const WITHOUT_REASON = /^Q Dollar API /;
/** The server's own words only decide which text is shown. */
const REFUSED_TEXT = "The swap server refused this swap, so nothing was swapped. Please try again.";

/** `stage` matters because the server uses the same words for different problems. */
export function mapSwapError(error: unknown, { stage }: { stage?: SwapStage } = {}): string {
  if (!error) return "Unknown swap error";
  if (isSendOutcomeUnknown(error)) return SEND_OUTCOME_UNKNOWN_TEXT;
  const message = messageOf(error);
  const { status } = Object(error) as { status?: unknown };
  // The server has a wallet of its own, whose errors look the same.
  const isFromServer = typeof status === "number";
  if (error instanceof SwapWalletError || (!isFromServer && /wallet_rpc_error/i.test(message))) {
    // The message is already in the application's own words.
    const answer = failureText((error as Error).cause ?? error);
    const wording = WALLET_WORDINGS.find(([words]) => words.test(answer));
    return wording?.[1] ?? `Wallet error: ${failureText(error)}`;
  }
  const wording = SERVER_WORDINGS.find(
    (row) =>
      (row.stage ?? stage) === stage &&
      (row.status ?? status) === status &&
      (row.words?.test(message) ?? true),
  );
  if (wording) return wording.text;
  if (isFromServer && WITHOUT_REASON.test(message)) return describeStatus(status);
  // Without an answer, the message is the main process's own.
  return isFromServer && status > 0 ? REFUSED_TEXT : message;
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));
