// The plug-ins on this computer. Turning one on or off here takes effect at the next start.
import { Puzzle } from "lucide-static";
import { render } from "preact";
import type { DiscoveredPlugin } from "../../../contract/records/application.js";
import { revealFolder } from "../../lib/settings/reveal-folder.js";
import { ActionRow } from "../../lib/settings/settings.js";
import { $, setText } from "../../lib/ui/dom.js";
import { Icon } from "../../lib/ui/icon.js";
import { askYesOrNo } from "../../lib/ui/question.js";
import { mayCloseWallet } from "../session/close-question.js";
import { confirmOrExplain } from "./confirm-or-explain.js";

/** The outcome of turning a plug-in on or off. */
interface Outcome {
  /**
   * Matched against the plug-in's name, so the text appears in that plug-in's row alone.
   */
  name: string;
  text: string;
  isProblem?: boolean;
}

const PRELOAD_DELAY_MS = 50;

/** The list as last loaded. */
let known: DiscoveredPlugin[] | undefined;
/** The plug-in that is being turned on or off. */
let changing = "";
/**
 * Just one outcome is kept, and each visit or new change clears it. The rows read this and the
 * variables above directly, so a new value shows only after paint has run.
 */
let outcome: Outcome | undefined;

/**
 * The list element is left empty here, because paint renders into it separately. This tab must
 * therefore be in the page before paint is called.
 */
export function PluginsTab() {
  return (
    <>
      <div id="pluginsList" class="card" />
      <div class="card">
        <ActionRow
          id="btnRevealPluginsFolder"
          title="Reveal plugins folder"
          text={
            <>
              To add a plugin, put its folder into{" "}
              <span id="pluginsFolder">the plugins folder</span>. The list above shows it the next
              time you open Settings.
            </>
          }
          noteId="pluginsFolderNote"
        />
      </div>
    </>
  );
}

export function initPlugins(): void {
  $("btnRevealPluginsFolder").addEventListener("click", () =>
    revealFolder(plugins.revealFolder, "pluginsFolderNote"),
  );
  // If the path can't be read, the general words "the plugins folder" stay in the text.
  zano.getPaths().then(
    ({ pluginsDir }) => setText($("pluginsFolder"), pluginsDir),
    () => {},
  );
  // Load the list early, so that the tab shows it at once when it is first opened.
  setTimeout(() => void load().catch(() => {}), PRELOAD_DELAY_MS);
}

/** Called at every visit to Settings. */
export async function renderPluginsList(): Promise<void> {
  outcome = undefined;
  // Painting before the load shows the previous list at once, or the loading text if there is none
  // yet.
  paint();
  try {
    await load();
    paint();
  } catch (error) {
    // After a failed reload, an earlier list stays on view; the error takes its place only when
    // there is nothing to show.
    if (!known) paint(`Failed to load plugins: ${(error as Error).message}`);
  }
}

async function load(): Promise<void> {
  // The assignment happens after the wait, so a failed call leaves the earlier list untouched.
  known = await plugins.listAll();
}

function paint(text = "Loading plugins…"): void {
  // The text matters only until a list has been loaded. An empty array counts as loaded and goes
  // to List, which has its own message for it.
  render(known ? <List plugins={known} /> : <Message text={text} />, $("pluginsList"));
}

function List({ plugins }: { plugins: DiscoveredPlugin[] }) {
  if (!plugins.length) return <Message text="No plugins discovered." />;
  return (
    <>
      {plugins.map((plugin) => (
        <PluginRow key={plugin.name} {...plugin} />
      ))}
    </>
  );
}

function Message({ text }: { text: string }) {
  return <p class="emptyState muted">{text}</p>;
}

function PluginRow(plugin: DiscoveredPlugin) {
  const { name, displayName, version, description, enabled, loadError, hasData } = plugin;
  return (
    <div class="row settingsRow">
      <Icon of={Puzzle} />
      <div class="rowText">
        <h2>
          {displayName} <span class="muted">v{version}</span> <Badge {...plugin} />
        </h2>
        {description && <p>{description}</p>}
        {loadError && <p class="settingsRowNote problem">Load error: {loadError}</p>}
        {hasData && <p>local data on disk</p>}
        {outcome?.name === name && (
          <p
            class={outcome.isProblem ? "settingsRowNote problem" : "settingsRowNote"}
            role="status"
          >
            {outcome.text}
          </p>
        )}
      </div>
      <input
        class="switch"
        type="checkbox"
        role="switch"
        aria-label={displayName}
        title={`${enabled ? "Disable" : "Enable"} ${displayName}`}
        // During a change, the switch stays where the user has put it.
        checked={enabled !== (changing === name)}
        disabled={changing !== ""}
        onChange={() => void change(plugin)}
      />
    </div>
  );
}

/**
 * A load error outranks the rest. Otherwise the chip compares the setting with what is running:
 * enabled true and loaded false asks for a restart, and turning the plug-in off again makes both
 * false, so the chip goes away.
 */
function Badge({ enabled, loaded, loadError }: DiscoveredPlugin) {
  if (loadError) return <span class="chip bad">Failed</span>;
  return enabled === loaded ? null : <span class="chip warning">Restart required</span>;
}

/**
 * Turning a plug-in on needs the password, turning it off doesn't. The setting is stored and the
 * list read again before a restart is offered, so declining the restart doesn't undo the change.
 */
async function change({ name, displayName, enabled: wasEnabled }: DiscoveredPlugin): Promise<void> {
  const enabled = !wasEnabled;
  const tell = (text: string, isProblem = false) => {
    outcome = { name, text, isProblem };
    paint();
  };
  outcome = undefined;
  // This disables all the switches and flips this one: for a plug-in that is off, false !== true
  // draws it as on.
  changing = name;
  paint();
  try {
    // A refusal returns from inside the try block, so the finally block still frees the switches
    // and draws this one as off again.
    if (enabled && !(await mayTurnOn(displayName, (problem) => tell(problem, true)))) return;
    await plugins.setEnabled(name, enabled);
    // The list is reloaded while the change is still marked. If the mark were cleared first, a
    // repaint with the old list would make the switch jump back.
    await load();
  } catch (error) {
    return tell(`Failed to toggle ${displayName}: ${(error as Error).message}`, true);
  } finally {
    changing = "";
    paint();
  }
  const choice = enabled ? "enabled" : "disabled";
  // "Later" and a refusal to close the wallet both end here, with the change stored and waiting
  // for the next start.
  if (!(await mayRestart(displayName, choice))) {
    return tell(`${displayName}: ${choice} — restart to apply.`);
  }
  try {
    await zano.appRelaunch();
  } catch (error) {
    const reason = (error as Error).message;
    tell(`Couldn't relaunch automatically (${reason}). Please quit and reopen the app.`, true);
  }
}

/**
 * Returns true only after the right answer to the password question. While the wallet is locked,
 * the reason goes through sayProblem into the plug-in's own row.
 */
function mayTurnOn(displayName: string, sayProblem: (text: string) => void): Promise<boolean> {
  return confirmOrExplain({
    title: `Turn on ${displayName}`,
    hint: "This plug-in can read your password and seed phrase, and pay from your wallets. Turn it on only if you trust its maker.",
    locked: `Unlock the wallet to turn on ${displayName}.`,
    sayProblem,
  });
}

async function mayRestart(displayName: string, choice: "enabled" | "disabled"): Promise<boolean> {
  const restarts = await askYesOrNo({
    id: "pluginRestartDialog",
    title: `${choice === "enabled" ? "Enable" : "Disable"} ${displayName}?`,
    text: `${displayName} has been ${choice}. Restart Zuderud Eviduv now so the change takes effect?`,
    no: "Later",
    yes: "Restart now",
  });
  // The question about closing the wallet comes only after "Restart now", since "Later" closes
  // nothing.
  return restarts && mayCloseWallet();
}
