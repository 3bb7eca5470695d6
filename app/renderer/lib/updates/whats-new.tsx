// Tells the user once what is new in a version, because updates install silently.
import { render } from "preact";
import type { WindowConfiguration } from "../../../contract/records/configuration.js";
import { readConfiguration, saveConfiguration } from "../page/configuration.js";
import { $, setText } from "../ui/dom.js";
import { showUnasked } from "../ui/show-dialog.js";
import { WHATS_NEW, type ReleaseNotes } from "./release-notes.js";
import { compareVersions } from "./versions.js";

/** How many releases to show to a user whose last version isn't known. */
const UNKNOWN_SEEN_VERSIONS = 3;

export interface Release {
  version: string;
  notes: string[];
}

let wasShown = false;

/** The releases after `seen` up to `current`, newest first. A repeated note is listed only in the newest. */
export function collectNotesSince(
  seen: string,
  current: string,
  table: ReleaseNotes = WHATS_NEW,
): Release[] {
  const isUpTo = (version: string, limit: string) => {
    const order = compareVersions(version, limit);
    return order !== null && order <= 0;
  };
  const versions = Object.keys(table)
    .filter((version) => isUpTo(version, current))
    .sort((a, b) => compareVersions(b, a)!);
  const unseen =
    compareVersions(seen, current) === null
      ? versions.slice(0, UNKNOWN_SEEN_VERSIONS)
      : versions.filter((version) => !isUpTo(version, seen));

  const known = new Set([""]);
  const isNew = (note: string) => {
    const text = note.trim().toLowerCase();
    return !known.has(text) && known.add(text);
  };
  return unseen
    .map((version) => ({ version, notes: table[version]!.filter(isNew) }))
    .filter(({ notes }) => notes.length > 0);
}

/** The items of a list. */
export function ReleaseList({ releases }: { releases: Release[] }) {
  const items = releases.map(({ notes }) => notes.map((note) => <li>{note}</li>));
  if (releases.length === 1) return items[0];
  return releases.map(({ version }, index) => (
    <li class="release">
      <h3>v{version}</h3>
      <ul class="notes">{items[index]}</ul>
    </li>
  ));
}

/** Called at the start of a page. A fresh install has nothing new to announce. */
export async function initWhatsNew(config: WindowConfiguration): Promise<void> {
  const { whatsNewSeenVersion, lastWalletPath, monero } = config;
  if (whatsNewSeenVersion || lastWalletPath || monero.lastWalletPath) return;
  try {
    const version = await zano.appGetVersion();
    if (version) await saveConfiguration({ whatsNewSeenVersion: version });
  } catch {
    // The user will then see the notes of the version that they have just installed.
  }
}

/** Called after an unlock. */
export async function maybeShowWhatsNew(): Promise<void> {
  if (wasShown) return;
  const answers = await Promise.all([zano.appGetVersion(), readConfiguration()]).catch(() => null);
  const [version, config] = answers ?? [];
  const seen = config?.whatsNewSeenVersion?.trim() ?? "";
  if (wasShown || !version || !config || seen === version) return;

  wasShown = true;
  // Saved first, so that a dialog that fails doesn't come back at every start.
  await saveConfiguration({ whatsNewSeenVersion: version }).catch(() => {});
  if (compareVersions(seen, version) === 1) return;
  showNotes(version, collectNotesSince(seen, version));
}

function showNotes(version: string, releases: Release[]): void {
  setText($("whatsNewVersion"), `Wallet has been updated to v${version}.`);
  $("whatsNewVersion").toggleAttribute("hidden", releases.length > 1);
  const list = $("whatsNewList");
  render(<ReleaseList releases={releases} />, list);
  list.toggleAttribute("hidden", !releases.length);
  showUnasked($("whatsNewDialog"));
}
