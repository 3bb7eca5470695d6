// The program's settings come from its environment, which the application passes on.
import { setTimeout as sleep } from "node:timers/promises";

/** How many times as fast as the real program this one runs. */
const speed = Number(process.env.ZANO_STAND_IN_SPEED ?? 1);

/** The build that it claims to be. */
export const build = Number(process.env.ZANO_STAND_IN_BUILD ?? 603);

/** The option without which the program refuses weak passwords. Builds before 600 have none, and take any password. */
export const weakPasswordOption =
  process.env.ZANO_STAND_IN_WEAK_OPTION ?? (build >= 600 ? "allow-weak-password" : "");

/** Determined by the shell that starts the program, since Node.js ignores the signal in any case. */
export const outlivesReader = process.env.ZANO_STAND_IN_OUTLIVES_READER === "yes";

/** Whether the access secret stays the one on the command line, even when it's replaced in memory. */
export const keepsToCommandLine = process.env.ZANO_STAND_IN_KEEPS_SECRET === "yes";

/** On Linux, the program can't use a path with special letters in any other locale. */
export const readsUtf8 =
  process.platform !== "linux" ||
  /utf-?8/i.test(process.env.LC_ALL || process.env.LC_CTYPE || process.env.LANG || "");

/** The command line as the program reads it on a Western Windows: written in Latin-1, and taken for UTF-8. */
export const commandLine = process.argv
  .slice(2)
  .map((argument) =>
    process.env.ZANO_STAND_IN_READS_CODE_PAGE === "yes"
      ? Buffer.from(argument, "latin1").toString()
      : argument,
  );

/** Where the network tells this program how to misbehave. */
export const controlUrl = process.env.ZANO_STAND_IN_CONTROL;

export const scaled = (ms: number) => ms / speed;
export const pause = (ms: number) => sleep(scaled(ms));

/** Keeps the processor busy while it waits, as a scan does: the application takes that as a sign of life. */
export async function labour(realMs: number): Promise<void> {
  const started = performance.now();
  while (performance.now() - started < realMs / 8);
  await sleep(realMs - (performance.now() - started));
}
