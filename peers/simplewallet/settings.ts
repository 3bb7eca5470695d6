// What surrounds the program sets through its environment, which the application passes on.
import { setTimeout as sleep } from "node:timers/promises";

/** How many times as fast as the real program everything goes. */
const speed = Number(process.env.ZANO_STAND_IN_SPEED ?? 1);

/** The build that it claims to be. Those from 600 on refuse weak passwords unless told otherwise. */
export const build = Number(process.env.ZANO_STAND_IN_BUILD ?? 600);
export const refusesWeakPasswords = build >= 600;

/** Told by the lines before the program, since Node.js ignores the signal in any case. */
export const outlivesReader = process.env.ZANO_STAND_IN_OUTLIVES_READER === "yes";

/** A program whose access secret can't be replaced in its memory. */
export const keepsToCommandLine = process.env.ZANO_STAND_IN_KEEPS_SECRET === "yes";

export const scaled = (ms: number) => ms / speed;
export const pause = (ms: number) => sleep(scaled(ms));

/** Like `pause`, but a scan keeps the processor busy, by which the application knows it is alive. */
export async function labour(realMs: number): Promise<void> {
  const started = performance.now();
  while (performance.now() - started < realMs / 8);
  await sleep(realMs - (performance.now() - started));
}
