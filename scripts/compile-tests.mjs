import { mkdir, readdir, readFile, rename, writeFile } from "node:fs/promises";
import path from "node:path";
import { transform } from "esbuild";

const root = path.resolve(import.meta.dirname, "..");

/**
 * Compiles the application, its stand-ins and the tests at once, so that the hundreds of processes that run tests don't
 * have to. They find the results with `--import` of `load-compiled.mjs`.
 */
export async function compileTests() {
  const folders = ["app", "peers", "test"];
  const lists = folders.map(async (folder) => {
    const files = await readdir(path.join(root, folder), { recursive: true, encoding: "utf8" });
    return files.filter((file) => /\.tsx?$/.test(file)).map((file) => path.join(folder, file));
  });
  await Promise.all((await Promise.all(lists)).flat().map(compile));
}

/** @param {string} file */
async function compile(file) {
  const source = path.join(root, file);
  const { code } = await transform(await readFile(source), {
    loader: file.endsWith("x") ? "tsx" : "ts",
    format: "esm",
    // The first version that keeps the type of an imported JSON file.
    target: "node20.10",
    jsx: "automatic",
    jsxImportSource: "preact",
    // Some tests compare the names of errors.
    keepNames: true,
    sourcefile: source,
    sourcemap: "inline",
    sourcesContent: false,
  });
  const compiled = path.join(root, "dist/tests", file.replace(/\.tsx?$/, ".js"));
  await mkdir(path.dirname(compiled), { recursive: true });
  // Other tests may be running, and must not load half a file.
  const temporary = `${compiled}.${process.pid}`;
  await writeFile(temporary, code);
  await rename(temporary, compiled);
}
