import type { MemberTarget } from "../../../contract/records/groups.js";
import { forgetSendsOf } from "../send/send-attempts.js";
import { noteUnsavedSeed } from "./unsaved-seeds.js";

/** Called as soon as the file of a wallet with a new seed exists. Never throws. */
export async function noteNewWallet(wallet: MemberTarget): Promise<void> {
  await noteUnsavedSeed(wallet);
  await forgetSendsOf(wallet.walletFile);
}
