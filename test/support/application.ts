// Starts the real application with a data folder of its own, and gives the test its window to drive.
import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import type { TestContext } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import { type Browser, connect, type Dialog, type Page, TargetType } from "puppeteer-core";
import { WAIT_LIMIT_MS } from "./until.js";

const END_LIMIT_MS = 15_000;
const REMOVAL_TRIES = 300;
const REACH_STAND_INS = new URL("../../peers/reach-stand-ins.mjs", import.meta.url).href;

export interface ApplicationOptions {
  /** The initial content of `config.json`. */
  config?: object;
  /** Further files, by their path inside the data folder. */
  files?: Record<string, string | Uint8Array>;
  env?: Record<string, string>;
  /** The addresses of stand-ins for outside services, each by the beginning of the addresses that it replaces. */
  standIns?: Record<string, string>;
  /** What Node runs in place of the application's main process. */
  command?: string[];
  /** The data folder of an application that has ended. The test that created it removes it. */
  dataFolder?: string;
  /** The folder of the browser's profile, if it isn't the usual one. */
  profile?: string;
}

export interface Application {
  /** The window's page. It stays the same object when the application loads another page into it. */
  page: Page;
  browser: Browser;
  process: ChildProcess;
  /** What the process has printed so far. */
  readonly output: string;
  dataFolder: string;
  userDataFolder: string;
  /** Closes the window as the user does. Returns the exit code. */
  quit: () => Promise<number | null>;
  /** Closes the window although the browser asks twice whether to: the first time, the user stays. */
  insistOnQuit: () => Promise<number | null>;
  /** Ends the main process, the browser and the wallet program at once, as a power failure would. */
  crash: () => Promise<void>;
}

/** Waits until `read` returns a value. Throws when the process ends before that. */
async function waitFor<T>(child: ChildProcess, read: () => T | undefined): Promise<T> {
  const deadline = Date.now() + WAIT_LIMIT_MS;
  while (child.exitCode === null && Date.now() < deadline) {
    const value = read();
    if (value !== undefined) return value;
    await delay(10);
  }
  throw new Error("The application did not start");
}

/** The browser writes the address of its debugging port into its profile. */
function readEndpoint(profile: string): string | undefined {
  try {
    const [port, address] = readFileSync(path.join(profile, "DevToolsActivePort"), "utf8").split(
      "\n",
    );
    return address && `ws://127.0.0.1:${port}${address}`;
  } catch {
    return undefined;
  }
}

async function waitForEnd(child: ChildProcess): Promise<number | null> {
  if (child.exitCode === null && child.signalCode === null) await once(child, "exit");
  return child.exitCode;
}

/** When a process is killed, its browser ends a moment later, and the browser's crash handler after that. */
async function removeFolder(folder: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      return rmSync(folder, { recursive: true, force: true });
    } catch (error) {
      if (tries === REMOVAL_TRIES) throw error;
      await delay(100);
    }
  }
}

/** For tests that open menus, since the windows of tests that run in parallel take the focus from each other. */
export async function startFocusedApplication(
  ...start: Parameters<typeof startApplication>
): Promise<Application> {
  const application = await startApplication(...start);
  const devTools = await application.page.createCDPSession();
  await devTools.send("Emulation.setFocusEmulationEnabled", { enabled: true });
  return application;
}

/** Starts the built application, and ends it with the test. */
export async function startApplication(
  t: Pick<TestContext, "after">,
  options: ApplicationOptions = {},
): Promise<Application> {
  const dataFolder =
    options.dataFolder ?? mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-test-"));
  const userDataFolder = path.join(dataFolder, "ZuderudEviduvDev");
  const files = { ...options.files };
  if (options.config) files["ZuderudEviduvDev/config.json"] = JSON.stringify(options.config);
  for (const [name, content] of Object.entries(files)) {
    const file = path.join(dataFolder, name);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, content);
  }

  // An application that was killed has left its browser's old address behind.
  const profile = options.profile ?? path.join(userDataFolder, "Browser");
  rmSync(path.join(profile, "DevToolsActivePort"), { force: true });
  const { command = ["dist/app/main/main.js"], standIns } = options;
  const args = standIns ? ["--import", REACH_STAND_INS, ...command] : command;
  const child = spawn(process.execPath, args, {
    env: {
      ...process.env,
      ...(standIns && { STAND_IN_ADDRESSES: JSON.stringify(standIns) }),
      ZUDERUD_EVIDUV_DATA: dataFolder,
      ZUDERUD_EVIDUV_DEBUG_PORT: "0",
      ...options.env,
    },
  });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding("utf8").on("data", (text: string) => (output += text));
  }
  let browser: Browser | undefined;
  t.after(async () => {
    await browser?.disconnect();
    child.kill();
    const timer = setTimeout(() => child.kill("SIGKILL"), END_LIMIT_MS);
    await waitForEnd(child);
    clearTimeout(timer);
    if (!options.dataFolder) await removeFolder(dataFolder);
  });

  try {
    const endpoint = await waitFor(child, () => readEndpoint(profile));
    browser = await connect({ browserWSEndpoint: endpoint, defaultViewport: null });
    const target = await browser.waitForTarget((target) => target.type() === TargetType.PAGE, {
      timeout: WAIT_LIMIT_MS,
    });
    const page = (await target.page())!;
    page.setDefaultTimeout(WAIT_LIMIT_MS);
    // The window begins with an empty page. The shell's script replaces `window.open`; a page that loads before that
    // script is installed is loaded again.
    await page.waitForFunction(
      () =>
        document.readyState === "complete" &&
        !String(Reflect.get(window, "open")).includes("[native code]"),
    );
    // The tests' compiler wraps named functions in a helper, which functions that run in the page lack.
    const helper = "globalThis.__name = (target) => target";
    await page.evaluateOnNewDocument(helper);
    await page.evaluate(helper);
    return {
      page,
      browser,
      process: child,
      get output() {
        return output;
      },
      dataFolder,
      userDataFolder,
      async quit() {
        await page.close();
        return waitForEnd(child);
      },
      async insistOnQuit() {
        async function close(answer: "dismiss" | "accept"): Promise<void> {
          const asked = new Promise<Dialog>((resolve) => page.once("dialog", resolve));
          await page.close({ runBeforeUnload: true });
          await (await asked)[answer]();
        }
        await close("dismiss");
        // Until the page runs again, the browser ignores another attempt.
        await page.evaluate(() => {});
        await close("accept");
        return waitForEnd(child);
      },
      async crash() {
        const { pid } = child;
        const started = execFileSync("pgrep", ["-P", String(pid)], { encoding: "utf8" });
        for (const id of [pid!, ...started.trim().split("\n")]) process.kill(Number(id), "SIGKILL");
        await waitForEnd(child);
      },
    };
  } catch (error) {
    throw new Error(`The application did not start:\n${output}`, { cause: error });
  }
}
