// `npm run package`: creates a folder that runs on a machine without Node and, given the signing key, a
// release feed with the archive and the signed entry for this system. Both are written to `release/`.
// ZUDERUD_EVIDUV_SIGNING_KEY names the key's file: Ed25519 as PEM, kept out of the repository.
import { execFileSync } from "node:child_process";
import { createPrivateKey, createPublicKey, sign } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { copyFile, cp, mkdir, readdir, rm, stat, writeFile } from "node:fs/promises";
import path from "node:path";
import { createInterface } from "node:readline/promises";
import { Writable } from "node:stream";
import { makeLauncher } from "./launcher.mjs";
import { findNodeLicense } from "./licenses.mjs";
import { completeMacApplication, MAC_RESOURCES } from "./mac-application.mjs";
import { prepareMacZano } from "./mac-zano.mjs";
import { checkVersion, findProblems } from "./release-check.mjs";
import { setup } from "./setup.mjs";

const root = path.resolve(import.meta.dirname, "..");
const vendor = path.join(root, "build/vendor");
const resources = path.join(root, "resources");
const readJson = (/** @type {string} */ file) =>
  JSON.parse(readFileSync(path.join(root, file), "utf8"));
/** Imports a built module, which has the types of its source. */
const importBuilt = (/** @type {string} */ file) => import(`../dist/app/${file}`);
const importFacility = () =>
  /** @type {Promise<typeof import("../app/main/updater/installation.ts")>} */ (
    importBuilt("main/updater/installation.js")
  );

/**
 * Copies the build and the packages that it needs at run time, and marks the copy as packaged.
 * @param {string} folder
 * @param {{ version: string, launcher?: string }} details
 */
async function copyApplication(folder, details) {
  const { name, productName, type } = readJson("package.json");
  const about = { name, productName, type, packaged: true, ...details };
  await cp(path.join(root, "dist/app"), path.join(folder, "app"), {
    recursive: true,
    // The showcase is a page for developers.
    filter: (file) => !path.basename(file).startsWith("showcase."),
  });
  await writeFile(path.join(folder, "package.json"), JSON.stringify(about, null, 2));
  const { bundlePackages } = await import("./bundle-packages.mjs");
  await bundlePackages(path.join(folder, "node_modules"));
}

/** @param {{ output: string, installation: string, version: string, signingKey: import("node:crypto").KeyObject }} options */
async function writeFeed({ output, installation, version, signingKey }) {
  const { archiveName, feedEntryName } = await importBuilt("main/updater/release.js");
  const { hashFile, systemTar } = await importBuilt("main/updater/archive.js");
  const feed = path.join(output, "feed");
  const archive = path.join(feed, archiveName(version));
  await mkdir(feed, { recursive: true });
  const { dir, base } = path.parse(installation);
  execFileSync(systemTar, ["-czf", path.relative(dir, archive), base], { cwd: dir });
  const release = JSON.stringify({
    version,
    releaseDate: new Date().toISOString(),
    platform: process.platform,
    arch: process.arch,
    sizeBytes: (await stat(archive)).size,
    sha256: await hashFile(archive),
  });
  const signature = sign(null, Buffer.from(release), signingKey).toString("base64");
  await writeFile(path.join(feed, feedEntryName), JSON.stringify({ release, signature }));
  await removeEarlierArchives(archive, archiveName);
}

/**
 * Installed copies only ask for the newest archive. Other systems' archives stay.
 * @param {string} newest
 * @param {(version: string) => string} archiveName
 */
async function removeEarlierArchives(newest, archiveName) {
  const { dir, base } = path.parse(newest);
  const [start = "", end = ""] = archiveName("*").split("*");
  for (const name of await readdir(dir)) {
    const isArchive = name.startsWith(start) && name.endsWith(end);
    if (isArchive && name !== base) await rm(path.join(dir, name));
  }
}

/**
 * Returns the folder of the packaged copy. Without a signing key, no feed is written.
 * @param {{
 *   output: string, version: string, feed: { url: string, publicKey: string },
 *   signingKey?: import("node:crypto").KeyObject, nodeProgram?: string,
 * }} options
 */
export async function packageApplication(options) {
  const { output, version, feed, signingKey, nodeProgram = process.execPath } = options;
  const layout = await importFacility();
  const { name, productName } = readJson("package.json");
  const macApplication =
    process.platform === "darwin" ? path.join(output, `${productName}.app`) : undefined;
  const home = macApplication ? path.join(macApplication, MAC_RESOURCES) : output;
  const installation = path.join(home, layout.INSTALLATION);
  const folder = path.join(installation, layout.VERSIONS, version);
  const launcher = makeLauncher(layout);
  await rm(installation, { recursive: true, force: true });
  const application = path.join(folder, layout.APPLICATION);
  const launcherFile = path.join(installation, launcher.name);
  await copyApplication(application, {
    version,
    // On Windows a restart uses the launcher.
    launcher: process.platform === "win32" ? path.relative(application, launcherFile) : undefined,
  });
  await copyFile(nodeProgram, path.join(folder, layout.NODE_PROGRAM));
  const nodeLicense = findNodeLicense();
  if (nodeLicense) await copyFile(nodeLicense, path.join(folder, "node-license.txt"));
  await writeFile(path.join(folder, "app-update.yml"), JSON.stringify(feed, null, 2));
  // The wallet programs, if the build includes any.
  if (existsSync(resources)) {
    await cp(resources, path.join(folder, "resources"), { recursive: true, dereference: true });
  }
  const { PLATFORM_FOLDER } = await importBuilt("main/monero/program/platform-folder.js");
  /** @type {Record<string, string>} */
  const programs = { [PLATFORM_FOLDER]: PLATFORM_FOLDER };
  if (macApplication) programs[`zano-macos-${process.arch}`] = "zano-macos";
  for (const [source, target] of Object.entries(programs)) {
    if (!existsSync(path.join(vendor, source))) continue;
    await cp(path.join(vendor, source), path.join(folder, "resources", target), {
      recursive: true,
      dereference: true,
    });
  }
  if (macApplication) {
    const iconFile = path.join(root, "app/assets/icon.png");
    await completeMacApplication(macApplication, { name, productName, iconFile, launcher });
  } else {
    await writeFile(launcherFile, launcher.content, { mode: 0o755 });
  }
  await writeFile(path.join(installation, layout.CURRENT_FILE), version);
  if (signingKey) await writeFeed({ output, installation, version, signingKey });
  return macApplication ?? installation;
}

/**
 * Asks for the key's passphrase if it has one. It never becomes a variable, which other programs could read.
 * @param {string} file
 */
async function readSigningKey(file) {
  const key = readFileSync(file, "utf8");
  if (!key.includes("ENCRYPTED")) return createPrivateKey(key);
  process.stdout.write("The signing key's passphrase: ");
  const silent = new Writable({ write: (_text, _encoding, done) => done() });
  const input = createInterface({ input: process.stdin, output: silent, terminal: true });
  const { value: passphrase = "" } = await input[Symbol.asyncIterator]().next();
  input.close();
  console.log();
  try {
    return createPrivateKey({ key, passphrase });
  } catch (cause) {
    throw new Error(`This passphrase doesn't open the signing key ${file}.`, { cause });
  }
}

/**
 * Installed copies refuse a release that was signed with another key than the one they know.
 * @param {import("node:crypto").KeyObject} key
 * @param {string} knownPublicKey
 */
function checkSigningKey(key, knownPublicKey) {
  const publicKey = createPublicKey(key).export({ type: "spki", format: "der" }).toString("base64");
  if (publicKey === knownPublicKey) return [];
  return [
    knownPublicKey
      ? "This isn't the signing key that RELEASE_PUBLIC_KEY belongs to. Sign with the key of the earlier releases, and leave RELEASE_PUBLIC_KEY as it is: installed copies accept no other key, and would never take an update again."
      : `Before the first release, enter this signing key's public half as RELEASE_PUBLIC_KEY: ${publicKey}`,
  ];
}

if (process.argv[1] === import.meta.filename) {
  const keyFile = process.env.ZUDERUD_EVIDUV_SIGNING_KEY;
  await setup();
  const signingKey = keyFile ? await readSigningKey(keyFile) : undefined;
  const settings = await importBuilt("contract/build-settings.js");
  const { RELEASE_FEED_URL, RELEASE_PUBLIC_KEY } = settings;
  if (process.platform === "darwin") {
    const builds = "app/main/zano/install/zano-macos-builds.json";
    const buildsFiles = [builds, `dist/${builds}`].map((file) => path.join(root, file));
    await prepareMacZano({ vendor, arch: process.arch, buildsFiles });
  }
  const { PLATFORM_FOLDER } = await importBuilt("main/monero/program/platform-folder.js");
  const output = path.join(root, "release");
  const { version } = readJson("package.json");
  const problems = [
    ...(signingKey ? checkSigningKey(signingKey, RELEASE_PUBLIC_KEY) : []),
    ...(signingKey ? await checkVersion(version, path.join(output, "feed")) : []),
    ...(await findProblems({ settings, vendor, resources, moneroFolder: PLATFORM_FOLDER })),
  ];
  const list = problems.map((problem) => `\n- ${problem}`).join("");
  if (signingKey && list) {
    throw new Error(`Nothing was packaged, because this release isn't ready:${list}`);
  }
  if (list) console.warn(`This copy is incomplete, so don't publish it:${list}`);
  const folder = await packageApplication({
    output,
    version,
    feed: { url: RELEASE_FEED_URL, publicKey: RELEASE_PUBLIC_KEY },
    signingKey,
  });
  console.log(`Packaged: ${folder}`);
  if (!signingKey)
    console.log("Unsigned and without a feed: ZUDERUD_EVIDUV_SIGNING_KEY is not set.");
}
