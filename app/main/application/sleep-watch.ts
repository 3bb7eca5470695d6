import type { Desktop } from "../../shell/index.js";

/** Calls `onWake` with how long the machine slept; 0 when the system didn't announce the sleep. */
export function watchSleep(desktop: Pick<Desktop, "on">, onWake: (napMs: number) => void): void {
  let asleepSince: number | undefined;
  desktop.on("suspend", (at) => (asleepSince = at));
  desktop.on("resume", () => {
    const napMs = asleepSince === undefined ? 0 : Date.now() - asleepSince;
    asleepSince = undefined;
    // The clock may have been set back meanwhile.
    onWake(Math.max(0, napMs));
  });
}
