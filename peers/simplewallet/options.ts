import { parseArgs } from "node:util";
import { weakPasswordOption } from "./settings.js";

const text = { type: "string" } as const;
const flag = { type: "boolean" } as const;

const OPTIONS = {
  help: flag,
  version: flag,
  "wallet-file": text,
  "generate-new-wallet": text,
  "restore-wallet": text,
  password: text,
  "daemon-address": text,
  command: text,
  "no-refresh": flag,
  "no-set-creation-date": flag,
  "offline-mode": flag,
  "log-level": text,
  "set-timeout": text,
  "no-white-list": flag,
  "resync-and-exit": flag,
  "rpc-bind-ip": text,
  "rpc-bind-port": text,
  "jwt-secret": text,
  "unsecure-no-auth": flag,
  "allow-weak-password": flag,
  "allow-unsecure-password": flag,
} as const;

export type Options = {
  [Name in keyof typeof OPTIONS]?: (typeof OPTIONS)[Name] extends typeof text ? string : boolean;
};

/** Each build knows at most one name of the option for weak passwords. */
const isKnown = (name: string) =>
  name in OPTIONS && (!name.startsWith("allow-") || name === weakPasswordOption);

export const optionList = `General options:\n${Object.entries(OPTIONS)
  .filter(([name]) => isKnown(name))
  .map(([name, { type }]) => `  --${name}${type === "string" ? " arg" : ""}\n`)
  .join("")}\n`;

/** The options, or the first one that the program doesn't know. */
export function readOptions(args: string[]): { options: Options } | { unknown: string } {
  const { values, tokens } = parseArgs({ args, options: OPTIONS, strict: false, tokens: true });
  const unknown = tokens.find((token) => token.kind === "option" && !isKnown(token.name));
  return unknown ? { unknown: args[unknown.index]! } : { options: values as Options };
}
