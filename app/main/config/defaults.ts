import { isDeepStrictEqual } from "node:util";
import { RETIRED_VALUES } from "../../contract/build-settings.js";
import { isChain } from "../../contract/networks.js";
import type {
  Configuration,
  ConfigurationChange,
  ServerAddress,
} from "../../contract/records/configuration.js";
import { type Settings, SETTINGS } from "./settings.js";

export const DEFAULTS = deepFreeze(defaultsOf(SETTINGS) as Configuration);

export function withoutDefaults(settings: ConfigurationChange): ConfigurationChange {
  return omit(settings, DEFAULTS, isDeepStrictEqual);
}

/** Removes addresses and ids that no longer work. */
export function withoutRetired(settings: ConfigurationChange): ConfigurationChange {
  return omit(settings, DEFAULTS, isRetired);
}

/** A list that still has a working entry is kept: the others are only tried in vain. */
function isRetired(value: unknown): boolean {
  if (Array.isArray(value)) return value.length > 0 && value.every(isRetired);
  const { host, port } = (value ?? {}) as Partial<ServerAddress>;
  const address = typeof value === "string" ? value : `${host}:${port}`;
  return RETIRED_VALUES.includes(address.trim());
}

function defaultsOf(settings: Settings): object {
  const defaults = Object.entries(settings).map(([name, setting]) => [
    name,
    Array.isArray(setting) ? setting[0] : defaultsOf(setting),
  ]);
  return Object.fromEntries(defaults.filter(([, value]) => value !== undefined)) as object;
}

/** The networks' sections are compared setting by setting. */
function omit(
  settings: object,
  defaults: object,
  isOmitted: (value: unknown, standard: unknown) => boolean,
): object {
  const standards = new Map<string, unknown>(Object.entries(defaults));
  const kept = Object.entries(settings).flatMap(([key, value]: [string, object]) => {
    const standard = standards.get(key);
    if (isOmitted(value, standard)) return [];
    const isSection = isChain(key) && standard;
    return [[key, isSection ? omit(value, standard, isOmitted) : value]];
  });
  return Object.fromEntries(kept) as object;
}

/** The configuration is shared by all its readers; none may change it for the others. */
export function deepFreeze<T>(value: T): Readonly<T> {
  if (typeof value === "object" && value !== null) Object.values(value).forEach(deepFreeze);
  return Object.freeze(value);
}
