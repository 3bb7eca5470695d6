// Registers an alias for the open wallet. As with a payment, it may have gone out even if no answer
// came.
import {
  AUTHORIZATION_REQUIRED_ERROR,
  isSendOutcomeUnknown,
  NODE_AWAY_ERROR,
  WALLET_BUSY_ERROR,
} from "../../../contract/error-marks.js";
import { ZANO_ASSET_ID } from "../../../contract/zano-assets.js";
import { createLogger } from "../../lib/logger.js";
import { describePending } from "../send/funds.js";
import { state } from "../state.js";
import { failureText, walletRpc } from "../wallet/calls.js";
import {
  forgetRegistration,
  type NotedRegistration,
  noteRegistration,
  noteTransaction,
} from "./registration-notes.js";

export interface Registration {
  name: string;
  /** The wallet's own address. */
  address: string;
  /** Whether the wallet is still open in the session in which the user confirmed the registration. */
  isCurrent: () => boolean;
}

export type RegistrationResult =
  | { outcome: "submitted"; txId: string }
  /** No answer came, but the chain shows the alias as the wallet's. */
  | { outcome: "registered" }
  /** No answer came, and the chain doesn't show the alias as the wallet's. */
  | { outcome: "unknown" }
  | { outcome: "noMoney" }
  /** Nothing was sent. */
  | { outcome: "refused"; reason: string };

const REGISTRATION_SESSION_ENDED_TEXT =
  "Nothing was sent because the wallet was locked or changed before the registration went out.";

const NOT_NOTED_TEXT =
  "Nothing was sent, because the wallet couldn't save a record of the registration first. Make sure that the disk has free space, restart the application and try again.";

const LOCKED_MONEY_TEXT = "Not enough unlocked ZANO to cover the burn + fee.";

/** The application's own refusals, with their texts for the user. */
const OWN_REFUSALS: Record<string, string> = {
  [AUTHORIZATION_REQUIRED_ERROR]: "Your password confirmation expired. Nothing was sent.",
  [NODE_AWAY_ERROR]: "The Zano node can't be reached. Nothing was sent.",
  [WALLET_BUSY_ERROR]: "The wallet was busy for too long. Nothing was sent. Try again in a minute.",
};
/** The wallet's refusals, with their texts for the user. The first match within a line counts. */
const WORDINGS: [RegExp, text: string][] = [
  [
    /already.*owns|wallet_rpc_error_code_alias_already|already registered/,
    "This wallet already owns an alias.",
  ],
  [/alias.*already|name.*taken|already exists/, "That alias is already taken on Zano."],
  [/wrong alias name|invalid alias|wrong_address - wrong alias/, "Invalid alias format."],
  [/not enough|insufficient/, LOCKED_MONEY_TEXT],
  [
    /tx_freeze_period/,
    "Nothing was sent. Zano is about to be upgraded, and its network registers no aliases for up to an hour. Try again after that.",
  ],
  [/tx_rejected/, "The Zano node refused this registration. Someone may have just taken the name."],
  [/wallet.*not.*open|wallet rpc/, "Wallet backend isn't ready. Try again in a moment."],
];

const log = createLogger("alias-register");

/** Never throws. Meanwhile, nothing else may stop the wallet or pay from it. */
export async function submitRegistration(registration: Registration): Promise<RegistrationResult> {
  state.sendInProgress = true;
  try {
    return await register(registration);
  } finally {
    state.sendInProgress = false;
  }
}

async function register(registration: Registration): Promise<RegistrationResult> {
  const { name, address, isCurrent } = registration;
  // The wallet fills in the price.
  const params = {
    al: { alias: name, address, tracking_key: "", comment: "" },
    authority_key: "",
  };
  const lastCheck = () => {
    if (!isCurrent()) throw new Error(REGISTRATION_SESSION_ENDED_TEXT);
  };
  let note: NotedRegistration;
  try {
    // The chain takes a while to show the alias, and the user may leave the wallet before it does.
    note = await noteRegistration(address, name);
  } catch (error) {
    log.warn("not noted:", error);
    return { outcome: "refused", reason: NOT_NOTED_TEXT };
  }
  log.info("registering alias", name, "for", `${address.slice(0, 8)}...`);
  try {
    const { result } = await walletRpc<{ tx_id?: string }>("register_alias", params, { lastCheck });
    if (result?.tx_id) {
      await noteTransaction(address, note, result.tx_id);
      return { outcome: "submitted", txId: result.tx_id };
    }
  } catch (error) {
    if (!isSendOutcomeUnknown(error)) {
      await forgetRegistration(address, note);
      return describeRefusal(error);
    }
  }
  const answer = await zano.resolveAlias(name).catch((error: unknown) => {
    log.debug("the outcome stays unknown:", error);
    return null;
  });
  if (!answer?.ok || answer.address !== address) return { outcome: "unknown" };
  if (isCurrent()) state.aliases.push(name);
  return { outcome: "registered" };
}

function describeRefusal(error: unknown): RegistrationResult {
  const text = failureText(error);
  const wording = WORDINGS.find(([words]) => words.test(text.toLowerCase()))?.[1];
  if (!wording && /not_enough_money/i.test(text)) {
    // The wallet program says the same about locked ZANO, which needs only a wait.
    const pending = describePending(ZANO_ASSET_ID);
    if (!pending) return { outcome: "noMoney" };
    return { outcome: "refused", reason: `${LOCKED_MONEY_TEXT} ${pending}` };
  }
  const reason = wording ?? OWN_REFUSALS[text] ?? (error as Error).message;
  return { outcome: "refused", reason: reason || "Wallet RPC error." };
}
