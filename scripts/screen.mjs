import { spawn } from "node:child_process";

/** On Linux, starts a virtual screen for the windows of tests and measurements. Other systems show the windows. */
export function startScreen() {
  if (process.platform !== "linux") return { env: process.env, stop() {} };
  return new Promise((resolve, reject) => {
    const size = ["-screen", "0", "1600x1000x24"];
    // Otherwise it starts afresh after the last window has closed, and refuses a new one meanwhile.
    const args = ["-displayfd", "1", ...size, "-nolisten", "tcp", "-noreset"];
    const screen = spawn("Xvfb", args, { stdio: ["ignore", "pipe", "ignore"] });
    screen.on("error", reject);
    screen.stdout.once("data", (data) => {
      const env = { ...process.env, DISPLAY: `:${String(data).trim()}` };
      resolve({ env, stop: () => screen.kill() });
    });
  });
}
