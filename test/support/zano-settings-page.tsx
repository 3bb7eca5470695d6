// The Settings view on a page of its own, with a stand-in for the main process that keeps a configuration.
import type { Page } from "puppeteer-core";
import { ZANO_NODE_ADDRESSES } from "../../app/contract/build-settings.js";
import { AUTHORIZATION_REQUIRED_ERROR } from "../../app/contract/error-marks.js";
import type { DiscoveredPlugin, PluginEntry } from "../../app/contract/records/application.js";
import type { ConfigurationChange } from "../../app/contract/records/configuration.js";
import type { RescanProgress, SimplewalletState } from "../../app/contract/records/zano.js";
import type * as modules from "../renderer/zano/settings-modules.js";
import { loadModule, openPage } from "./renderer.js";
import { ZANO_MARKUP } from "./zano-markup.js";

/** The addresses of the first nodes on the list. */
export const { seoul: SEOUL, mexicoCity: MEXICO_CITY, newYork: NEW_YORK } = ZANO_NODE_ADDRESSES;
export const PASSWORD = "right one";
export const WALLET = "/wallets/savings.zan";

interface Outside {
  config: ConfigurationChange;
  backend: SimplewalletState;
  /** By address. A node that isn't here doesn't reply. */
  nodes: Record<string, { height?: number; latencyMs?: number }>;
  /** The errors that methods throw, by method. */
  refusals: Record<string, string>;
  /**
   * What `plugins.list` returns. It is separate from `discovered`, and enabling a plug-in there
   * doesn't add it here.
   */
  plugins: PluginEntry[];
  /** The settings of the open wallet's notes, when it shares them. */
  notes: { enabled?: boolean; author?: string };
  /** The plug-ins on the disk. */
  discovered: DiscoveredPlugin[];
  /** The companion's proxy uses this port after the next start of the wallet program. */
  companion: { enabled: boolean; port: number };
  /** What the user picks in the system's file dialog. */
  chosenFiles: string[];
}

/**
 * These exist in the browser's page, not in the test's process, so use them only within functions
 * given to `page.evaluate` and the like.
 */
declare global {
  var settingsPage: typeof modules;
  var outside: Outside;
  /** Sends the page a state of the wallet program. */
  var report: (state: SimplewalletState) => void;
  // Undefined while the page isn't subscribed to the progress.
  var reportScan: ((progress: RescanProgress) => void) | undefined;
  /** Ends the rescan. */
  var endRescan: () => void;
}

export const describePlugin = (
  name: string,
  more: Partial<DiscoveredPlugin> = {},
): DiscoveredPlugin => ({
  name,
  version: "1.2.0",
  displayName: name,
  description: "",
  enabled: false,
  hasData: false,
  loaded: false,
  loadError: null,
  loadErrorPhase: null,
  ...more,
});

export async function openSettingsPage({
  isLocked = false,
  theme = "dark",
  ...given
}: Partial<Outside> & {
  isLocked?: boolean;
  theme?: string;
} = {}): Promise<Page> {
  const page = await openPage("showcase/showcase.html", { storage: { "qw.theme.pref": theme } });
  // The function runs in the browser and can't see this module's constants, so whatever it needs
  // comes in as an argument.
  await page.evaluate(
    (markup, given, authorizationRequired) => {
      document.body.innerHTML = markup;
      // The log of calls to `zano`, each as a pair of method and argument.
      requests = [];
      globalThis.outside = given;
      // A second on the page lasts 20 ms.
      const wait = setTimeout.bind(window);
      // `wait` keeps the browser's own timer; calling `setTimeout` in here would call itself
      // without end. The clock isn't changed, so `Date.now` still counts real time.
      Object.assign(window, {
        setTimeout: (run: () => void, ms = 0, ...values: unknown[]) =>
          wait(run, ms / 50, ...values),
      });
      // Granted by `sessionVerify` and lost at the next start of the wallet program. Copying the
      // companion's secret and enabling a plug-in need it.
      let isAuthorized = false;
      const companionState = () => ({ ok: true, ...outside.companion });
      const reports = new Set<(state: SimplewalletState) => void>();
      globalThis.report = (state) => reports.forEach((listener) => listener(state));
      // With `never` as the argument, methods with different parameters fit into one table.
      const methods: Record<string, (argument: never) => unknown> = {
        appGetVersion: () => "2.14.20",
        configGet: () => outside.config,
        configSet: (change: object) => Object.assign(outside.config, change),
        simplewalletState: () => outside.backend,
        // Neither stopping nor starting notifies the page's listeners. That takes a call of
        // `report`.
        simplewalletStop: () => void (outside.backend = { status: "stopped" }),
        simplewalletStart() {
          isAuthorized = false;
          outside.companion.port += 1;
          // The node is read at the start, so a changed address reaches `backend` only when the
          // program starts again.
          const { daemonAddress } = outside.config;
          outside.backend = { status: "running", daemonAddress };
          return { ok: true };
        },
        simplewalletResolveExe: () => ({ resolved: "/programs/simplewallet", candidates: [] }),
        async daemonGetinfo({ daemonAddress }: { daemonAddress: string }) {
          const node = outside.nodes[daemonAddress];
          // This is the shortened timer: a latency of 500 ms takes 10 ms. An unknown node fails
          // without such a delay.
          await new Promise((resolve) => setTimeout(resolve, node?.latencyMs ?? 0));
          return { ok: Boolean(node), height: node?.height };
        },
        openFileDialog: () => ({ filePaths: outside.chosenFiles }),
        getPaths: () => ({ userData: "/home/ben/.config/wallet" }),
        keptRead: () => ({}),
        keptWrite: () => {},
        // `notes` comes last, so it can also override the values before it.
        notesStatus: () => ({ ok: true, keysReady: true, contactsSync: true, ...outside.notes }),
        notesEnable: ({ author }: { author: string }) => {
          outside.notes = { enabled: true, author };
          return { ok: true };
        },
        notesDisable() {
          // The author is kept for when notes are enabled again.
          outside.notes = { ...outside.notes, enabled: false };
          return { ok: true };
        },
        // The assignment is intended: any password is accepted, and the permission is granted
        // along with the reply.
        sessionVerify: () => ({ ok: (isAuthorized = true) }),
        // The rescan stays under way until `endRescan` is called, so a test can look at the page
        // in between.
        walletRescan: () => new Promise<void>((resolve) => (globalThis.endRescan = resolve)),
        walletRpc: () => ({ ok: false, error: "Not here" }),
        companionGetState: companionState,
        companionSetEnabled(enabled: boolean) {
          outside.companion.enabled = enabled;
          return companionState();
        },
        companionRegenerate: companionState,
        companionCopySecret: () =>
          isAuthorized ? { ok: true } : { ok: false, error: authorizationRequired },
      };
      // Looked up before `methods`. They return the function that unsubscribes at once instead of
      // a promise, and leave no entry in `requests`.
      const subscriptions: Record<string, (listener: never) => () => void> = {
        onSimplewalletState(listener) {
          reports.add(listener);
          return () => reports.delete(listener);
        },
        onWalletRescanProgress(listener) {
          // Holds one listener: a later subscription replaces the earlier one.
          globalThis.reportScan = listener;
          return () => (globalThis.reportScan = undefined);
        },
        onUpdaterEvent: () => () => {},
      };
      Object.assign(globalThis, {
        plugins: {
          list: async () => outside.plugins,
          listAll: async () => outside.discovered,
          async setEnabled(name: string, enabled: boolean) {
            // A refusal set by the test comes before the check of the permission. Disabling needs
            // no permission.
            if (outside.refusals.setEnabled) throw new Error(outside.refusals.setEnabled);
            if (enabled && !isAuthorized) throw new Error(authorizationRequired);
            // Builds a new list, so one that the page got earlier from `listAll` stays as it was.
            outside.discovered = outside.discovered.map((plugin) =>
              plugin.name === name ? { ...plugin, enabled } : plugin,
            );
          },
        },
        zano: new Proxy({} as typeof zano, {
          get: (_, method: string) =>
            subscriptions[method] ??
            (async (argument: never) => {
              // Recorded before any refusal, so failed requests are in the log too.
              requests.push([method, argument]);
              const refusal = outside.refusals[method];
              if (refusal || !methods[method]) throw new Error(refusal ?? `No ${method} here`);
              return methods[method](argument);
            }),
        }),
      });
    },
    ZANO_MARKUP,
    {
      backend: { status: "running", daemonAddress: NEW_YORK },
      nodes: {},
      refusals: {},
      plugins: [],
      notes: {},
      discovered: [],
      companion: { enabled: false, port: 12234 },
      chosenFiles: [],
      ...given,
      config: {
        daemonAddress: NEW_YORK,
        autoSelectNode: false,
        walletRpcBindIp: "127.0.0.1",
        walletRpcBindPort: 12233,
        simplewalletExePath: "",
        lastWalletPath: WALLET,
        hardLock: false,
        spendConfirm: true,
        autoLockMinutes: 10,
        rememberWalletAddresses: true,
        pendingFullScan: {},
        restoredWallets: {},
        ...given.config,
      },
    } satisfies Outside,
    AUTHORIZATION_REQUIRED_ERROR,
  );
  // Makes the module's exports available as the global `settingsPage`, which the next step uses.
  await loadModule(page, "../../test/renderer/zano/settings-modules.ts", "settingsPage");
  await page.evaluate(
    async (walletFile, password) => {
      // The kept items are awaited first, and the wallet and its password are set before the
      // settings are initialized. A locked page gets null for the password.
      await settingsPage.loadKeptItems();
      settingsPage.initNotesSync();
      settingsPage.state.currentWalletFile = walletFile;
      settingsPage.setSessionPassword(password);
      settingsPage.initSettings();
      settingsPage.initRescanUi();
      await settingsPage.initPluginHost();
      settingsPage.switchView("settings");
      // Fonts that load later would move what is to be clicked.
      await document.fonts.ready;
    },
    WALLET,
    isLocked ? null : PASSWORD,
  );
  return page;
}

/** Waits until everything that the last step started has finished. */
export const settle = (page: Page) =>
  page.evaluate(async () => {
    // A dialog reports only in the next frame that it was closed, and a busy machine draws that late.
    await new Promise(requestAnimationFrame);
    // Takes 200 ms of real time, as the page's timer divides by 50. Work that waits longer than 10
    // s by the page's timers isn't covered.
    await new Promise((resolve) => setTimeout(resolve, 10_000));
  });
