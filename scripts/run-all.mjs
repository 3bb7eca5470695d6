// Runs many programs side by side, and prints one line for each: all of its output only if it failed.
import { spawn } from "node:child_process";
import { createTestBrowser } from "./test-browser.mjs";

/**
 * @typedef {object} Job
 * @property {string} name
 * @property {string[]} args What Node.js runs.
 * @property {boolean} [isTest] Its output is in the format TAP.
 * @property {boolean} [opensPages]
 * @property {number} [maxAtOnce] How many jobs with such a limit may run at the same time.
 */

/** The time limit for a whole file with all its tests, on a slow and busy machine. */
const JOB_LIMIT_MS = 15 * 60_000;

/**
 * Returns whether all jobs have passed. They begin in their order.
 * @param {Job[]} jobs
 * @param {object} options
 * @param {string} options.cwd
 * @param {NodeJS.ProcessEnv} options.env
 * @param {number} options.workers
 */
export async function runAll(jobs, { cwd, env, workers }) {
  const startedAt = performance.now();
  const waiting = [...jobs];
  const counts = { tests: 0, pass: 0, fail: 0, skipped: 0 };
  /** @type {string[]} */
  const failed = [];
  let limited = 0;
  let done = 0;

  /** @param {Job} job */
  async function run(job, browser = "") {
    const began = performance.now();
    const { output, code } = await runProgram(job, { cwd, env: { ...env, TEST_BROWSER: browser } });
    if (job.isTest) {
      for (const name of /** @type {(keyof typeof counts)[]} */ (Object.keys(counts))) {
        counts[name] += Number(new RegExp(`^# ${name} (\\d+)$`, "m").exec(output)?.[1] ?? 0);
      }
    }
    if (code !== 0) {
      failed.push(job.name);
      process.stdout.write(output);
    }
    const seconds = ((performance.now() - began) / 1000).toFixed(1);
    console.log(`${code === 0 ? "ok" : "not ok"} ${++done} - ${job.name} # ${seconds} s`);
  }

  async function work() {
    const browser = createTestBrowser();
    for (;;) {
      const next = waiting.findIndex(({ maxAtOnce }) => !maxAtOnce || limited < maxAtOnce);
      const [job] = next < 0 ? [] : waiting.splice(next, 1);
      if (!job) break;
      if (job.maxAtOnce) limited += 1;
      await run(job, job.opensPages ? await browser.provide() : "");
      if (job.maxAtOnce) limited -= 1;
    }
    await browser.close();
  }

  console.log(`TAP version 13\n1..${jobs.length}`);
  await Promise.all(Array.from({ length: Math.min(workers, jobs.length) }, work));
  for (const [name, count] of Object.entries(counts)) console.log(`# ${name} ${count}`);
  console.log(`# duration_ms ${Math.round(performance.now() - startedAt)}`);
  if (failed.length) console.log(`Failed:\n${failed.map((name) => `  ${name}`).join("\n")}`);
  return !failed.length;
}

/**
 * @param {Job} job
 * @param {import("node:child_process").SpawnOptions} options
 * @returns {Promise<{ output: string, code: number | null }>}
 */
function runProgram({ args }, options) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, { ...options, stdio: ["ignore", "pipe", "pipe"] });
    const timer = setTimeout(() => child.kill("SIGKILL"), JOB_LIMIT_MS);
    /** @type {Buffer[]} */
    const output = [];
    for (const stream of [child.stdout, child.stderr])
      stream?.on("data", (data) => output.push(data));
    child.on("close", (code) => {
      clearTimeout(timer);
      resolve({ output: Buffer.concat(output).toString(), code });
    });
  });
}
