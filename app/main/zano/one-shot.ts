// Short runs of Zano's wallet program, for tasks that only its command line offers. Secrets go to its
// standard input: other users of the machine can read a command line.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { getUserDataPaths } from "../config/folders.js";
import { describeRefusal } from "../wallet-program/blocked-program.js";
import { commandThatOutlives, waitForLastWords } from "../wallet-program/child-process.js";
import { createCpuWatch } from "../wallet-program/cpu-time.js";
import { createOutputTail } from "../wallet-program/output-tail.js";
import { readCpuSecondsOnWindows } from "../wallet-program/windows-tools.js";
import { toProgramPassword } from "../wallets/validators.js";
import { explainOutput } from "./explain-output.js";
import { requireResolvedExe } from "./install/find-program.js";
import {
  copyWallet,
  deleteCopy,
  emptyFinishedLog,
  NO_ASSET_LIST_OPTION,
  redactWalletOutput,
  spawnSimplewalletEnv,
  toProgramPath,
  waitForLastSaves,
} from "./program/index.js";
import { waitForStart } from "./start-in-turn.js";

const COMMAND_TIMEOUT_MS = 60_000;
const LAST_WORDS_MS = 1_000;
/** The exit code of a program that can't open the wallet, for example because the password is wrong. */
const REFUSED = 1;

export interface OneShot {
  args: string[];
  /** The answers to the program's prompts, in order. All of them count as secrets. */
  input: string[];
  /** The run is killed after this time; with `restartsWithWork`, after so long without output or work. */
  timeout?: { ms: number; restartsWithWork?: boolean };
  onOutput?: (text: string) => void;
}

export interface OneShotResult {
  code: number | null;
  timedOut: boolean;
  stdout: string;
  /** Both streams, secrets included: redacting a password could remove a word that tells how the run went. */
  printed: string;
  /** The same without the secrets. */
  redacted: string;
}

const LIBRARY_HINTS = new Map<number | null, string>([
  [
    0xc0000135,
    "simplewallet could not find a required .dll file. Make sure all DLL files from the Zano build are in the same folder as simplewallet.exe, then point Settings → Info at that folder.",
  ],
  [
    0xc000007b,
    "simplewallet failed to load because of a DLL architecture mismatch (32-bit vs 64-bit) or a corrupt DLL. Delete the folder at %APPDATA%\\Zuderud Eviduv\\simplewallet-runtime, then restart the app so it can re-copy the files. If the error persists, download a fresh Zano build matching your system (64-bit) and point Settings → Info at it.",
  ],
]);

let lastOneShot: Promise<unknown> = Promise.resolve();
const running = new Set<() => void>();

/**
 * Call it when the application quits. On Windows the process may stay for hours, until another wallet's scan is saved. A
 * rescan that ends then would overwrite the settings of the next start with old ones.
 */
export function killOneShots(): void {
  for (const kill of running) kill();
}

/** Must be used for runs that open a wallet file: only one may do so at a time. */
export function runExclusiveOneShot<T>(task: () => Promise<T>): Promise<T> {
  return serializeOneShot(async () => {
    await waitForStart();
    return task();
  });
}

/** Runs one task after the other, even when an earlier one has failed. */
export function serializeOneShot<T>(task: () => Promise<T>): Promise<T> {
  const run = lastOneShot.then(task);
  // Drops the result, which may be a seed phrase and would stay in memory until the next run.
  lastOneShot = run.then(
    () => void emptyLog(),
    () => {},
  );
  return run;
}

/** Not done at the end of each run, because a task may still read there why its run has failed. */
async function emptyLog(): Promise<void> {
  await waitForLastSaves();
  await emptyFinishedLog(getUserDataPaths().simplewalletRuntimePath);
}

export async function runOneShot({
  args,
  input,
  timeout,
  onOutput,
}: OneShot): Promise<OneShotResult> {
  const program = requireResolvedExe();
  const child = await spawnChild(program, [...args, NO_ASSET_LIST_OPTION]);
  const kill = () => void child.kill("SIGKILL");
  process.once("exit", kill);
  running.add(kill);

  let timedOut = false;
  const isWindows = process.platform === "win32";
  const hasWorked = createCpuWatch(child.pid, 0, isWindows ? readCpuSecondsOnWindows : undefined);
  async function expire(): Promise<void> {
    // The program buffers some kilobytes of output, so it may be silent while it works.
    if (timeout?.restartsWithWork && (await hasWorked())) timer?.refresh();
    else timedOut = child.kill("SIGKILL");
  }
  const timer = timeout && setTimeout(() => void expire(), timeout.ms);
  const redact = (text: string) => redactWalletOutput(text, ...input);

  try {
    // A program that ends early leaves its input unread, which emits an error.
    for (const pipe of child.stdio) pipe?.on("error", () => {});
    const outputs = [child.stdout, child.stderr].map((stream) => {
      const output = createOutputTail(redact);
      stream.setEncoding("utf8").on("data", (chunk: string) => {
        if (timeout?.restartsWithWork) timer?.refresh();
        output.append(chunk);
        onOutput?.(chunk);
      });
      return output;
    });
    child.stdin.end(input.map((line) => `${toProgramPassword(line)}\n`).join(""));
    const [code] = (await once(child, "exit")) as [number | null];
    await waitForLastWords(child, LAST_WORDS_MS);
    const [stdout, stderr] = outputs.map(({ raw }) => raw()) as [string, string];
    const printed = [stdout, stderr].filter(Boolean).join("\n");
    return { code, timedOut, stdout, printed, redacted: redact(printed) };
  } finally {
    clearTimeout(timer);
    process.off("exit", kill);
    running.delete(kill);
  }
}

/** Waits until the program has started or failed to. */
async function spawnChild(program: string, args: string[]) {
  try {
    // Ends with the application: it could go on for hours and block its wallet file at the next start.
    const command = commandThatOutlives(program, args, { saves: false });
    const child = spawn(...command, spawnSimplewalletEnv(program).opts);
    await once(child, "spawn");
    return child;
  } catch (error) {
    throw describeRefusal(error, program);
  }
}

export function oneShotFailure(what: string, { code, redacted }: OneShotResult): Error {
  const failure = `${what} failed (exit ${code}).`;
  const reason = LIBRARY_HINTS.get(code) ?? explainOutput(failure, redactKeyMaterial(redacted));
  return new Error(`${failure} ${reason}`);
}

export interface WalletCommand {
  walletFile: string;
  daemonAddress: string;
  command: string;
  stdinLines: string[];
}

/** Takes keys and seed phrases out of what a wallet program printed. */
export function redactKeyMaterial(text: string | null | undefined): string {
  return (text ?? "")
    .replace(/\b(secret|public)\s*:\s*[0-9a-f]{64,}\b/gi, "$1: [redacted]")
    .replace(/\b[0-9a-f]{64,}\b/gi, "[redacted]")
    .replace(/\b[a-z]+(?:\s+[a-z]+){24,}\b/g, "[redacted]");
}

/**
 * Runs one console command on a wallet and returns its output, which holds the secret asked for.
 * Call it within `runExclusiveOneShot`.
 */
export async function runSimplewalletCommand(run: WalletCommand): Promise<string> {
  const result = await runWalletCommand(run);
  // The program answers before it saves the copy, which crashes it on a full disk.
  const mayHaveAnswered = result.code !== REFUSED && result.stdout !== "";
  if (result.code !== 0 && !mayHaveAnswered) throw oneShotFailure(run.command, result);
  return result.stdout;
}

/** The same, but a failed run is returned too, for callers that judge it themselves. */
export async function runWalletCommand(run: WalletCommand): Promise<OneShotResult> {
  const { walletFile, daemonAddress, command, stdinLines } = run;
  // The program saves the wallet when it ends. That would undo what another program has saved meanwhile, such as the
  // recipient of a payment.
  const copy = copyWallet(walletFile);
  let result: OneShotResult;
  try {
    result = await runOneShot({
      args: [
        `--wallet-file=${toProgramPath(copy)}`,
        `--daemon-address=${daemonAddress}`,
        "--no-refresh",
        `--command=${command}`,
      ],
      input: stdinLines,
      timeout: { ms: COMMAND_TIMEOUT_MS },
    });
  } finally {
    await deleteCopy(copy);
  }
  if (result.timedOut) {
    throw new Error(`${command} timed out. The wallet may be busy or the binary is incompatible.`);
  }
  return result;
}

/** A key that isn't in the text is returned as an empty string. */
export function parseSimplewalletKeyPair(text: string): { secret: string; public: string } {
  const find = (label: string) =>
    new RegExp(`${label}[ \\t]*:[ \\t]*([0-9a-f]{64})(?![0-9a-f])`, "i").exec(text)?.[1] ?? "";
  return { secret: find("secret").toLowerCase(), public: find("public").toLowerCase() };
}
