// The part of the main process that looks after Zano's wallets, as a process that a test can kill.
import { type ChildProcess, fork } from "node:child_process";
import { fileURLToPath } from "node:url";
import { setConfig } from "../../app/main/config/config.js";
import { getUserDataPaths } from "../../app/main/config/folders.js";
import "../../app/main/ipc/index.js";
import { engine } from "../../app/main/zano/engine.js";
import { settleLeftCopies } from "../../app/main/zano/program/index.js";
import "../../app/main/zano/requests/index.js";
import type { Answer, Argument, RequestChannel } from "../../app/contract/channels.js";
import { request } from "./request.js";

/**
 * The module forks itself: tests import it for `startMainProcess`, and the same file is the
 * program of the child.
 */
const FILE = fileURLToPath(import.meta.url);

interface Order {
  id: number;
  /** "quit" closes every wallet, as the end of the application does. */
  channel: RequestChannel | "quit";
  /**
   * `never` fits the parameter of any channel, so the child can pass it to `request` without a
   * cast.
   */
  argument: never;
}

interface Reply {
  id: number;
  /**
   * An undefined answer is lost on the way through JSON, so only `error` tells a failure from a
   * success.
   */
  answer?: unknown;
  error?: string;
}

export type MainProcess = ReturnType<typeof startMainProcess>;

/** A data folder that an earlier process has left can be used again. */
export function startMainProcess(
  dataFolder: string,
  config: Parameters<typeof setConfig>[0],
  env: Record<string, string>,
) {
  // Without the loader that gives each test a data folder of its own.
  const loader = process.execArgv.findIndex((argument) => argument.includes("data-folder"));
  // The option and its value are two entries. With the loader's path at index 3, entries 2 and 3
  // go.
  const execArgv = process.execArgv.toSpliced(loader - 1, 2);
  const ownEnv = { ZUDERUD_EVIDUV_DATA: dataFolder, MAIN_PROCESS_CONFIG: JSON.stringify(config) };
  const child: ChildProcess = fork(FILE, {
    execArgv,
    env: { ...process.env, ...env, ...ownEnv },
    stdio: ["ignore", "ignore", "ignore", "ipc"],
  });
  // Replies may come in another order than the orders, so the id finds the caller that waits.
  const waiting = new Map<number, (reply: Reply) => void>();
  let orders = 0;
  child.on("message", (reply: Reply) => waiting.get(reply.id)?.(reply));
  // Without this, an order that was under way when a test killed the process would wait forever.
  // `code` is null after a signal, so the error then names the signal.
  child.once("exit", (code, signal) => {
    const error = `The main process has ended: ${signal ?? code}`;
    waiting.forEach((end, id) => end({ id, error }));
  });

  async function order(channel: Order["channel"], argument?: unknown): Promise<unknown> {
    const id = ++orders;
    const { answer, error } = await new Promise<Reply>((resolve) => {
      waiting.set(id, resolve);
      child.send({ id, channel, argument });
    });
    waiting.delete(id);
    if (error !== undefined) throw new Error(error);
    return answer;
  }

  return {
    child,
    request: <C extends RequestChannel>(channel: C, argument?: Argument<C>) =>
      order(channel, argument) as Promise<Answer<C>>,
    quit: () => order("quit"),
  };
}

// Set only by the fork above, so a test that imports this module doesn't become a main process
// itself.
if (process.env.MAIN_PROCESS_CONFIG) {
  setConfig(JSON.parse(process.env.MAIN_PROCESS_CONFIG) as Parameters<typeof setConfig>[0]);
  // Not awaited, so orders can arrive while the copies are still being settled.
  void settleLeftCopies(getUserDataPaths().simplewalletRuntimePath);
  // Ends the child with its test, even if the test crashed.
  process.on("disconnect", () => process.exit());
  process.on("message", ({ id, channel, argument }: Order) => {
    const work = channel === "quit" ? engine.close({ isQuit: true }) : request(channel, argument);
    work.then(
      (answer) => process.send!({ id, answer }),
      (error: Error) => process.send!({ id, error: error.message }),
    );
  });
}
