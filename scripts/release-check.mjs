// Finds what is missing from a copy of the application that is about to be packaged.
import { spawnSync } from "node:child_process";
import { existsSync, readdirSync, readFileSync } from "node:fs";
import path from "node:path";
import tls from "node:tls";
import { findNodeLicense, hasLicense } from "./licenses.mjs";

/** Imports the built module, which has the types of its source. */
const importChildProcess = () =>
  /** @type {Promise<typeof import("../app/main/wallet-program/child-process.ts")>} */ (
    import(/** @type {string} */ ("../dist/app/main/wallet-program/child-process.js"))
  );

const importZanoCompatibility = () =>
  /** @type {Promise<typeof import("../app/main/zano/install/compatibility.ts")>} */ (
    import(/** @type {string} */ ("../dist/app/main/zano/install/compatibility.js"))
  );

const importUpdater = async () => ({
  .../** @type {typeof import("../app/main/updater/release.ts")} */ (
    await import(/** @type {string} */ ("../dist/app/main/updater/release.js"))
  ),
  .../** @type {typeof import("../app/main/updater/semver-compare.ts")} */ (
    await import(/** @type {string} */ ("../dist/app/main/updater/semver-compare.js"))
  ),
});

/** Settings with these names hold values that are no longer in use. */
const FORMER_SETTING = /^(?:RETIRED|LEGACY)_/;
const PLACEHOLDERS = [
  /^\s*$/,
  /REPLACE_WITH/i,
  // Names and addresses that are reserved for documentation.
  /\.example(?![\w.-])/i,
  /(?<![\w-])example\.(?:com|net|org)(?![\w.-])/i,
  /(?<![\d.])(?:192\.0\.2|198\.51\.100|203\.0\.113)\.\d/,
  // Ids and addresses that repeat the same byte. Zano's encode 8 bytes as 11 characters.
  /^(?:0x)?(.{1,2})\1{7,}$/,
  /^Zx.*(.{11})\1{5}/,
];

/**
 * Returns a line for each build setting that is empty or a placeholder.
 * @param {Record<string, unknown>} settings
 */
export function findPlaceholders(settings) {
  return Object.entries(settings).flatMap(([name, setting]) => {
    const values = FORMER_SETTING.test(name) ? [] : unusableValues(setting);
    return values.length ? [`build-settings.ts: ${name} is still ${values.join(", ")}`] : [];
  });
}

/**
 * @param {unknown} setting
 * @returns {string[]}
 */
function unusableValues(setting) {
  if (typeof setting === "string") {
    return PLACEHOLDERS.some((pattern) => pattern.test(setting)) ? [setting || "empty"] : [];
  }
  return Object.entries(setting ?? {}).flatMap(([key, value]) =>
    // Test networks can do without servers.
    key === "mainnet" && !value.length ? ["without a server for mainnet"] : unusableValues(value),
  );
}

/**
 * Installed copies ignore a release that isn't newer than theirs. Other systems' releases don't count: the same version
 * is packaged on one system after the other.
 * @param {string} version
 * @param {string} feed The folder with this system's last release.
 */
export async function checkVersion(version, feed) {
  const { feedEntryName, semverCompare } = await importUpdater();
  const entry = path.join(feed, feedEntryName);
  if (!existsSync(entry)) return [];
  const last = JSON.parse(JSON.parse(readFileSync(entry, "utf8")).release).version;
  if (semverCompare(version, last) > 0) return [];
  return [
    `Version ${version} isn't newer than the last release, ${last}, so no installed copy would take it. Raise "version" in package.json. Only if you haven't uploaded ${last} yet, you can delete ${entry} instead.`,
  ];
}

/** What programs from nodejs.org need, which every common Linux has. */
const LINUX_LIBRARY =
  /^(?:linux-vdso|ld-linux[\w-]*|lib(?:c|m|dl|rt|pthread|stdc\+\+|gcc_s|atomic))\.so/;
const MAC_LIBRARY = /^\/(?:usr\/lib|System)\//;

/**
 * Returns those of a Node.js' libraries that other computers may not have.
 * @param {string[]} libraries
 * @param {NodeJS.Platform} platform
 */
export function findForeignLibraries(libraries, platform) {
  if (platform === "linux") {
    return libraries.filter((file) => file && !LINUX_LIBRARY.test(path.posix.basename(file)));
  }
  // Every Node.js for Windows is complete, and virus scanners add their own libraries to it.
  if (platform !== "darwin") return [];
  return libraries.filter((file) => file.endsWith(".dylib") && !MAC_LIBRARY.test(file));
}

/** Returns what is wrong with the Node.js that runs this, which the copy will contain. */
function checkNode() {
  const problems = [];
  if (!("setDefaultCACertificates" in tls)) {
    problems.push(
      `Node.js ${process.version} ignores the system's certificates, so the copy can't connect where an antivirus program or a company reads HTTPS. Run this with the newest Node.js 24 from nodejs.org.`,
    );
  }
  const report = /** @type {{ sharedObjects: string[] }} */ (process.report.getReport());
  const libraries = findForeignLibraries(report.sharedObjects, process.platform);
  if (libraries.length) {
    problems.push(
      `This Node.js needs libraries that other computers don't have; run this with one from nodejs.org: ${libraries.join(", ")}`,
    );
  }
  if (!findNodeLicense()) {
    problems.push(
      "The licence of Node.js is missing, because not every installer adds it. Run this with a Node.js from an archive (.tar.gz or .zip) on nodejs.org.",
    );
  }
  return problems;
}

function checkAppleTeam() {
  return process.platform === "darwin" && !process.env.ZUDERUD_EVIDUV_APPLE_TEAM
    ? [
        "ZUDERUD_EVIDUV_APPLE_TEAM isn't set, so macOS won't let a signed application update itself.",
      ]
    : [];
}

/** The makers of Zano and Monero build Boost into their programs. Distributions and Homebrew don't. */
const BOOST_LIBRARY = /libboost_[\w.-]+\.(?:so|dylib|dll)/;
/** The libraries of Microsoft's compiler. A developer's Windows has them, a new computer doesn't. */
const COMPILER_LIBRARY = /(?:msvcp140|vcruntime140(?:_1)?)\.dll/gi;

/**
 * Returns what is wrong with a wallet program that the copy is to contain.
 * @param {{
 *   program: string, folders: string[], recursive?: boolean, advice: string, isTooOld?: (file: string) => boolean,
 * }} options The folders from which programs are packaged, starting with the one that the application prefers; whether
 *   it also finds them in folders below; where to get a program; and whether the network refuses this one.
 */
export async function checkWalletProgram(options) {
  const { program, folders, recursive = true, advice, isTooOld } = options;
  const file = folders.flatMap((folder) => findFiles(folder, program, recursive))[0];
  if (!file) return [`${program} is missing. ${advice}`];
  const content = readFileSync(file, "latin1");
  if (BOOST_LIBRARY.test(content)) {
    return [`${file} needs libraries that other computers don't have. ${advice}`];
  }
  const { environmentFor } = await importChildProcess();
  const folder = path.dirname(file);
  const { stdout, error } = spawnSync(file, ["--version"], {
    cwd: folder,
    env: environmentFor(file),
    encoding: "utf8",
    timeout: 60_000,
  });
  const problems = [];
  const present = readdirSync(folder).map((name) => name.toLowerCase());
  const needed = new Set(content.match(COMPILER_LIBRARY)?.map((name) => name.toLowerCase()));
  const missing = [...needed].filter((name) => !present.includes(name));
  if (missing.length) {
    problems.push(
      `${file} needs libraries that many computers don't have: copy ${missing.join(", ")} from C:\\Windows\\System32 into its folder.`,
    );
  }
  // The exit code says nothing: some programs print their version and end with 1.
  if (!/\d+\.\d+\.\d+/.test(stdout ?? "")) {
    problems.push(`${file} doesn't run here${error ? ` (${error.message})` : ""}. ${advice}`);
  } else if (isTooOld?.(file)) {
    problems.push(`${file} is so old that the network refuses it. ${advice}`);
  }
  // Nothing may be added to a bundle for macOS.
  const home = path.basename(folder) === "MacOS" ? path.resolve(folder, "../..") : folder;
  if (!hasLicense(home))
    problems.push(`The licence of ${program} is missing: put it into ${home}.`);
  return problems;
}

/**
 * @param {string} folder
 * @param {string} name
 * @param {boolean} recursive
 */
function findFiles(folder, name, recursive) {
  if (!existsSync(folder)) return [];
  const files = readdirSync(folder, { recursive, encoding: "utf8" });
  return files
    .filter((file) => path.basename(file) === name)
    .map((file) => path.join(folder, file));
}

/**
 * Returns a line for everything that users would miss in a copy packaged now.
 * @param {{ settings: Record<string, unknown>, vendor: string, resources: string, moneroFolder: string }} options
 */
export async function findProblems({ settings, vendor, resources, moneroFolder }) {
  const [ending, system] = process.platform === "win32" ? [".exe", "win"] : ["", "linux"];
  const zanoFolder = path.join(resources, `simplewallet-${system}`);
  const macZano = `zano-macos-${process.arch}`;
  const zano =
    process.platform === "darwin"
      ? {
          folders: [path.join(vendor, macZano)],
          advice: `Put the archive from zano.org into ${vendor} as ${macZano}.tar.gz.`,
        }
      : {
          folders: [zanoFolder, resources],
          advice: `Put the one from zano.org into ${zanoFolder}.`,
        };
  const monero = {
    folders: [vendor, resources].flatMap((folder) =>
      ["", "Contents/MacOS"].map((inside) => path.join(folder, moneroFolder, inside)),
    ),
    // The archive from getmonero.org has a folder around its files, in which the application finds nothing.
    recursive: false,
    advice: `Put the one from getmonero.org directly into ${path.join(vendor, moneroFolder)}.`,
  };
  const { checkZanoBinary } = await importZanoCompatibility();
  const isTooOld = (/** @type {string} */ file) => checkZanoBinary(file).status === "too-old";
  return [
    ...findPlaceholders(settings),
    ...checkNode(),
    ...checkAppleTeam(),
    ...(await checkWalletProgram({ program: `simplewallet${ending}`, ...zano, isTooOld })),
    ...(await checkWalletProgram({ program: `monero-wallet-rpc${ending}`, ...monero })),
  ];
}
