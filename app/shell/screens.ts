// A Linux computer can have several screens at once: its own, and those of remote desktops.

/** The names of the screen on which this process opens its windows. On other systems there are none. */
export function getScreens(): string[] {
  if (process.platform !== "linux") return [];
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  // ":0" and ":0.0" are the same.
  return [DISPLAY?.replace(/\.\d+$/, ""), WAYLAND_DISPLAY].filter((name) => name !== undefined);
}

/** Returns the name of the other process's screen, or undefined if it's this one or unknown. */
export function findOtherScreen(screens: string[]): string | undefined {
  const own = getScreens();
  return screens.some((name) => own.includes(name)) ? undefined : screens[0];
}
