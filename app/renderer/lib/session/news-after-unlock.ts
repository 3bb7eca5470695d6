import { askAboutUnsavedSeed } from "../seed/back-up-seed.js";
import { isSeedBackupShown } from "../seed/seed-backup.js";
import { maybeShowUpdateReady } from "../updates/update-ready.js";
import { maybeShowWhatsNew } from "../updates/whats-new.js";

const MAX_IDLE_WAIT_MS = 800;

/** Waits until the page has painted the wallet. An update is offered once the last one's notes are closed. */
export function queueNewsAfterUnlock(isUnlocked: () => boolean): void {
  requestIdleCallback(() => void showNews(isUnlocked), { timeout: MAX_IDLE_WAIT_MS });
}

async function showNews(isUnlocked: () => boolean): Promise<void> {
  if (!isUnlocked()) return;
  await askAboutUnsavedSeed();
  if (!isUnlocked() || isSeedBackupShown()) return;
  await maybeShowWhatsNew().catch(() => {});
  await maybeShowUpdateReady();
}
