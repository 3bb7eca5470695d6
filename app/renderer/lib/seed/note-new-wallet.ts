import type { MemberTarget } from "../../../contract/records/groups.js";
import { forgetSendsOf } from "../send/send-attempts.js";
import { noteUnsavedSeed } from "./unsaved-seeds.js";

/** Called for a wallet with a new seed, as soon as the name of its file is known. Never throws. */
export async function noteNewWallet(wallet: MemberTarget): Promise<void> {
  await noteUnsavedSeed(wallet);
  await forgetSendsOf(wallet.walletFile);
}
