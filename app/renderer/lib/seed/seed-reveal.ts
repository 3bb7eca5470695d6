// Shows the secrets of the open wallet to whoever has just typed its password, and to nobody after them.
import type { createSession } from "../session/session.js";
import { createSeedPanel, type RevealedSecrets, type Secret } from "./seed-panel.js";
import { createSeedWarning, type SeedWarningOptions } from "./seed-warning.js";

type Session = Pick<ReturnType<typeof createSession>, "currentSession" | "onSessionChange">;

export interface SeedRevealOptions<Key extends string> extends Session, SeedWarningOptions {
  /** As the page's panel lists them. */
  secrets: readonly Pick<Secret<Key>, "key" | "id">[];
  /** Asks the main process for them. Fails with what to tell the user. */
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
