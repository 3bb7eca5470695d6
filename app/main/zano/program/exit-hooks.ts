import { getLiveProgram } from "./program.js";

const ENDING_SIGNALS = ["SIGINT", "SIGTERM", "SIGHUP"] as const;

/** The wallet program must not outlive the application. */
export function installExitHooks(): void {
  process.on("exit", () => void getLiveProgram()?.child.kill("SIGTERM"));
  for (const signal of ENDING_SIGNALS) {
    process.on(signal, () => {
      // The desktop turns some of these into an orderly quit, which must not be cut short.
      if (process.listenerCount(signal) === 1) process.exit(0);
    });
  }
}
