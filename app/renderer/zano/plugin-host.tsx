// Puts the plug-ins that the user enabled into the page. Each has a view of its own, which its entries
// in the sidebar open.
import { Puzzle } from "lucide-static";
import { render } from "preact";
import type { PluginEntry } from "../../contract/records/application.js";
import { markNavigationItem } from "../lib/page/views.js";
import { Icon } from "../lib/ui/icon.js";
import { getSessionPassword, state } from "./state.js";
import { onViewShown } from "./views.js";
import { describeAsset } from "./wallet/balances/holdings.js";

/** Everything that a plug-in's page module is given. */
interface PluginApi {
  pluginName: string;
  /** Calls a handler that the plug-in has registered in the main process. */
  invoke: (channel: string, ...args: unknown[]) => Promise<unknown>;
  /** Null while the wallet is locked. */
  getWalletSessionPassword: () => string | null;
  getWalletBalances: () => WalletBalance[];
}

interface WalletBalance {
  assetId: string;
  ticker: string;
  decimalPoint: number;
  /** Decimal text, like `unlockedAtomic`. */
  totalAtomic: string;
  unlockedAtomic: string;
}

interface PluginPage {
  mount?: (container: HTMLElement, api: PluginApi) => unknown;
  unmount?: (container: HTMLElement) => unknown;
}

interface MountedPlugin {
  entry: PluginEntry;
  container: HTMLElement;
  /** Set when the plug-in is first opened, and cleared if loading fails. */
  page?: Promise<PluginPage>;
}

const DEFAULT_DECIMAL_POINT = 12;
/** This plug-in has a lock screen of its own. */
const SELF_LOCKING_NAMESPACE = "tessera";

const findSlot = (name: "nav" | "view") =>
  document.querySelector<HTMLElement>(`[data-plugin-${name}-slot]`)!;

export async function initPluginHost(): Promise<void> {
  const entries = await plugins.list().catch((error: unknown) => {
    console.error("[plugin-host] failed to list plugins:", error);
    return [];
  });
  const mounted = entries.map(addPlugin);
  showNavigation(mounted);
  onViewShown(hidePlugins);
  announceWalletState();
  addEventListener("pagehide", () => void Promise.all(mounted.map(unmount)), { once: true });
}

function addPlugin(entry: PluginEntry): MountedPlugin {
  const container = document.createElement("section");
  container.id = `pluginView_${entry.name}`;
  container.className = "view hidden";
  findSlot("view").append(container);
  return { entry, container };
}

function showNavigation(mounted: MountedPlugin[]): void {
  const buttons = mounted.flatMap((plugin) =>
    plugin.entry.nav
      .filter(({ id, label }) => id && label)
      .map(({ id, label }) => (
        <button
          id={`pluginNav_${plugin.entry.name}_${id}`}
          class="navItem"
          type="button"
          onClick={({ currentTarget }) => open(plugin, currentTarget)}
        >
          <Icon of={Puzzle} />
          <span class="navLabel">{label}</span>
        </button>
      )),
  );
  render(<>{buttons}</>, findSlot("nav"));
}

/** Hides the wallet's own views too, and deselects their entries. */
function open(plugin: MountedPlugin, button: HTMLElement): void {
  for (const view of document.querySelectorAll(".view")) {
    view.classList.toggle("hidden", view !== plugin.container);
  }
  markNavigationItem(button.id);
  void mount(plugin);
}

async function mount(plugin: MountedPlugin): Promise<void> {
  const { name } = plugin.entry;
  try {
    plugin.page ??= loadPage(plugin);
    await plugin.page;
  } catch (error) {
    plugin.page = undefined;
    console.error(`[plugin-host] failed to load renderer for "${name}":`, error);
    const heading = document.createElement("h1");
    heading.textContent = "Plugin failed to load";
    const line = document.createElement("p");
    line.textContent = `${name}: ${error instanceof Error ? error.message : String(error)}`;
    plugin.container.replaceChildren(heading, line);
  }
}

async function loadPage({ entry, container }: MountedPlugin): Promise<PluginPage> {
  container.replaceChildren();
  if (!entry.rendererUrl) return {};
  const page = (await import(entry.rendererUrl)) as PluginPage;
  await page.mount?.(container, createApi(entry));
  return page;
}

function createApi({ name, ipcNamespace }: PluginEntry): PluginApi {
  return Object.freeze({
    pluginName: name,
    invoke: (channel: string, ...args: unknown[]) =>
      plugins.invoke(`${ipcNamespace}:${channel}`, ...args),
    getWalletSessionPassword: () => getSessionPassword() || null,
    getWalletBalances,
  });
}

function getWalletBalances(): WalletBalance[] {
  return [...state.balancesById].map(([assetId, { totalAtomic, unlockedAtomic }]) => {
    const { ticker, decimalPoint = DEFAULT_DECIMAL_POINT } = describeAsset(assetId);
    return {
      assetId,
      ticker,
      decimalPoint,
      totalAtomic: String(totalAtomic),
      unlockedAtomic: String(unlockedAtomic),
    };
  });
}

/** Called when one of the wallet's own views is shown again. */
function hidePlugins(): void {
  for (const view of findSlot("view").children) view.classList.add("hidden");
  for (const item of findSlot("nav").children) item.classList.remove("active");
}

/** Tells the plug-ins' pages about each change of the wallet program's status. */
function announceWalletState(): void {
  let last: string | undefined;
  const tell = (name: string, detail: object) => dispatchEvent(new CustomEvent(name, { detail }));
  zano.onSimplewalletState(({ status }) => {
    if (status === last) return;
    last = status;
    tell("plugin-host:wallet-state", { status });
    if (status !== "running") tell(`${SELF_LOCKING_NAMESPACE}:locked`, { source: "wallet-state" });
  });
}

async function unmount({ entry, container, page }: MountedPlugin): Promise<void> {
  try {
    await (await page)?.unmount?.(container);
  } catch (error) {
    console.error(`[plugin-host] plugin unmount failed: "${entry.name}"`, error);
  }
}
