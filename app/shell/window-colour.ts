// A new window shows the colour of the system's controls until its page paints: white at a dark start. On
// Linux the browser takes that colour from a theme of GTK, and the application brings one.
import { mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import type { Theme, WindowLook } from "./desktop.js";
import { runProgram } from "./run-program.js";

const NAME = "ApplicationWindow";
const SYSTEM_DATA_FOLDERS = "/usr/local/share:/usr/share";

/** The sheets that each version of GTK has built in, for all but the window's colour. */
const SHEETS: Record<string, Record<Theme, string>> = {
  "gtk-3.0": { dark: "Adwaita/gtk-contained-dark.css", light: "Adwaita/gtk-contained.css" },
  "gtk-4.0": { dark: "Default/Default-dark.css", light: "Default/Default-light.css" },
};

/** Where the browser looks for the colours of a window and of a page that has painted nothing yet. */
const SURFACES = "window, .background, .titlebar, headerbar, textview, textview text, .view";

/** Answers what the browser's environment needs for a window in this colour. */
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

/** Undefined where the system doesn't say: then its own colours are the best guess. */
async function readSystemTheme(): Promise<Theme | undefined> {
  const question = ["get", "org.gnome.desktop.interface", "color-scheme"];
  const answer = await runProgram("gsettings", question).catch(() => undefined);
  return answer?.output.includes("prefer-dark") ? "dark" : undefined;
}
