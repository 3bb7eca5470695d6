// `npm run bench`: runs every measurement in `bench/`, one after the other.
import { spawnSync } from "node:child_process";
import { readdirSync } from "node:fs";
import path from "node:path";
import { startScreen } from "./screen.mjs";
import { setup } from "./setup.mjs";

const root = path.resolve(import.meta.dirname, "..");
await setup({ forTests: true });
const screen = await startScreen();
const files = readdirSync(path.join(root, "bench")).filter((name) => name.endsWith(".ts"));
for (const file of files.sort()) {
  // Both `tsx` and the relative path are resolved from `cwd`, which must therefore be the root.
  const args = ["--import", "tsx", path.join("bench", file)];
  const { status } = spawnSync(process.execPath, args, {
    cwd: root,
    env: screen.env,
    stdio: "inherit",
  });
  // A measurement that a signal ends has the status null, which also counts as failed. Setting
  // `exitCode` instead of exiting lets the remaining files run and the screen stop.
  if (status !== 0) process.exitCode = 1;
}
screen.stop();
