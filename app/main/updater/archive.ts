import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { open, stat, statfs } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import { windowsProgram } from "../../shell/index.js";
import type { Release } from "./release.js";

/** A disk with less free space than this counts as full. */
const FULL_DISK_BYTES = 1_000_000;

export const systemTar = process.platform === "win32" ? windowsProgram("tar.exe") : "tar";

/** SHA-256 in hexadecimal digits. */
export async function hashFile(file: string): Promise<string> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(file), hash);
  return hash.digest("hex");
}

/** Whether a file is the archive that a release's signature vouches for. */
export async function isArchiveOf(release: Release, file: string): Promise<boolean> {
  const { size } = await stat(file).catch(() => ({ size: -1 }));
  return size === release.sizeBytes && (await hashFile(file)) === release.sha256;
}

/** Writes a response's body to a file, up to the size that the release announced. */
export async function saveArchive(
  body: ReadableStream<Uint8Array>,
  file: string,
  { sizeBytes }: Release,
  onProgress: (percent: number) => void,
): Promise<void> {
  let received = 0;
  async function* watch(chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      received += chunk.length;
      if (received > sizeBytes) throw new Error("The download is larger than announced.");
      onProgress((received / sizeBytes) * 100);
      yield chunk;
    }
  }
  // Opened before anything can fail, so that the caller can remove the file.
  const output = await open(file, "w");
  await pipeline(body, watch, output.createWriteStream()).finally(() => output.close());
}

/**
 * Unpacks one folder of an archive, readable for every account on the computer: they may share the installed
 * copy. `tar` itself refuses entries that lead out of `target`. It gets no paths: on Windows it reads its
 * arguments in a code page that may lack letters of the user's name.
 */
export async function unpack(archive: string, folder: string, target: string): Promise<void> {
  const args = ["-xzf", "-", "--no-same-owner", "--strip-components=1", folder];
  const options = { cwd: target };
  const run = promisify(execFile);
  const unpacked =
    process.platform === "win32"
      ? run(systemTar, args, options)
      : run("sh", ["-c", 'umask 022 && exec "$0" "$@"', systemTar, ...args], options);
  // A failed read cuts the archive short, so that `tar` fails too.
  pipeline(createReadStream(archive), unpacked.child.stdin!).catch(() => {});
  await unpacked.catch(async (cause: unknown) => {
    const error = new Error("The update can't be unpacked.", { cause });
    // `tar` doesn't always print that this was the reason.
    const { bavail, bsize } = await statfs(target);
    throw bavail * bsize < FULL_DISK_BYTES ? Object.assign(error, { code: "ENOSPC" }) : error;
  });
}
