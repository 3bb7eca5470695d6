// With `--import` of this file, Node.js loads TypeScript files as `compileTests` has compiled them.
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { register } from "node:module";
import path from "node:path";
import { fileURLToPath } from "node:url";
import { isMainThread } from "node:worker_threads";

const root = path.resolve(import.meta.dirname, "..");

// Node.js calls the functions below in a thread of its own, where it imports this file again.
if (isMainThread) register(import.meta.url);

/**
 * Sources import each other by the names of their compiled files.
 * @type {import("node:module").ResolveHook}
 */
export async function resolve(specifier, context, next) {
  const { parentURL } = context;
  if (/^\.\.?\/.*\.js($|\?)/.test(specifier) && parentURL && /\.tsx?($|\?)/.test(parentURL)) {
    const { href } = new URL(specifier, parentURL);
    const source = [".ts", ".tsx"]
      .map((ending) => href.replace(/\.js(?=$|\?)/, ending))
      .find((url) => existsSync(fileURLToPath(url)));
    if (source) return { url: source, format: "module", shortCircuit: true };
  }
  return next(specifier, context);
}

/** @type {import("node:module").LoadHook} */
export async function load(url, context, next) {
  if (!/^file:.*\.tsx?($|\?)/.test(url)) return next(url, context);
  const source = path.relative(root, fileURLToPath(url));
  const compiled = path.join(root, "dist/tests", source.replace(/\.tsx?$/, ".js"));
  return { format: "module", source: await readFile(compiled), shortCircuit: true };
}
