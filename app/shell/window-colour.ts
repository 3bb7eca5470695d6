// Until its page paints, a new window has the colour of the system's controls, which may be white before a
// dark page. On Linux the browser takes that colour from the GTK theme, so the application provides one.
import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Theme, WindowLook } from "./desktop.js";
import { runProgram } from "./run-program.js";

const NAME = "ApplicationWindow";
const SYSTEM_DATA_FOLDERS = "/usr/local/share:/usr/share";

/** The style sheets built into each version of GTK, which provide everything but the window's colour. */
const SHEETS: Record<string, Record<Theme, string>> = {
  "gtk-3.0": { dark: "Adwaita/gtk-contained-dark.css", light: "Adwaita/gtk-contained.css" },
  "gtk-4.0": { dark: "Default/Default-dark.css", light: "Default/Default-light.css" },
};

/** The elements whose colours the browser uses for a window and for a page that hasn't painted yet. */
const SURFACES = "window, .background, .titlebar, headerbar, textview, textview text, .view";

/** Returns the environment variables that give the browser's windows this colour. */
export async function prepareWindowColour(
  profile: string,
  { theme, backgroundColors }: Pick<WindowLook, "theme" | "backgroundColors">,
): Promise<Record<string, string>> {
  if (process.platform !== "linux") return {};
  const shown = theme ?? (await readSystemTheme());
  if (!shown) return {};
  const colour = backgroundColors[shown];
  for (const [version, sheets] of Object.entries(SHEETS)) {
    const folder = path.join(profile, "themes", NAME, version);
    mkdirSync(folder, { recursive: true });
    const sheet = `@import url("resource:///org/gtk/libgtk/theme/${sheets[shown]}");
${SURFACES} { background: ${colour}; }
`;
    writeFileSync(path.join(folder, "gtk.css"), sheet);
  }
  const folders = process.env.XDG_DATA_DIRS || SYSTEM_DATA_FOLDERS;
  return { GTK_THEME: NAME, XDG_DATA_DIRS: `${profile}:${folders}` };
}

/** Returns undefined when the system doesn't say; its own colours are then the best guess. */
async function readSystemTheme(): Promise<Theme | undefined> {
  const question = ["get", "org.gnome.desktop.interface", "color-scheme"];
  const answer = await runProgram("gsettings", question).catch(() => undefined);
  return answer?.output.includes("prefer-dark") ? "dark" : undefined;
}
