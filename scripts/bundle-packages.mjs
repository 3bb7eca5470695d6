// Bundles the packages that the main process imports into a few files instead of thousands. The application
// itself isn't part of the bundles; it imports them by the packages' own names.
import { readdirSync, readFileSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import path from "node:path";
import * as esbuild from "esbuild";
import { pageSourcesFile, root } from "./build.mjs";
import { LICENSE_FILE } from "./licenses.mjs";

const PACKAGE_NAME = /^(?:@[^/]+\/)?[^/]+/;
const PACKAGE_FOLDER = /^.*node_modules\/(?:@[^/]+\/)?[^/]+/;

/** @satisfies {import("esbuild").BuildOptions} */
const shared = {
  absWorkingDir: root,
  bundle: true,
  format: /** @type {const} */ ("esm"),
  platform: /** @type {const} */ ("node"),
  target: "node20",
  metafile: /** @type {const} */ (true),
  logLevel: /** @type {const} */ ("warning"),
};

/**
 * Returns the packages that the main process imports, such as "qr" and "@noble/hashes/sha2.js". It reads the sources,
 * because an older build may have left further files in `dist`.
 */
async function findImports() {
  const { metafile } = await esbuild.build({
    ...shared,
    entryPoints: ["main", "shell", "contract"].map((folder) => `app/${folder}/**/*.ts`),
    packages: "external",
    outdir: "dist",
    write: false,
  });
  const imports = Object.values(metafile.inputs).flatMap((input) => input.imports);
  const packages = imports.filter(({ path, external }) => external && !path.startsWith("node:"));
  return [...new Set(packages.map(({ path }) => path))].sort();
}

/** @param {string} folder */
const readPackage = (folder) =>
  JSON.parse(readFileSync(path.join(root, folder, "package.json"), "utf8"));

/** @param {string} folder */
function readLicense(folder) {
  const { name, version, license, author } = readPackage(folder);
  const files = readdirSync(path.join(root, folder)).filter((file) => LICENSE_FILE.test(file));
  const texts = files.map((file) => readFileSync(path.join(root, folder, file), "utf8").trim());
  // Some packages name their licence without including its text.
  if (!texts.length) texts.push(`${license}, ${author?.name ?? author}`);
  return `${name} ${version}\n\n${texts.join("\n\n")}\n`;
}

/**
 * Fills a `node_modules` folder for the built main process.
 * @param {string} folder
 */
export async function bundlePackages(folder) {
  /** @type {Map<string, Record<string, string>>} */
  const exportsByPackage = new Map();
  const entryPoints = (await findImports()).map((specifier) => {
    const [name = specifier] = PACKAGE_NAME.exec(specifier) ?? [];
    const part = specifier.slice(name.length);
    const file = part.replace(/\.js$/, "") || "/index";
    exportsByPackage.set(name, { ...exportsByPackage.get(name), [`.${part}`]: `.${file}.mjs` });
    return { in: specifier, out: `${name}${file}` };
  });
  const { metafile } = await esbuild.build({
    ...shared,
    entryPoints,
    outdir: folder,
    outExtension: { ".js": ".mjs" },
    // Code that several packages share is only written once.
    splitting: true,
    chunkNames: "shared/[name]-[hash]",
    // Prefer ES modules: unused parts of CommonJS modules can't be left out.
    mainFields: ["module", "main"],
    // This package's "module" is for browsers.
    alias: {
      "@walletconnect/keyvaluestorage": path.join(
        root,
        "node_modules/@walletconnect/keyvaluestorage/dist/index.cjs.js",
      ),
    },
    // CommonJS packages load Node's own modules with `require`.
    banner: {
      js: `import { createRequire } from "node:module"; const require = createRequire(import.meta.url);`,
    },
  });
  for (const [name, exports] of exportsByPackage) {
    const { version } = readPackage(`node_modules/${name}`);
    const about = JSON.stringify({ name, version, exports }, null, 2);
    await writeFile(path.join(folder, name, "package.json"), about);
  }
  /** @type {string[]} */
  const pageSources = JSON.parse(readFileSync(pageSourcesFile, "utf8"));
  const sources = [...Object.keys(metafile.inputs), ...pageSources];
  const folders = sources.flatMap((file) => PACKAGE_FOLDER.exec(file) ?? []);
  // The same version may lie in several folders.
  const licenses = new Set([...new Set(folders)].map(readLicense));
  const separator = `\n${"-".repeat(80)}\n\n`;
  await writeFile(path.join(folder, "licenses.txt"), [...licenses].sort().join(separator));
}
