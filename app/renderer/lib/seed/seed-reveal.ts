// Shows the open wallet's secrets after its password has been typed again, and hides them when the session ends.
import type { createSession } from "../session/session.js";
import { createSeedPanel, type RevealedSecrets, type Secret } from "./seed-panel.js";
import { createSeedWarning, type SeedWarningOptions } from "./seed-warning.js";

type Session = Pick<ReturnType<typeof createSession>, "currentSession" | "onSessionChange">;

export interface SeedRevealOptions<Key extends string> extends Session, SeedWarningOptions {
  /** The secrets that the page's panel lists. */
  secrets: readonly Pick<Secret<Key>, "key" | "id">[];
  /** Fetches them from the main process. Throws with the message for the user. */
  fetchSecrets: (password: string) => Promise<RevealedSecrets<NoInfer<Key>>>;
}

export function createSeedReveal<Key extends string>({
  secrets,
  fetchSecrets,
  currentSession,
  onSessionChange,
  ...options
}: SeedRevealOptions<Key>) {
  const panel = createSeedPanel(secrets);
  const warning = createSeedWarning(options, revealSeedDialog);

  async function revealSeedDialog(isAwaited: () => boolean): Promise<void> {
    const password = options.getSessionPassword();
    if (!password) return;
    panel.close();
    const isCurrent = currentSession();
    const revealed = await fetchSecrets(password);
    if (!isCurrent() || !isAwaited()) return;
    warning.close();
    panel.show(revealed);
  }

  onSessionChange(() => {
    warning.close();
    panel.close();
  });
}
