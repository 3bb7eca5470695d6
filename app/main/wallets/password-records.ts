// What the request handlers ask of the password records.
import { AUTHORIZATION_REQUIRED_ERROR } from "../../contract/error-marks.js";
import type { Chain } from "../../contract/networks.js";
import { getConfig } from "../config/config.js";
import { wipeKeys } from "../notes/keys.js";
import { normalizeWalletPath } from "./wallet-path.js";
import * as walletSession from "./wallet-session.js";

/** Whether the password of the wallet open on this chain was confirmed a moment ago. */
export function hasGrantFor(chain: Chain): boolean {
  return walletSession.hasGrant({ chain });
}

export function spendConfirmRequired(): boolean {
  try {
    return getConfig().spendConfirm !== false;
  } catch {
    return true;
  }
}

/** Before a phrase is shown, which the user can't do without. */
export function assertPasswordConfirmed(chain: Chain): void {
  if (!hasGrantFor(chain)) throw new Error(AUTHORIZATION_REQUIRED_ERROR);
}

/** Before a payment, unless the user does without the question. */
export function assertMaySpend(chain: Chain): void {
  if (spendConfirmRequired()) assertPasswordConfirmed(chain);
}

/** Called when a close is asked for: by its end another wallet may be open, with a record of its own. */
export function endSession(chain: Chain): void {
  walletSession.end({ chain });
}

let lastZanoWallet: string | undefined;

/** The Zano wallet program was started; the record proves nothing until it has taken the password. */
export function beginZanoSession(start: {
  instance: number;
  walletFile: string;
  password: string;
}): void {
  const wallet = normalizeWalletPath(start.walletFile);
  if (lastZanoWallet !== undefined && lastZanoWallet !== wallet) wipeKeys();
  lastZanoWallet = wallet;
  walletSession.begin({ chain: "zano", ...start });
}
