// `npm test`: formatter, linter, type check and every test. `npm test -- config` runs only the tests
// whose path contains "config", without the checks.
import { spawn } from "node:child_process";
import { readdirSync } from "node:fs";
import path from "node:path";
import { startScreen } from "./screen.mjs";
import { setup } from "./setup.mjs";

const root = path.resolve(import.meta.dirname, "..");
/** Paths are compared with forward slashes on every system. */
const withSlashes = (/** @type {string} */ file) => file.replaceAll(path.sep, "/");
const filters = process.argv.slice(2).map(withSlashes);

/**
 * Runs a program and returns its exit code. Its output is only shown at the end, so that programs that run in
 * parallel don't mix theirs.
 * @param {string} name
 * @param {string} command
 * @param {string[]} args
 * @returns {Promise<number>}
 */
function run(name, command, args, { live = false, env = process.env } = {}) {
  return new Promise((resolve) => {
    const started = performance.now();
    const child = spawn(command, args, {
      cwd: root,
      env,
      stdio: live ? "inherit" : ["ignore", "pipe", "pipe"],
    });
    /** @type {Buffer[]} */
    const output = [];
    child.stdout?.on("data", (data) => output.push(data));
    child.stderr?.on("data", (data) => output.push(data));
    child.on("close", (code) => {
      if (code !== 0) process.stdout.write(Buffer.concat(output));
      const seconds = ((performance.now() - started) / 1000).toFixed(1);
      console.log(`${name}: ${code === 0 ? "passed" : "failed"} (${seconds} s)`);
      resolve(code ?? 1);
    });
  });
}

/**
 * Runs a package's script directly, because its command in `.bin` is a batch file on Windows, which can't be
 * started as a program.
 * @param {string} name
 * @param {string} script
 * @param {string[]} args
 */
function check(name, script, ...args) {
  return run(name, process.execPath, [path.join(root, "node_modules", script), ...args]);
}

await setup({ forTests: true });

const checks = filters.length
  ? []
  : [
      check("Formatting", "prettier/bin/prettier.cjs", "--check", ".", "--log-level", "warn"),
      check("Linter", "eslint/bin/eslint.js", "."),
      check("Types", "typescript/bin/tsc", "--noEmit"),
    ];
let failures = (await Promise.all(checks)).filter((code) => code !== 0).length;

const files = readdirSync(path.join(root, "test"), { recursive: true, encoding: "utf8" })
  .filter((file) => /\.test\.tsx?$/.test(file))
  .map((file) => withSlashes(path.join("test", file)))
  .filter((file) => !filters.length || filters.some((filter) => file.includes(filter)))
  .sort();
if (!files.length) {
  console.error(`No test's path holds ${filters.join(" or ")}`);
  process.exit(1);
}
const isFlow = (/** @type {string} */ file) => file.startsWith("test/flows/");
// Flows wait for windows and wallet programs as a user does, so fewer of them run at once.
const rounds = [
  { name: "Tests", files: files.filter((file) => !isFlow(file)), concurrency: 6 },
  { name: "Flows", files: files.filter(isFlow), concurrency: 3 },
];
/** The time limit for a whole file with all its tests, on a slow and busy machine. */
const FILE_LIMIT_MS = 15 * 60_000;
const screen = await startScreen();
for (const { name, files, concurrency } of rounds.filter((round) => round.files.length)) {
  const limits = [`--test-concurrency=${concurrency}`, `--test-timeout=${FILE_LIMIT_MS}`];
  const args = ["--import", "tsx", "--test", ...limits, ...files];
  failures += await run(name, process.execPath, args, { live: true, env: screen.env });
}
screen.stop();
process.exit(failures ? 1 : 0);
