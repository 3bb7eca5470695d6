// The pages' log lines for the developer console. Nothing here reaches the user or a file.

type Level = "debug" | "info" | "warn" | "error";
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

/** The developer tools hide debug lines by default. */
export function createLogger(tag: string): Logger {
  const colour = BADGE_COLOURS.get(tag) ?? "dimgray";
  const badge = [`%c${tag}`, `padding: 0 4px; background: ${colour}; color: white`];

  const at =
    (level: Level): Log =>
    (...values) =>
      console[level](...badge, ...values);
  return { debug: at("debug"), info: at("info"), warn: at("warn"), error: at("error") };
}
