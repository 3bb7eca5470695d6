// The pages' log lines for the developer console. Nothing here reaches the user or a file.

const LEVELS = ["debug", "info", "warn", "error"] as const;
type Level = (typeof LEVELS)[number];
type Log = (...values: unknown[]) => void;
export type Logger = Record<Level, Log>;

const BADGE_COLOURS = new Map([
  ["wallet", "teal"],
  ["rpc", "slateblue"],
  ["ui", "steelblue"],
  ["state", "darkorchid"],
  ["init", "seagreen"],
  ["send", "chocolate"],
  ["seed", "firebrick"],
]);

let lowestLevel: Level = "info";

/** Lines below this level are dropped, whichever logger they come from. */
export function setLogLevel(level: string): void {
  lowestLevel = LEVELS.find((known) => known === level) ?? lowestLevel;
}

export function createLogger(tag: string): Logger {
  const colour = BADGE_COLOURS.get(tag) ?? "dimgray";
  const badge = [`%c${tag}`, `padding: 0 4px; background: ${colour}; color: white`];

  function at(level: Level): Log {
    const channel = level === "error" || level === "warn" ? level : "log";
    return (...values) => {
      if (LEVELS.indexOf(level) >= LEVELS.indexOf(lowestLevel))
        console[channel](...badge, ...values);
    };
  }
  return { debug: at("debug"), info: at("info"), warn: at("warn"), error: at("error") };
}
