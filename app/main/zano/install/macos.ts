// On macOS Zano's wallet program is never run from where it was found: the payload is checked against
// pinned builds and copied into the application's own runtime folder. Until a new copy is whole and
// verified, the old one stays.
import { createHash } from "node:crypto";
import {
  chmodSync,
  closeSync,
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import path from "node:path";

export interface ZanoMacBuild {
  version: string;
  revision: string;
  /** The official release archive, from which the payload is prepared when the application is built. */
  archive: string;
  archiveRoot: string;
  sha256: string;
  source: string;
  /** SHA-256 of each file, by its path in `Contents`. */
  files: Record<string, string>;
}

export interface ZanoPayload {
  arch: string;
  version: string;
  /** Those of the files found: code signing changes a program's bytes. */
  hashes: Record<string, string>;
}

export const builds = JSON.parse(
  readFileSync(path.join(import.meta.dirname, "zano-macos-builds.json"), "utf8"),
) as Record<string, ZanoMacBuild>;

export const MANIFEST = "zuderud-zano-build.json";

/** Libraries of an older payload that was not static; a runtime that still has one is stale. */
export const LEGACY_MANAGED_FILES = [
  "atomic",
  "chrono",
  "date_time",
  "filesystem",
  "locale",
  "log",
  "log_setup",
  "program_options",
  "regex",
  "serialization",
  "system",
  "thread",
  "timer",
  "wserialization",
].map((name) => `Frameworks/boost_libs/libboost_${name}.dylib`);

/** Everything else in a runtime folder is the user's, such as a log or a wallet put there by hand. */
const MANAGED_FILES = [
  MANIFEST,
  ...LEGACY_MANAGED_FILES,
  ...Object.values(builds).flatMap((build) => Object.keys(build.files)),
];

const MACHO_HEADER_BYTES = 4096;
const CPU_NAMES = new Map([
  [0x01000007, "x64"],
  [0x0100000c, "arm64"],
]);
const LITTLE_ENDIAN_MAGIC = [0xcffaedfe, 0xcefaedfe];
const BIG_ENDIAN_MAGIC = [0xfeedfacf, 0xfeedface];
/** Bytes of one entry in the header of a universal file. */
const UNIVERSAL_ENTRY_BYTES = new Map([
  [0xcafebabe, 20],
  [0xcafebabf, 32],
]);

interface BuildManifest {
  arch?: string;
  version?: string;
  revision?: string;
}

/** Read from the header, so a payload can be checked on a machine that can't run it. */
export function machoArchitectures(file: string): string[] {
  const header = readStart(file, MACHO_HEADER_BYTES);
  if (header.length < 8) return [];
  const name = (cpu: number) => CPU_NAMES.get(cpu) ?? `cpu-${cpu}`;
  const magic = header.readUInt32BE(0);
  if (LITTLE_ENDIAN_MAGIC.includes(magic)) return [name(header.readUInt32LE(4))];
  if (BIG_ENDIAN_MAGIC.includes(magic)) return [name(header.readUInt32BE(4))];

  const entryBytes = UNIVERSAL_ENTRY_BYTES.get(magic);
  if (!entryBytes) return [];
  const count = header.readUInt32BE(4);
  if (count < 1 || 8 + count * entryBytes > header.length) {
    throw new Error(`Invalid Mach-O header: ${file}`);
  }
  return Array.from({ length: count }, (_, i) => name(header.readUInt32BE(8 + i * entryBytes)));
}

export function buildForArch(arch: string): ZanoMacBuild {
  const build = Object.hasOwn(builds, arch) && builds[arch];
  if (build) return build;
  throw new Error(
    `Unsupported Zano macOS architecture: ${arch}. Build --arm64 or --x64 separately.`,
  );
}

export function writeBuildManifest(contents: string, arch: string): void {
  const { version, revision } = buildForArch(arch);
  writeFileSync(path.join(contents, MANIFEST), `${JSON.stringify({ arch, version, revision })}\n`);
}

export function sha256(file: string): string {
  return createHash("sha256").update(readFileSync(file)).digest("hex");
}

/**
 * Describes a payload that may be run, and throws for any other. With `upstream` every byte must match the
 * official build; a signed bundle is trusted by its manifest, because signing changed its programs.
 */
export function inspectPayload(
  contents: string,
  arch: string,
  { upstream = true } = {},
): ZanoPayload {
  const { version, revision, files } = buildForArch(arch);
  if (existsSync(path.join(contents, "Frameworks"))) {
    throw new Error(
      "The static Zano payload must not include legacy Frameworks. Prepare the pinned official build again.",
    );
  }
  const manifest = readManifest(contents);
  const recognised =
    manifest.arch === arch && manifest.version === version && manifest.revision === revision;

  const hashes: Record<string, string> = {};
  for (const [name, pinned] of Object.entries(files)) {
    const file = path.join(contents, name);
    if (!lstatSync(file).isFile()) {
      throw new Error(`Zano payload must contain regular files: ${file}`);
    }
    if (!machoArchitectures(file).includes(arch)) {
      throw new Error(
        `Zano requires a ${arch} macOS binary: ${file}. Clear the custom backend path or prepare the matching official payload.`,
      );
    }
    const found = sha256(file);
    if ((upstream || !recognised) && found !== pinned) {
      throw new Error(
        `Unrecognized or corrupt Zano ${arch} payload: ${name}. Prepare the pinned official build again.`,
      );
    }
    hashes[name] = found;
  }
  return { arch, version, hashes };
}

function payloadMatches(contents: string, payload: ZanoPayload): boolean {
  try {
    return (
      readManifest(contents).version === payload.version &&
      !LEGACY_MANAGED_FILES.some((name) => existsSync(path.join(contents, name))) &&
      Object.entries(payload.hashes).every(
        ([name, hash]) => sha256(path.join(contents, name)) === hash,
      )
    );
  } catch {
    return false;
  }
}

/** Updates the runtime folder's `Contents` to the payload in `source`. */
export function stageRuntime(
  source: string,
  runtimeFolder: string,
  arch: string,
  { running = false, signedBundle = false } = {},
): ZanoPayload {
  const payload = inspectPayload(source, arch, { upstream: !signedBundle });
  const target = path.join(runtimeFolder, "Contents");
  if (payloadMatches(target, payload)) return payload;
  if (running) throw new Error("Stop the Zano backend before replacing its macOS runtime.");
  const current = lstatSync(target, { throwIfNoEntry: false });
  if (current && !current.isDirectory()) {
    throw new Error(`Refusing to replace a linked Zano runtime: ${target}`);
  }

  mkdirSync(runtimeFolder, { recursive: true });
  const temporary = mkdtempSync(path.join(runtimeFolder, ".zano-stage-"));
  const previous = path.join(temporary, "previous");
  const staging = path.join(temporary, "Contents");
  try {
    mkdirSync(staging);
    if (current) preserveUnmanagedFiles(target, staging);
    copyPayload(source, staging, payload);
    replaceFolder(target, staging, previous);
    return payload;
  } finally {
    // When the old runtime couldn't be moved back either, this folder holds the only copy.
    const holdsOnlyRuntime = !existsSync(target) && existsSync(previous);
    if (!holdsOnlyRuntime) rmSync(temporary, { recursive: true, force: true });
  }
}

function readStart(file: string, length: number): Buffer {
  const handle = openSync(file, "r");
  try {
    const buffer = Buffer.alloc(length);
    return buffer.subarray(0, readSync(handle, buffer, 0, length, 0));
  } finally {
    closeSync(handle);
  }
}

function readManifest(contents: string): BuildManifest {
  try {
    return (JSON.parse(readFileSync(path.join(contents, MANIFEST), "utf8")) ?? {}) as BuildManifest;
  } catch {
    return {};
  }
}

/** Copies the files that the application didn't put into the runtime itself. */
function preserveUnmanagedFiles(current: string, staging: string, folder = ""): void {
  for (const entry of readdirSync(path.join(current, folder), { withFileTypes: true })) {
    const name = folder + entry.name;
    if (MANAGED_FILES.includes(name)) continue;
    if (entry.isSymbolicLink() && MANAGED_FILES.some((file) => file.startsWith(`${name}/`))) {
      throw new Error(
        `Refusing to replace a linked Zano runtime directory: ${path.join(current, name)}`,
      );
    }
    if (entry.isDirectory()) {
      preserveUnmanagedFiles(current, staging, `${name}/`);
      continue;
    }
    cpSync(path.join(current, name), path.join(staging, name), {
      recursive: true,
      verbatimSymlinks: true,
    });
  }
}

function copyPayload(source: string, staging: string, payload: ZanoPayload): void {
  for (const name of Object.keys(payload.hashes)) {
    const target = path.join(staging, name);
    cpSync(path.join(source, name), target);
    chmodSync(target, 0o755);
  }
  writeBuildManifest(staging, payload.arch);
  if (!payloadMatches(staging, payload)) {
    throw new Error("Zano runtime copy verification failed.");
  }
}

/** Puts the old runtime back when the new one can't take its place. */
function replaceFolder(target: string, replacement: string, previous: string): void {
  const hadPrevious = existsSync(target);
  if (hadPrevious) renameSync(target, previous);
  try {
    renameSync(replacement, target);
  } catch (error) {
    if (hadPrevious) renameSync(previous, target);
    throw error;
  }
}
