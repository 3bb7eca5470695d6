// What a browser does for the web has no place beside wallet passwords and recovery phrases, and a
// wallet's window is never slowed down.
import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import path from "node:path";

const SWITCHES = [
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
  "--disable-background-networking",
  "--disable-background-mode",
  "--disable-breakpad",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  "--disable-sync",
  "--no-pings",
  "--disable-features=Translate,BackForwardCache,MediaRouter,OptimizationHints",
];

const PREFERENCES = {
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: { password_manager_enabled: false, password_manager_leak_detection: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  browser: { enable_spellchecking: false, custom_chrome_frame: false },
  spellcheck: { use_spelling_service: false },
  translate: { enabled: false },
  signin: { allowed: false },
  search: { suggest_enabled: false },
  net: { network_prediction_options: 2 },
  printing: { enabled: false },
  incognito: { mode_availability: 1 },
};

export function getSwitches(profile: string): string[] {
  const switches = [...SWITCHES, `--user-data-dir=${profile}`];
  // The sandbox doesn't work for root; the second switch hides the browser's warning about that.
  if (process.getuid?.() === 0) switches.push("--no-sandbox", "--test-type");
  return switches;
}

/** Gives the browser its preferences before it starts for the first time. */
export function prepareProfile(profile: string): void {
  const file = path.join(profile, "Default", "Preferences");
  if (existsSync(file)) return;
  mkdirSync(path.dirname(file), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(PREFERENCES), { mode: 0o600 });
}
