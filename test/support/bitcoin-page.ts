// The Bitcoin page as it is built, or some of its modules in its markup, above a stand-in for the main
// process.
import { readFileSync } from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";
import type { Page } from "puppeteer-core";
import type { BitcoinState } from "../../app/bridge/records/bitcoin.js";
import { loadModule, openPage, type PageSetting } from "./renderer.js";

export const WALLET = "/wallets/savings.btcw";
export const PASSWORD = "right one";

export interface BitcoinPageSetting extends Omit<PageSetting, "answers"> {
  /**
   * What methods of `bitcoin` and of `zano` answer, in place of what they answer by themselves. One with an
   * `error` fails with it, and one that nobody knows an answer for fails, too.
   */
  answers?: Record<string, unknown>;
  config?: object;
}

/** In the page, as `engine`. */
export interface FakeEngine {
  answers: Record<string, unknown>;
  /** Methods that wait for `answer`. */
  held: string[];
  /** Answers the oldest call that waits. */
  answer: (method: string, value?: unknown) => void;
  /** Sends a state, on top of the last one. */
  push: (change: Partial<BitcoinState>) => void;
  /** Each a method and its arguments. */
  calls: [method: string, ...values: unknown[]][];
}

declare global {
  var engine: FakeEngine;
}

/** Starts the whole page. */
export async function openBitcoinPage(setting: BitcoinPageSetting = {}): Promise<Page> {
  const { answers, config, ...rest } = setting;
  const page = await openPage("start/get-started.html", rest);
  const fake = await page.evaluateOnNewDocument(installFakes, { answers, config });
  await page.goto(pathToFileURL(path.resolve("dist/app/renderer/bitcoin/index.html")).href);
  await page.removeScriptToEvaluateOnNewDocument(fake.identifier);
  return page;
}

/**
 * Puts the markup into a page and a module of the tests as the global `name`: one that exports again what
 * the test calls, so that all of it shares one state. Nothing is bound yet.
 */
export async function openBitcoinModules(
  file: string,
  name: string,
  setting: BitcoinPageSetting = {},
): Promise<Page> {
  const { answers, config, ...rest } = setting;
  const page = await openPage("showcase/showcase.html", rest);
  const html = readFileSync("dist/app/renderer/bitcoin/index.html", "utf8");
  await page.evaluate(
    (markup) => {
      document.documentElement.dataset.chain = "bitcoin";
      document.body.innerHTML = markup;
    },
    /<body>(.*)<\/body>/s.exec(html)![1]!,
  );
  await page.evaluate(installFakes, { answers, config });
  await loadModule(page, `../../test/renderer/bitcoin/${file}`, name);
  return page;
}

/** Runs in the page. */
function installFakes(given: Pick<BitcoinPageSetting, "answers" | "config">): void {
  const waiting: [method: string, done: (value: unknown) => void][] = [];
  const listeners = new Set<(state: BitcoinState) => void>();
  const config = {
    theme: "dark",
    autoLockMinutes: 0,
    rememberWalletAddresses: true,
    spendConfirm: true,
    whatsNewSeenVersion: "",
    lastWalletPath: "",
    monero: {},
    bitcoin: {
      network: "mainnet",
      electrumServers: [] as unknown[],
      autoSelectNode: true,
      lastWalletPath: "",
      lastServers: {},
    },
    ...given.config,
  };
  let state: BitcoinState = {
    status: "stopped",
    walletFile: null,
    network: null,
    server: null,
    tipHeight: null,
    scanning: false,
    progress: null,
    balance: null,
    pendingSends: [],
    recordsNotice: null,
    lastError: null,
  };
  function push(change: Partial<BitcoinState>): void {
    state = { ...state, ...change };
    for (const listener of listeners) listener(state);
  }

  const methods: Record<string, (value: never) => unknown> = {
    configGet: () => structuredClone(config),
    configSet({ bitcoin, ...change }: Partial<typeof config>) {
      Object.assign(config, change);
      Object.assign(config.bitcoin, bitcoin);
      return structuredClone(config);
    },
    keptRead: () => ({}),
    keptWrite: () => undefined,
    walletFileExists: () => true,
    appGetVersion: () => "2.14.20",
    sessionVerify: () => ({ ok: true }),
    sessionForget: () => ({ ok: true }),
    sessionClearAuthorization: () => ({ ok: true }),
    state: () => state,
    listWallets: () => [],
    generateWallet: ({ name }: { name: string }) => ({
      ok: true,
      walletFile: `/wallets/${name}.btcw`,
    }),
    restoreWallet: ({ name }: { name: string }) => ({
      ok: true,
      walletFile: `/wallets/${name}.btcw`,
    }),
    openWallet({ walletFile }: { walletFile: string }) {
      push({ status: "running", walletFile, network: "mainnet" });
      return { ok: true, walletFile, network: "mainnet", state };
    },
    closeWallet() {
      push({ status: "stopped", walletFile: null, network: null, balance: null });
      return { ok: true };
    },
    history: () => ({ ok: true, items: [] }),
    receiveAddress: () => ({
      ok: true,
      address: "bc1qcr8te4kr609gcawutmrza0j4xv80jy8z306fyu",
      path: "m/84'/0'/0'/0/0",
      index: 0,
    }),
    qr: () => ({
      ok: true,
      dataUrl: "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>",
    }),
    showSeed: () => ({
      ok: true,
      mnemonic: `${"abandon ".repeat(11)}about`,
      wordCount: 12,
      passphraseProtected: false,
    }),
    probeEndpoints: () => ({ ok: true, servers: [] }),
  };

  globalThis.engine = {
    answers: given.answers ?? {},
    held: [],
    answer(method, value) {
      const index = waiting.findIndex(([name]) => name === method);
      if (index < 0) throw new Error(`No call of ${method} waits`);
      waiting.splice(index, 1)[0]![1](value);
    },
    push,
    calls: [],
  };
  async function call(method: string, values: unknown[]): Promise<unknown> {
    engine.calls.push([method, ...values]);
    let answer = engine.answers[method];
    if (engine.held.includes(method)) {
      answer = (await new Promise((done) => waiting.push([method, done]))) ?? answer;
    }
    const problem = (answer as { error?: string } | undefined)?.error;
    if (problem) throw new Error(problem);
    if (answer !== undefined) return answer;
    if (!methods[method]) throw new Error(`${method} was refused`);
    return methods[method](values[0] as never);
  }
  const createBridge = () =>
    new Proxy(
      {},
      {
        get(_, method: string) {
          if (method === "onState") {
            return (listener: (state: BitcoinState) => void) => {
              listeners.add(listener);
              return () => listeners.delete(listener);
            };
          }
          if (/^on[A-Z]/.test(method)) return () => () => {};
          return (...values: unknown[]) => call(method, values);
        },
      },
    );
  Object.assign(globalThis, { zano: createBridge(), bitcoin: createBridge() });
}
