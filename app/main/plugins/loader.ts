import { existsSync } from "node:fs";
import { mkdir, readdir } from "node:fs/promises";
import path from "node:path";
import { pathToFileURL } from "node:url";
import type { DiscoveredPlugin, PluginEntry } from "../../contract/records/application.js";
import { desktop } from "../../shell/index.js";
import { getConfig, setConfig } from "../config/config.js";
import { handle } from "../handle.js";
import { withTimeLimit } from "../time-limit.js";
import { semverCompare } from "../updater/semver-compare.js";
import { assertPasswordConfirmed } from "../wallets/password-records.js";
import {
  createPluginContext,
  type PluginContext,
  type PluginHandler,
  type ZanoBackend,
} from "./context.js";
import { discoverPlugins, type PluginManifest } from "./manifest.js";
import { createWalletStateBus } from "./wallet-state-bus.js";

type Shutdown = () => unknown;
type Register = (context: PluginContext) => unknown;

/** The start waits no longer than this for each plug-in. */
const LOAD_LIMIT_MS = 5000;

export interface PluginLoaderSources {
  /** Has one folder per plug-in. */
  folder: string;
  getZanoBackend: () => ZanoBackend;
}

export function createPluginLoader({ folder, getZanoBackend }: PluginLoaderSources) {
  /** The plug-in's name by its namespace. */
  const namespaces = new Map<string, string>();
  const handlers = new Map<string, PluginHandler>();
  const manifests: PluginEntry[] = [];
  const loadFailures = new Map<string, { error: string; phase: string }>();
  const pluginShutdowns = new Map<string, Shutdown>();
  const bus = createWalletStateBus();
  let initialised = false;

  function addHandler(namespace: string, channel: string, handler: PluginHandler): void {
    if (typeof channel !== "string" || !channel) {
      throw new Error("ipc.handle: channel must be a non-empty string");
    }
    if (typeof handler !== "function") throw new Error("ipc.handle: handler must be a function");
    const fullChannel = `${namespace}:${channel}`;
    if (handlers.has(fullChannel)) {
      throw new Error(`ipc.handle: duplicate handler for ${fullChannel}`);
    }
    handlers.set(fullChannel, handler);
  }

  function forget(ipcNamespace: string): void {
    namespaces.delete(ipcNamespace);
    for (const channel of handlers.keys()) {
      if (channel.startsWith(`${ipcNamespace}:`)) handlers.delete(channel);
    }
  }

  async function register(manifest: PluginManifest, registerPlugin: Register): Promise<void> {
    const { name, version, ipcNamespace } = manifest;
    const pluginRoot = path.join(folder, name);
    const renderer = manifest.renderer ? path.join(pluginRoot, manifest.renderer) : null;
    const context = createPluginContext({
      manifest,
      pluginRoot,
      zano: getZanoBackend(),
      handle: (channel, handler) => addHandler(ipcNamespace, channel, handler),
      onWalletState: bus.on,
    });
    const shutdown = findShutdown(await registerPlugin(context));
    if (shutdown) pluginShutdowns.set(name, shutdown);
    manifests.push({
      name,
      version,
      displayName: manifest.displayName || name,
      ipcNamespace,
      nav: manifest.nav ?? [],
      renderer,
      rendererUrl: renderer && pathToFileURL(renderer).href,
    });
    console.info(`[plugin:loader] registered "${name}" v${version}`);
  }

  async function load(manifest: PluginManifest): Promise<void> {
    const { name, ipcNamespace, minWalletVersion, main } = manifest;
    let phase = "manifest";
    try {
      if (namespaces.has(ipcNamespace)) {
        throw new Error(`duplicate ipcNamespace "${ipcNamespace}"`);
      }
      namespaces.set(ipcNamespace, name);
      phase = "version-check";
      if (minWalletVersion && semverCompare(desktop.appVersion, minWalletVersion) < 0) {
        throw new Error(`requires wallet >= ${minWalletVersion}, found ${desktop.appVersion}`);
      }
      phase = "resolve";
      const entry = path.join(folder, name, main);
      if (!existsSync(entry)) throw new Error(`main entry not found: ${main}`);
      phase = "require";
      const module = (await import(pathToFileURL(entry).href)) as {
        register?: Register;
        default?: { register?: Register };
      };
      phase = "contract";
      const registerPlugin = module.register ?? module.default?.register;
      if (typeof registerPlugin !== "function") throw new Error("does not export register()");
      phase = "register";
      await register(manifest, registerPlugin);
      // It may have loaded after its time limit, which was noted as a failure.
      loadFailures.delete(name);
    } catch (error) {
      if (namespaces.get(ipcNamespace) === name) forget(ipcNamespace);
      noteFailure(name, phase, error);
    }
  }

  function noteFailure(name: string, phase: string, error: unknown): void {
    loadFailures.set(name, { error: toError(error).message, phase });
    console.error(`[plugin:loader] failed to load "${name}" (${phase}):`, error);
  }

  async function invoke(channel: unknown, ...args: unknown[]): Promise<unknown> {
    if (typeof channel !== "string" || !channel) {
      throw new Error("plugin:invoke: channel must be a non-empty string");
    }
    const handler = handlers.get(channel);
    if (!handler) throw new Error(`no handler for ${channel}`);
    try {
      return await handler(...args);
    } catch (error) {
      throw Object.assign(toError(error), { channel });
    }
  }

  async function describe(manifest: PluginManifest): Promise<DiscoveredPlugin> {
    const { name, version, displayName, description = "" } = manifest;
    const failure = loadFailures.get(name);
    return {
      name,
      version,
      displayName: displayName || name,
      description,
      enabled: enabledPlugins().includes(name),
      hasData: await hasFiles(path.join(desktop.getFolder("userData"), name)),
      loaded: manifests.some((entry) => entry.name === name),
      loadError: failure?.error ?? null,
      loadErrorPhase: failure?.phase ?? null,
    };
  }

  function setEnabled({ name, enabled }: { name: string; enabled: boolean }) {
    if (typeof name !== "string" || !name) throw new Error("plugin name required");
    const names = enabledPlugins();
    if (enabled && !names.includes(name)) assertPasswordConfirmed("zano");
    const others = names.filter((other) => other !== name);
    setConfig({ enabledPlugins: enabled ? [...others, name] : others });
    return { name, enabled, requiresRestart: true as const };
  }

  function registerChannels(): void {
    desktop.requests.handle("plugin:invoke", (_sender, channel, ...args) =>
      invoke(channel, ...args),
    );
    handle("plugin:list", () => [...manifests]);
    handle("plugin:listAll", async () =>
      Promise.all((await discoverPlugins(folder)).map(describe)),
    );
    handle("plugin:setEnabled", setEnabled);
    handle("plugin:revealFolder", async () => {
      await mkdir(folder, { recursive: true });
      await desktop.openFolder(folder);
    });
  }

  /** Loads the plug-ins that the user enabled. */
  async function init(): Promise<void> {
    if (initialised) return;
    initialised = true;
    // First, so that the user can turn off a plug-in that never finishes loading.
    registerChannels();
    const found = await discoverPlugins(folder);
    console.info(`[plugin:loader] found ${found.length} plugin(s)`);
    for (const manifest of found) {
      if (!enabledPlugins().includes(manifest.name)) continue;
      await withTimeLimit(load(manifest), LOAD_LIMIT_MS).catch(() => {
        const seconds = LOAD_LIMIT_MS / 1000;
        noteFailure(manifest.name, "time-limit", `it was not ready after ${seconds} seconds`);
      });
    }
  }

  async function shutdown(): Promise<void> {
    for (const [name, shutdownPlugin] of [...pluginShutdowns].reverse()) {
      try {
        await shutdownPlugin();
      } catch (error) {
        console.error(`[plugin:loader] shutdown failed for "${name}":`, error);
      }
    }
    pluginShutdowns.clear();
    bus.clear();
  }

  /** `broadcastWalletState` takes every status of the Zano wallet program. */
  return { init, shutdown, broadcastWalletState: bus.broadcast };
}

function findShutdown(registered: unknown): Shutdown | undefined {
  if (typeof registered === "function") return registered as Shutdown;
  const { shutdown } = (registered ?? {}) as { shutdown?: unknown };
  return typeof shutdown === "function" ? () => shutdown.call(registered) as unknown : undefined;
}

function toError(thrown: unknown): Error {
  return thrown instanceof Error ? thrown : new Error(String(thrown));
}

function enabledPlugins(): string[] {
  const { enabledPlugins: names } = getConfig();
  return Array.isArray(names) ? names : [];
}

async function hasFiles(folder: string): Promise<boolean> {
  const names = await readdir(folder).catch(() => []);
  return names.length > 0;
}
