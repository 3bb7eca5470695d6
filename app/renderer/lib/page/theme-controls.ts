import type { ThemePreference } from "../../../contract/records/configuration.js";
import { $ } from "../ui/dom.js";
import { saveConfiguration } from "./configuration.js";
import {
  applyTheme,
  getEffectiveTheme,
  getThemePref,
  onThemeChange,
  toggleTheme,
} from "./theme.js";

const findChoices = () => document.querySelectorAll<HTMLElement>("[data-theme-value]");

/** Updates the theme's controls to match it. */
function syncThemeUi(): void {
  const preference = getThemePref();
  for (const choice of findChoices()) {
    choice.ariaPressed = String(choice.dataset.themeValue === preference);
  }
  const toggle = $("btnThemeToggle");
  const action = `Switch to ${getEffectiveTheme() === "dark" ? "light" : "dark"} mode`;
  toggle.ariaLabel = action;
  toggle.title = preference === "system" ? `${action} (following System)` : action;
}

/** The top bar's toggle and the choice in Settings. */
export function initThemeControls(): void {
  onThemeChange(syncThemeUi);
  $("btnThemeToggle").addEventListener("click", () => save(toggleTheme()));
  for (const choice of findChoices()) {
    choice.addEventListener("click", () => {
      applyTheme(choice.dataset.themeValue);
      save(getThemePref());
    });
  }
}

/** The page keeps the theme even when it can't be saved. */
function save(theme: ThemePreference): void {
  saveConfiguration({ theme }).catch(() => {});
}
