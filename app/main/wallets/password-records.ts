// Checks of the password records for the request handlers.
import { AUTHORIZATION_REQUIRED_ERROR } from "../../contract/error-marks.js";
import type { Chain } from "../../contract/networks.js";
import type { MemberTarget } from "../../contract/records/groups.js";
import { getConfig } from "../config/config.js";
import { wipeKeys } from "../notes/keys.js";
import { waitForDrive } from "../silent-drives.js";
import { normalizeWalletPath } from "../wallet-path.js";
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

/** Call it before anything can read a phrase. Unlike the check before a payment, it can't be turned off. */
export function assertPasswordConfirmed(chain: Chain): void {
  if (!hasGrantFor(chain)) throw new Error(AUTHORIZATION_REQUIRED_ERROR);
}

/** Call it before a payment. The user can turn this confirmation off. */
export function assertMaySpend(chain: Chain): void {
  if (spendConfirmRequired()) assertPasswordConfirmed(chain);
}

/** The last wallet that was to be opened on each chain. */
const openings = new Map<Chain, symbol>();

/** Await it before a wallet is opened. Throws if the user has left the wallet meanwhile. */
export async function waitToOpen({ chain, walletFile }: MemberTarget): Promise<void> {
  const opening = Symbol();
  openings.set(chain, opening);
  const isCancelled = () => openings.get(chain) !== opening;
  await waitForDrive(walletFile, { isCancelled });
  if (isCancelled())
    throw new Error("The wallet was closed while it was opening. Unlock it again.");
}

/** Call it when a close is requested: by its end another wallet may be open, with its own record. */
export function endSession(chain: Chain): void {
  openings.delete(chain);
  walletSession.forgetPassword({ chain });
}

let lastZanoWallet: string | undefined;

/** Call it when the Zano wallet program has started; the record is proven once the program accepts the password. */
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
