import { readFileSync } from "node:fs";
import path from "node:path";

/** The compiled form of a contract whose source is beside it. */
export function readCode(name: string): string {
  return readFileSync(path.join(import.meta.dirname, "contracts", `${name}.hex`), "utf8").trim();
}
