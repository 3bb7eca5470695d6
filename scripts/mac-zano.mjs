// Prepares Zano's wallet program for macOS, from the archive that Zano offers for download. The application
// only runs programs whose digests it knows.
import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import { cp, mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import path from "node:path";

const UNKNOWN_DIGEST = "0".repeat(64);

/** @typedef {import("../app/main/zano/install/compatibility.ts").RunProgram} RunProgram */

/** Imports a built module, which has the types of its source. */
const importBuilt = (/** @type {string} */ file) => import(`../dist/app/main/${file}`);
const importInstall = async () => ({
  .../** @type {typeof import("../app/main/zano/install/macos.ts")} */ (
    await importBuilt("zano/install/macos.js")
  ),
  .../** @type {typeof import("../app/main/zano/install/compatibility.ts")} */ (
    await importBuilt("zano/install/compatibility.js")
  ),
});

/**
 * Unpacks the archive in the folder `vendor`, if there is one, to where development runs and packaged copies look
 * for the program. The digests of the first archive are written into `buildsFiles`, and only that archive is
 * accepted from then on.
 * @param {{ vendor: string, arch: string, buildsFiles: string[], spawn?: RunProgram }} options
 */
export async function prepareMacZano({ vendor, arch, buildsFiles, spawn }) {
  const install = await importInstall();
  const build = install.buildForArch(arch);
  const archive = path.join(vendor, build.archive);
  if (!existsSync(archive)) return;
  const sha256 = install.sha256(archive);
  const isFirst = build.sha256 === UNKNOWN_DIGEST;
  if (!isFirst && build.sha256 !== sha256) {
    throw new Error(
      `${archive} isn't the archive whose "sha256" is in ${buildsFiles[0]}. To change to another release of Zano, put 64 zeros there.`,
    );
  }

  const contents = path.join(vendor, `zano-macos-${arch}`, "Contents");
  const files = Object.keys(build.files);
  const archiveRoot = await unpackPrograms(archive, contents, files);
  if (isFirst) {
    // On macOS the application doesn't ask the program for its version.
    const verdict = install.assertSupportedZanoBinary(path.join(contents, "MacOS/simplewallet"), {
      spawn,
    });
    if (verdict.status !== "ok") throw new Error(`${archive}: its simplewallet doesn't run here.`);
    const { version } = verdict;
    const revision = /\[(.+)\]/.exec(version)?.[1] ?? "";
    const digests = files.map((name) => [name, install.sha256(path.join(contents, name))]);
    Object.assign(build, {
      version,
      revision,
      archiveRoot,
      sha256,
      files: Object.fromEntries(digests),
    });
  }
  install.inspectPayload(contents, arch);
  // Signing a copy for macOS changes the program's bytes; without this manifest, the copy would refuse it.
  install.writeBuildManifest(contents, arch);
  if (!isFirst) return;
  const builds = `${JSON.stringify(install.builds, null, 2)}\n`;
  for (const file of buildsFiles) await writeFile(file, builds);
  console.log(
    `Zano ${build.version}: compare the archive's SHA-256 with the one that Zano publishes, then commit ${buildsFiles[0]}.\n${sha256}`,
  );
}

/**
 * Returns the archive's top folder.
 * @param {string} archive
 * @param {string} contents
 * @param {string[]} files
 */
async function unpackPrograms(archive, contents, files) {
  const { systemTar } = await importBuilt("updater/archive.js");
  const unpacked = await mkdtemp(path.join(path.dirname(archive), "unpacked-"));
  try {
    execFileSync(systemTar, ["-xf", archive, "-C", unpacked]);
    const entries = await readdir(unpacked, { recursive: true, withFileTypes: true });
    const program = entries.find((entry) => entry.isFile() && entry.name === "simplewallet");
    if (!program) throw new Error(`${archive} holds no simplewallet.`);
    await rm(contents, { recursive: true, force: true });
    for (const name of files) {
      await cp(path.join(program.parentPath, path.basename(name)), path.join(contents, name));
    }
    return path.relative(unpacked, program.parentPath).split(path.sep)[0];
  } finally {
    await rm(unpacked, { recursive: true });
  }
}
