// The application's start-up time, idle memory and request time, compared with the same browser on an empty page,
// and the start with a locked wallet compared with the start without one. The runs alternate, so that other load on
// the machine affects all of them.
import { spawn } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import os from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { connect, type Page, TargetType } from "puppeteer-core";
import { prepareProfile } from "../app/shell/browser-profile.js";
import { getSwitches } from "../app/shell/browser-settings.js";
import { findBrowser } from "../app/shell/find-browser.js";
import { startZanoNetwork } from "../peers/zano-network.js";
import { median, printRatio } from "./lib/ratio.js";

/**
 * An odd number, so the median is a measured value: the fourth of the seven in order.
 */
const RUNS = 7;
/**
 * One request is too short to time well, so the time of all of them is divided by this number.
 */
const REQUESTS = 500;
/** Long enough for a started program to become idle. */
const REST_MS = 3000;

interface Program {
  command: string;
  args: string[];
  profile: string;
}

/**
 * `requestMs` is missing for the empty page, which has no bridge to send a request over.
 */
interface Figures {
  startMs: number;
  memoryMb: number;
  requestMs?: number;
}

/** The memory of all processes that work in a folder; shared pages count once. */
function readMemoryMb(folder: string): number {
  // Pss divides each shared page among its users: 4 kB shared by four processes adds 1 kB for
  // each, and 4 kB in total.
  let kilobytes = 0;
  for (const pid of readdirSync("/proc").filter((name) => /^\d+$/.test(name))) {
    try {
      // Programs started by `measure` inherit the folder in their environment, and a browser may
      // also name it in its switches. This process has it in neither, so it isn't counted.
      const environment = readFileSync(`/proc/${pid}/environ`, "utf8");
      const commandLine = readFileSync(`/proc/${pid}/cmdline`, "utf8");
      if (!(environment + commandLine).includes(folder)) continue;
      // Reading the files of another user's process fails as well, so the catch below skips those
      // processes too.
      const [, size] = /^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, "utf8"))!;
      kilobytes += Number(size);
    } catch {
      // The process has ended in the meantime.
    }
  }
  return kilobytes / 1024;
}

async function measureRequest(page: Page): Promise<number> {
  // The loop runs within the page, so the debugging connection adds nothing to each request. Each
  // request waits for the answer to the one before: 100 ms for 500 of them gives 0.2 ms.
  const total = await page.evaluate(async (count) => {
    const { zano } = globalThis as unknown as { zano: { appGetVersion(): Promise<string> } };
    const started = performance.now();
    for (let index = 0; index < count; index++) await zano.appGetVersion();
    return performance.now() - started;
  }, REQUESTS);
  return total / REQUESTS;
}

/**
 * `prepare` gets a new folder for each run and must return the profile folder that the browser
 * will really use, because the debugging port is read from there.
 */
async function measure(
  prepare: (folder: string) => Program | Promise<Program>,
  hasBridge: boolean,
): Promise<Figures> {
  const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-bench-"));
  const { command, args, profile } = await prepare(folder);
  // Wall-clock time, because it's compared with a time from the page's process;
  // `performance.now()` counts from a different origin in each process.
  const startedAt = Date.now();
  const child = spawn(command, args, {
    stdio: "ignore",
    env: { ...process.env, ZUDERUD_EVIDUV_DATA: folder, ZUDERUD_EVIDUV_DEBUG_PORT: "0" },
  });
  // The browser writes this file once its debugging port is open: the port on the first line, the
  // path of the connection on the second.
  const endpoint = path.join(profile, "DevToolsActivePort");
  while (!existsSync(endpoint)) await delay(50);
  await delay(REST_MS);
  // Read before connecting, so that the debugging session doesn't add to the memory at rest.
  const memoryMb = readMemoryMb(folder);

  const [port, address] = readFileSync(endpoint, "utf8").split("\n");
  const browserWSEndpoint = `ws://127.0.0.1:${port}${address}`;
  const browser = await connect({ browserWSEndpoint, defaultViewport: null });
  const target = await browser.waitForTarget((target) => target.type() === TargetType.PAGE);
  const page = (await target.page())!;
  // Until the real page has replaced the blank one, the timings below would be those of the blank
  // page.
  await page.waitForFunction(() => location.href !== "about:blank");
  // The page records when its scripts have run, so that measuring doesn't disturb the start. A page that asks for a
  // password counts as ready once it does.
  const readyAt = await page.evaluate(() => {
    const [load] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
    const [prompt] = performance.getEntriesByName("unlock-prompt");
    // Both times count from the page's `timeOrigin`, so the sum is wall-clock time. An origin 100
    // ms after `startedAt` and a prompt 250 ms later give a start of 350 ms.
    return performance.timeOrigin + (prompt?.startTime ?? load!.domContentLoadedEventEnd);
  });
  const requestMs = hasBridge ? await measureRequest(page) : undefined;
  // Listens before the page closes, because closing the last page ends the program, and an exit
  // before the listener was added would leave the wait below hanging.
  const ended = new Promise((resolve) => child.once("exit", resolve));
  await page.close();
  await ended;
  // The browser's other processes may still write to the folder for a moment, so a failed removal
  // is tried again.
  rmSync(folder, { recursive: true, maxRetries: 10, retryDelay: 100 });
  return { startMs: readyAt - startedAt, memoryMb, requestMs };
}

/**
 * The configuration has to be in place before the program starts. Without an argument it's empty
 * and names no wallet. The path to the program is relative, so the bench needs a finished build
 * and has to run from the project's root.
 */
const measureApplication = (config: object = {}) =>
  measure((folder) => {
    const userData = path.join(folder, "ZuderudEviduvDev");
    mkdirSync(userData);
    writeFileSync(path.join(userData, "config.json"), JSON.stringify(config));
    const profile = path.join(userData, "Browser");
    return { command: process.execPath, args: [path.resolve("dist/app/main/main.js")], profile };
  }, true);

/**
 * Prepares the profile and takes the switches with the application's own functions, so the two
 * browsers differ as little as possible. A browser must be installed.
 */
const measureEmptyPage = () =>
  measure(async (folder) => {
    await prepareProfile(folder);
    const file = path.join(folder, "empty.html");
    writeFileSync(file, "<!doctype html><title>Empty</title>");
    const page = `--app=${pathToFileURL(file).href}`;
    const args = [...getSwitches(folder, []), "--remote-debugging-port=0", page];
    return { command: findBrowser()!, args, profile: folder };
  }, false);

const network = await startZanoNetwork();
/**
 * Separate from the folders of the runs, which are removed after each one, because all runs with a
 * locked wallet open the same file.
 */
const walletsFolder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-bench-"));
const wallet = network.createWallet(path.join(walletsFolder, "savings.zan"), "right one");
const withWallet = {
  lastWalletPath: wallet.file,
  simplewalletExePath: network.program,
  daemonAddress: network.nodeAddress,
  autoSelectNode: false,
};

const emptyPage: Figures[] = [];
const application: Figures[] = [];
const lockedWallet: Figures[] = [];
for (let run = 0; run < RUNS; run++) {
  emptyPage.push(await measureEmptyPage());
  application.push(await measureApplication());
  lockedWallet.push(await measureApplication(withWallet));
}
await network.stop();
rmSync(walletsFolder, { recursive: true });

const startMs = (figures: Figures[]) => figures.map((figure) => figure.startMs);
const memoryMb = (figures: Figures[]) => figures.map((figure) => figure.memoryMb);

printRatio(
  "Start to the first page, against an empty one",
  "ms",
  startMs(application),
  startMs(emptyPage),
);
// Compares the application with itself: 660 ms with a wallet against 600 ms without one prints
// 1.10.
printRatio(
  "Start to the unlock prompt, against the first page",
  "ms",
  startMs(lockedWallet),
  startMs(application),
);
printRatio(
  "Memory at rest, against an empty page",
  "MB",
  memoryMb(application),
  memoryMb(emptyPage),
);
/**
 * Takes only the runs without a wallet; those with a locked one measure requests too, but their
 * figures aren't used.
 */
const requestMs = median(application.map((figures) => figures.requestMs!));
console.log(`A request and its answer: ${requestMs.toFixed(2)} ms`);
