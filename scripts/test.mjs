// `npm test`: formatter, linter, type check and every test, as many at once as the machine has processors.
// `npm test -- config` runs only the tests whose path contains "config", without the checks.
import { readdirSync, statSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { startScreen } from "./screen.mjs";
import { setup } from "./setup.mjs";

/** @typedef {import("./run-all.mjs").Job} Job */

const root = path.resolve(import.meta.dirname, "..");
/** Paths are compared with forward slashes on every system. */
const withSlashes = (/** @type {string} */ file) => file.replaceAll(path.sep, "/");
const filters = process.argv.slice(2).map(withSlashes);

/** The folders with the slowest files begin, so that no long one is left for the end. */
const SLOWEST_FIRST = [
  "test/main/monero/",
  "test/main/zano/program/",
  "test/flows/",
  "test/renderer/",
];
const LOAD_COMPILED = new URL("load-compiled.mjs", import.meta.url).href;
/** Gives each test a data folder of its own before any module can find the user's. */
const DATA_FOLDER = new URL("../test/support/data-folder.ts", import.meta.url).href;
const OFFLINE = path.join(import.meta.dirname, "offline.cjs");
const OFFLINE_BROWSER = path.join(import.meta.dirname, "offline-browser.sh");
/** Flows wait for windows and wallet programs as a user does, so fewer of them run at once. */
const MAX_FLOWS = 3;

/**
 * Runs a package's script directly, because its command in `.bin` is a batch file on Windows, which can't be
 * started as a program.
 * @param {string} name
 * @param {string} script
 * @param {string[]} args
 * @returns {Job}
 */
function check(name, script, ...args) {
  return { name, args: [path.join(root, "node_modules", script), ...args] };
}

/** @param {string} file */
function rankOf(file) {
  const rank = SLOWEST_FIRST.findIndex((folder) => file.startsWith(folder));
  return rank < 0 ? SLOWEST_FIRST.length : rank;
}

/** @returns {Job[]} */
function findTests() {
  const files = readdirSync(path.join(root, "test"), { recursive: true, encoding: "utf8" })
    .filter((file) => /\.test\.tsx?$/.test(file))
    .map((file) => withSlashes(path.join("test", file)))
    .filter((file) => !filters.length || filters.some((filter) => file.includes(filter)));
  const sizes = new Map(files.map((file) => [file, statSync(path.join(root, file)).size]));
  return files
    .sort((a, b) => rankOf(a) - rankOf(b) || (sizes.get(b) ?? 0) - (sizes.get(a) ?? 0))
    .map((file) => ({
      name: file,
      args: [
        ...["--import", LOAD_COMPILED, "--import", DATA_FOLDER],
        ...["--enable-source-maps", "--test-reporter=tap", file],
      ],
      isTest: true,
      opensPages: file.startsWith("test/renderer/"),
      ...(file.startsWith("test/flows/") && { maxAtOnce: MAX_FLOWS }),
    }));
}

await setup({ forTests: true });
// These need packages, which a fresh clone has only now.
const { compileTests } = await import("./compile-tests.mjs");
const { runAll } = await import("./run-all.mjs");
const { findInstalledBrowser } = await import("./test-browser.mjs");
await compileTests();

const tests = findTests();
if (!tests.length) {
  console.error(`No test's path holds ${filters.join(" or ")}`);
  process.exit(1);
}
const checks = filters.length
  ? []
  : [
      check("Linter", "eslint/bin/eslint.js", "."),
      check("Types", "typescript/bin/tsc", "--noEmit"),
      check("Formatting", "prettier/bin/prettier.cjs", "--check", ".", "--log-level", "warn"),
    ];
/** Keeps the tests, and all that they start, from reaching real servers. */
const offlineEnv = {
  // With `--import`, Node.js refuses programs whose names have an unknown ending, as some stand-ins do.
  NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ""} --require ${JSON.stringify(OFFLINE)}`,
  // Windows can't start a shell script as a program.
  ...(process.platform !== "win32" && {
    ZUDERUD_EVIDUV_BROWSER: OFFLINE_BROWSER,
    ONLINE_BROWSER: await findInstalledBrowser(),
  }),
};
const screen = await startScreen();
const isPassed = await runAll([...checks, ...tests], {
  cwd: root,
  env: { ...screen.env, ...offlineEnv },
  workers: os.availableParallelism(),
});
screen.stop();
process.exit(isPassed ? 0 : 1);
