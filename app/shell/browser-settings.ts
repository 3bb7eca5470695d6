// What a browser does for the web has no place beside wallet passwords and recovery phrases, and a
// wallet's window is never slowed down.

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
  // No switch ends all that a browser tells its maker, so everything goes through a proxy that can't be
  // there: the system refuses to connect to this address and sends nothing. A rule for the look-up of
  // names would do the same, but the browser warns about it in every window.
  "--proxy-server=http://255.255.255.255:1",
];

/** By the files of the profile that hold them. */
export const PREFERENCES = {
  "Default/Preferences": {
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
    // Calls between browsers would go past the proxy.
    webrtc: { ip_handling_policy: "disable_non_proxied_udp" },
  },
  // So would the browser's own look-ups at a name server's encrypted service.
  "Local State": { dns_over_https: { mode: "off" } },
};

/** `webHosts` are those that the browser may reach, each with its port where it has to be that one. */
export function getSwitches(profile: string, webHosts: string[]): string[] {
  const switches = [
    ...SWITCHES,
    `--user-data-dir=${profile}`,
    // By itself the browser lets this computer's own addresses past every proxy.
    `--proxy-bypass-list=${["<-loopback>", ...webHosts].join(";")}`,
  ];
  // The sandbox doesn't work for root; the second switch hides the browser's warning about that.
  if (process.getuid?.() === 0) switches.push("--no-sandbox", "--test-type");
  return switches;
}
