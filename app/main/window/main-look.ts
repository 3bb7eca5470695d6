import { readFileSync } from "node:fs";
import path from "node:path";
import type { Desktop, WindowLook } from "../../shell/index.js";

/** The same as the pages' own backgrounds. */
const BACKGROUNDS = { dark: "#07172a", light: "#f3f6fa" };

/**
 * How the main window looks before its first page paints. Read here, because the window also opens if the
 * configuration module fails to load. If the file can't be read, only the colour may be wrong.
 */
export function readMainLook(desktop: Pick<Desktop, "getFolder">): WindowLook {
  const look = { width: 1280, height: 800, backgroundColors: BACKGROUNDS };
  try {
    const file = path.join(desktop.getFolder("userData"), "config.json");
    const { theme } = JSON.parse(readFileSync(file, "utf8")) as { theme?: unknown };
    return theme === "dark" || theme === "light" ? { ...look, theme } : look;
  } catch {
    return look;
  }
}
