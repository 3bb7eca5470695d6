// A release feed is a folder on any web server. For each system it holds one entry, which names the
// newest release under its maker's signature, and the archive of that release.
import { verify, type KeyObject } from "node:crypto";

export interface Release {
  version: string;
  /** ISO 8601. */
  releaseDate: string;
  platform: string;
  arch: string;
  /** The archive's size. */
  sizeBytes: number;
  /** The archive's hash, in hexadecimal digits. */
  sha256: string;
}

export interface FeedEntry {
  /** A `Release` as JSON text, so that the signature covers exactly what is read. */
  release: string;
  /** Ed25519, in base64. */
  signature: string;
}

export const feedEntryName = `${process.platform}-${process.arch}.json`;

export function archiveName(version: string): string {
  return `zuderud-eviduv-${version}-${process.platform}-${process.arch}.tar.gz`;
}

/** Returns the release in a feed entry. Throws when the maker didn't sign it or it is for another system. */
export function readFeedEntry(entry: string, publicKey: KeyObject): Release {
  const { release: text, signature } = parseEntry(entry);
  if (!verify(null, Buffer.from(text), publicKey, Buffer.from(signature, "base64"))) {
    throw new Error("The update isn't signed with this application's key.");
  }
  const release = JSON.parse(text) as Release;
  if (release.platform !== process.platform || release.arch !== process.arch) {
    throw new Error("The update is for a different system.");
  }
  return release;
}

/** The error of `JSON.parse` would quote whatever the server has sent. */
function parseEntry(entry: string): FeedEntry {
  try {
    return JSON.parse(entry) as FeedEntry;
  } catch {
    throw new Error("The update server sent no release. Try again later.");
  }
}
