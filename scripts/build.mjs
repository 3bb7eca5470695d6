// Builds `app` into `dist/app`, which keeps the source's folders. The main process keeps one file
// per module, so that a module that fails to load doesn't affect the others. Each page becomes static
// HTML with one classic script and one style sheet, because pages load from `file:` addresses.
import { existsSync } from "node:fs";
import { cp, mkdir, readdir, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import * as esbuild from "esbuild";

export const root = path.resolve(import.meta.dirname, "..");
const outdir = path.join(root, "dist/app");
/** Lists the files that the pages are made of, whose licences a packaged copy names. */
export const pageSourcesFile = path.join(root, "dist/page-sources.json");
/** @satisfies {import("esbuild").BuildOptions} */
const jsx = { jsx: /** @type {const} */ ("automatic"), jsxImportSource: "preact" };
/** @type {import("esbuild").BuildOptions} */
const shared = { outbase: path.join(root, "app"), outdir, logLevel: "warning", charset: "utf8" };

/**
 * Every file below `folder` whose name ends in one of `endings`, as absolute paths.
 * @param {string} folder
 * @param {string[]} endings
 */
async function findFiles(folder, endings) {
  const entries = await readdir(path.join(root, folder), { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile() && endings.some((ending) => entry.name.endsWith(ending)))
    .map((entry) => path.join(entry.parentPath, entry.name))
    .sort();
}

async function buildMainProcess() {
  const sources = [
    ...(await findFiles("app/main", [".ts", ".json"])),
    ...(await findFiles("app/shell", [".ts"])),
    ...(await findFiles("app/contract", [".ts"])),
  ];
  await esbuild.build({
    ...shared,
    entryPoints: sources.filter((file) => !file.endsWith("page-api.ts")),
    format: "esm",
    platform: "node",
    target: "node20",
    loader: { ".json": "copy" },
  });
}

/** Bundles the shell, because only its `index.ts` is imported and the browser starts sooner with fewer files. */
async function buildShell() {
  await esbuild.build({
    ...shared,
    entryPoints: [path.join(root, "app/shell/index.ts")],
    bundle: true,
    packages: "external",
    format: "esm",
    platform: "node",
    target: "node20",
  });
}

/** The script that runs in every page before the page's own: it must stand alone. */
async function buildPageApi() {
  await esbuild.build({
    ...shared,
    entryPoints: [path.join(root, "app/contract/page-api.ts")],
    bundle: true,
    format: "iife",
    globalName: "pageApi",
    target: "chrome120",
    minify: true,
  });
}

/**
 * `name.page.tsx` contains a page's markup, which is rendered here, at build time. The scripts and style
 * sheets that the markup names, `name.js` and `name.css`, are then built from `name.ts`, `name.tsx`
 * and `name.css`.
 */
async function buildPages() {
  const markups = await findFiles("app/renderer", [".page.tsx"]);
  const imports = markups.map((file, i) => `import Page${i} from ${JSON.stringify(file)};`);
  const calls = markups.map((_, i) => `render(h(Page${i}, {}))`);
  const rendered = await esbuild.build({
    stdin: {
      contents: `import { h } from "preact";
        import { renderToStaticMarkup as render } from "preact-render-to-string";
        ${imports.join("\n")}
        export default [${calls.join(", ")}];`,
      resolveDir: root,
    },
    bundle: true,
    write: false,
    format: "esm",
    platform: "node",
    // Prefer ES modules, because their unused parts can be left out.
    mainFields: ["module", "main"],
    ...jsx,
  });
  const code = Buffer.from(rendered.outputFiles[0]?.contents ?? []).toString("base64");
  const { default: bodies } = await import(`data:text/javascript;base64,${code}`);

  // Scripts that a page only loads when it needs them.
  const entryPoints = new Set(await findFiles("app/renderer", [".lazy.ts"]));
  for (const [index, markup] of markups.entries()) {
    const page = path.relative(path.join(root, "app"), markup).replace(/\.page\.tsx$/, ".html");
    await mkdir(path.dirname(path.join(outdir, page)), { recursive: true });
    await writeFile(path.join(outdir, page), `<!doctype html>\n${bodies[index]}\n`);
    for (const [, file] of bodies[index].matchAll(/(?:src|href)="([^":]+\.(?:js|css))"/g)) {
      const source = path.resolve(path.dirname(markup), file);
      const candidates = [source, source.replace(/\.js$/, ".ts"), source.replace(/\.js$/, ".tsx")];
      const found = candidates.find((candidate) => existsSync(candidate));
      if (!found) throw new Error(`${page} names ${file}, which has no source`);
      entryPoints.add(found);
    }
  }
  const { metafile } = await esbuild.build({
    ...shared,
    absWorkingDir: root,
    entryPoints: [...entryPoints],
    bundle: true,
    format: "iife",
    platform: "browser",
    target: "chrome120",
    minify: true,
    loader: { ".woff2": "file" },
    assetNames: "renderer/assets/[name]",
    metafile: true,
    ...jsx,
  });
  await writeFile(pageSourcesFile, JSON.stringify(Object.keys(metafile.inputs)));
}

async function copyAssets() {
  for (const folder of ["assets", "renderer/assets"]) {
    await cp(path.join(root, "app", folder), path.join(outdir, folder), { recursive: true });
  }
}

/** Builds in place, so that a running application keeps its files; `clean` starts with an empty folder. */
export async function build({ clean = false } = {}) {
  if (clean) await rm(path.join(root, "dist"), { recursive: true, force: true });
  await mkdir(path.join(outdir, "renderer"), { recursive: true });
  await Promise.all([
    buildMainProcess().then(buildShell),
    buildPageApi(),
    buildPages(),
    copyAssets(),
  ]);
}

if (process.argv[1] === import.meta.filename) await build({ clean: true });
