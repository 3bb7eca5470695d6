// Remembers new wallets whose words the user has neither saved nor deliberately skipped, so that a crash or a
// closed window doesn't lose them.
import type { MemberTarget } from "../../../contract/records/groups.js";
import { memberKey } from "../groups/group-status.js";
import { createLogger } from "../logger.js";
import { createKeptRecord } from "../page/kept-record.js";

const log = createLogger("seed");
const wallets = createKeptRecord<true>("zuderud_eviduv_unsaved_seeds");

export function isSeedUnsaved({ chain, walletFile }: MemberTarget): boolean {
  return wallets.read().has(memberKey(chain, walletFile));
}

export function noteUnsavedSeed({ chain, walletFile }: MemberTarget): Promise<void> {
  return change((entries) => entries.set(memberKey(chain, walletFile), true));
}

export async function forgetUnsavedSeed(wallet: MemberTarget): Promise<void> {
  if (!isSeedUnsaved(wallet)) return;
  await change((entries) => entries.delete(memberKey(wallet.chain, wallet.walletFile)));
}

/** Never throws, since the wallet works without this record. */
async function change(edit: (entries: Map<string, true>) => void): Promise<void> {
  await wallets.change(edit).catch((error) => log.warn("a new wallet was not noted:", error));
}
