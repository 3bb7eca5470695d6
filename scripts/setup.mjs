// Prepares a fresh clone: installs the locked packages and a browser to show the pages in, and runs the
// build. When everything is there, it only compares a few dates.
import "./check-node.mjs";
import { execFileSync } from "node:child_process";
import {
  existsSync,
  lstatSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";
import { pathToFileURL } from "node:url";

const root = path.resolve(import.meta.dirname, "..");
const lockFile = path.join(root, "package-lock.json");
/** npm writes it at the end of every installation. */
const installedLockFile = path.join(root, "node_modules/.package-lock.json");
const buildStamp = path.join(root, "dist/.built");
const moneroProgram = "/usr/bin/monero-wallet-rpc";

/**
 * @param {string} command
 * @param {string[]} args
 * @param {import("node:child_process").ExecFileSyncOptions} options
 */
function run(command, args, options = {}) {
  execFileSync(command, args, { cwd: root, stdio: "inherit", ...options });
}

/**
 * Returns the entries of a lock file by the folders of their packages.
 * @param {string} file
 * @returns {Record<string, { integrity?: string, optional?: boolean }>}
 */
function readLockFile(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, "utf8")).packages : {};
}

function hasLockedPackages() {
  const installed = readLockFile(installedLockFile);
  return Object.entries(readLockFile(lockFile)).every(
    ([folder, { integrity, optional }]) =>
      installed[folder]?.integrity === integrity ||
      // npm leaves out optional packages that are for other systems.
      (optional && !installed[folder]),
  );
}

function installPackages() {
  if (hasLockedPackages()) return;
  console.log("Installing packages…");
  run("npm", ["ci", "--no-audit", "--no-fund", "--loglevel=error"], {
    shell: process.platform === "win32",
  });
}

function newestSource() {
  const folders = ["app", "scripts"].flatMap((folder) =>
    readdirSync(path.join(root, folder), { recursive: true, encoding: "utf8" }).map((name) =>
      path.join(root, folder, name),
    ),
  );
  return Math.max(...[lockFile, ...folders].map((file) => statSync(file).mtimeMs));
}

async function buildWhenStale() {
  if (existsSync(buildStamp) && statSync(buildStamp).mtimeMs > newestSource()) return;
  const started = new Date();
  const { build } = await import("./build.mjs");
  await build();
  // A source file saved during the build is newer than this, so the next start builds it again.
  writeFileSync(buildStamp, started.toISOString());
}

/** Whether this is a Debian-like system on which this process may install packages. */
function canInstallDebianPackages() {
  return process.getuid?.() === 0 && existsSync("/usr/bin/apt-get");
}

/** @param {string[]} packages */
function installDebianPackages(packages) {
  console.log(`Installing ${packages.join(" and ")}…`);
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  /** @type {import("node:child_process").ExecFileSyncOptions} */
  const quiet = { env, stdio: ["ignore", "ignore", "inherit"] };
  run("apt-get", ["update", "-qq"], quiet);
  // A fresh machine may still be installing its own updates.
  const patient = ["-o", "DPkg::Lock::Timeout=120"];
  run(
    "apt-get",
    ["install", "-y", "-qq", "--no-install-recommends", ...patient, ...packages],
    quiet,
  );
}

async function provideBrowser() {
  const browserModule = pathToFileURL(path.join(root, "dist/app/shell/find-browser.js")).href;
  const { findBrowser } = await import(browserModule);
  if (findBrowser()) return;
  if (canInstallDebianPackages()) {
    try {
      return installDebianPackages(["chromium"]);
    } catch {
      // Ubuntu has Chromium only as a snap, which not every machine can install.
    }
  }
  throw new Error("Install Chromium, Google Chrome or Microsoft Edge, then start again.");
}

/** The tests open real windows. On Linux they do so on a virtual screen. */
function provideScreen() {
  if (process.platform !== "linux" || existsSync("/usr/bin/Xvfb")) return;
  if (canInstallDebianPackages()) return installDebianPackages(["xvfb"]);
  throw new Error("Install Xvfb, then run the tests again.");
}

/** The tests package the application, which on Linux includes compiling its launcher. */
function provideCompiler() {
  if (process.platform !== "linux" || existsSync("/usr/bin/cc")) return;
  if (canInstallDebianPackages()) installDebianPackages(["gcc", "libc6-dev"]);
}

/**
 * Another Bitcoin wallet, with which the tests compare ours, and a Chromium without windows, in which the tests of pages
 * take a third less time. Where they aren't available, the tests run without them.
 */
function provideTestPrograms() {
  if (!canInstallDebianPackages()) return;
  for (const name of ["electrum", "chromium-headless-shell"]) {
    if (existsSync(`/usr/bin/${name}`)) continue;
    try {
      installDebianPackages([name]);
    } catch {
      console.log("The tests go on without it.");
    }
  }
}

/**
 * Earlier versions linked the system's program into the folder for a program from its maker. Copying one there would
 * overwrite the system's.
 */
function removeMoneroLink() {
  const link = path.join(root, "build/vendor/monero-linux", path.basename(moneroProgram));
  const isLink = lstatSync(link, { throwIfNoEntry: false })?.isSymbolicLink();
  if (isLink && readlinkSync(link) === moneroProgram) rmSync(link);
}

/**
 * A development run uses the system's wallet program for Monero. Its package also contains the node for the tests.
 * Everything except Monero wallets works without it.
 */
function provideMonero() {
  if (process.platform !== "linux") return;
  removeMoneroLink();
  if (!existsSync(moneroProgram) && canInstallDebianPackages()) {
    try {
      installDebianPackages(["monero"]);
    } catch {
      // The message below says what is missing.
    }
  }
  if (existsSync(moneroProgram)) return;
  console.log(`Monero wallets need ${moneroProgram}: install the package "monero".`);
}

export async function setup({ forTests = false } = {}) {
  installPackages();
  await buildWhenStale();
  await provideBrowser();
  provideMonero();
  if (!forTests) return;
  provideScreen();
  provideCompiler();
  provideTestPrograms();
}
