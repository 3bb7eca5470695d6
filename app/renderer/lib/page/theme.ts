// The page's theme. The configuration keeps the user's preference; a copy in page storage lets every
// page start in the right colours before it has read the configuration.
import type { ThemePreference } from "../../../contract/records/configuration.js";
import { afterPaint } from "../ui/after-paint.js";
import { readItem, writeItem } from "./page-storage.js";

export type Theme = "light" | "dark";
type ThemeListener = (theme: Theme, preference: ThemePreference) => void;

export const THEME_KEY = "qw.theme.pref";

const root = document.documentElement;
const darkScheme = matchMedia("(prefers-color-scheme: dark)");
const listeners = new Set<ThemeListener>();
let current: ThemePreference = "system";
let paintedTheme: Theme | undefined;

/** The theme that results from a preference. Unknown values follow the system. */
function resolveEffective(preference: unknown): Theme {
  const known = toPreference(preference);
  if (known !== "system") return known;
  return darkScheme.matches ? "dark" : "light";
}

export function getThemePref(): ThemePreference {
  return current;
}

export function getEffectiveTheme(): Theme {
  return resolveEffective(current);
}

/** Only sets the page's colours, which is all that is needed before its first paint. */
export function paintTheme(preference: unknown): void {
  root.dataset.theme = resolveEffective(preference);
  root.dataset.themePref = toPreference(preference);
}

export function applyTheme(preference: unknown): void {
  current = toPreference(preference);
  writeItem(THEME_KEY, current);
  darkScheme.onchange = () => {
    if (current === "system") applyTheme(current);
  };
  paintTheme(current);

  const theme = getEffectiveTheme();
  repaintScrollbars(theme);
  for (const listener of listeners) {
    try {
      listener(theme, current);
    } catch {
      // One failing control must not leave the others in the old theme.
    }
  }
}

export function bootstrapTheme(): void {
  applyTheme(readItem(THEME_KEY));
}

/** Switches to the opposite of the current theme, as the user's explicit choice. */
export function toggleTheme(): Theme {
  const theme = getEffectiveTheme() === "dark" ? "light" : "dark";
  applyTheme(theme);
  return theme;
}

/** Returns a function that removes the listener. */
export function onThemeChange(listener: ThemeListener): () => void {
  if (typeof listener !== "function") return () => {};
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function toPreference(value: unknown): ThemePreference {
  return value === "light" || value === "dark" ? value : "system";
}

/** The browser keeps scrollbars in the old theme's colours until they have been hidden once. */
function repaintScrollbars(theme: Theme): void {
  if (paintedTheme && paintedTheme !== theme) {
    root.classList.add("sbThemeRebuild");
    afterPaint(() => root.classList.remove("sbThemeRebuild"));
  }
  paintedTheme = theme;
}
