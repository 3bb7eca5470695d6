import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { saveChoice } from "../../lib/settings/saved-choice.js";
import { initWalletSettings, tellInSettings } from "../../lib/settings/wallet-settings.js";
import { $ } from "../../lib/ui/dom.js";
import { refreshHistory } from "../history/rows.js";
import { isUnlocked, session } from "../state.js";
import { onViewShown, switchView } from "../views.js";

const spamFilterRow = { noteId: "spamFilterNote", show: showSpamFilter };

export function initSettings(): void {
  initWalletSettings({
    engine: eth,
    session,
    switchView,
    onViewShown,
    showOwnRows: showSpamFilter,
  });
  const toggle = getToggle();
  toggle.addEventListener("change", () => void filterSpam(toggle.checked));
}

const getToggle = () => $<HTMLInputElement>("spamFilterToggle");

function showSpamFilter({ ethereum }: WindowConfiguration): void {
  getToggle().checked = ethereum.tokenSpamFilter;
}

async function filterSpam(tokenSpamFilter: boolean): Promise<void> {
  if (!(await saveChoice(spamFilterRow, { ethereum: { tokenSpamFilter } }))) return;
  tellInSettings(
    tokenSpamFilter
      ? "Token spam filter enabled. History shows only tokens from your token list."
      : "Token spam filter disabled. History shows every transfer the indexer reports — treat unknown tokens as scams.",
  );
  // The filter applies from the next answer on.
  if (isUnlocked()) await refreshHistory().catch(() => {});
}
