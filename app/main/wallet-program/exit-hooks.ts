// Wallet programs must not outlive the application.
import type { ChildProcess } from "node:child_process";

const ENDING_SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

type FindProgram = () => { child: ChildProcess } | null;

const finders: FindProgram[] = [];

/** `findProgram` returns the program to end at that time, if there is one. */
export function endWithApplication(findProgram: FindProgram): void {
  if (!finders.length) installExitHooks();
  finders.push(findProgram);
}

function installExitHooks(): void {
  process.on("exit", () => {
    for (const findProgram of finders) findProgram()?.child.kill("SIGTERM");
  });
  for (const signal of ENDING_SIGNALS) {
    process.on(signal, () => {
      // The desktop turns some of these into an orderly quit, which must not be cut short.
      if (process.listenerCount(signal) === 1) process.exit(0);
    });
  }
}
