// Looks for a newer release, downloads it in the background and installs it on request. Nothing that
// was downloaded runs unless the key of this build has signed it.
import { createPublicKey } from "node:crypto";
import { readFileSync } from "node:fs";
import { mkdir, rm } from "node:fs/promises";
import path from "node:path";
import { fetchWhole } from "../../contract/fetch-whole.js";
import type { UpdateRelease } from "../../contract/records/application.js";
import { moveFile } from "../../shell/index.js";
import { isArchiveOf, saveArchive } from "./archive.js";
import { openInstallation } from "./installation.js";
import { archiveName, feedEntryName, readFeedEntry, type Release } from "./release.js";
import { semverCompare } from "./semver-compare.js";
import { UnfitRelease } from "./trial-run.js";

const FEED_TIMEOUT_MS = 30_000;
const DOWNLOAD_LIMITS: DownloadLimits = { silenceMs: 60_000, minBytesPerSecond: 10_000 };

/** How slow a download may be before it is given up. */
export interface DownloadLimits {
  /** The longest time without a single byte. */
  silenceMs: number;
  /** The lowest average speed, so that a download that only trickles in ends too. */
  minBytesPerSecond: number;
}

/** What packaging writes into `app-update.yml`, as JSON, which is YAML too. */
interface FeedSettings {
  /** The folder of the release feed. */
  url: string;
  /** The Ed25519 key that releases are signed with: its public half, SPKI in base64. */
  publicKey: string;
}

export interface UpdateListener {
  checking: () => void;
  available: (release: UpdateRelease) => void;
  notAvailable: () => void;
  progress: (percent: number) => void;
  downloaded: (version: string) => void;
  /** Called when a download has failed. A failed check is reported to its caller instead. */
  error: (error: Error) => void;
}

export interface UpdateFacilitySources {
  runningVersion: string;
  /** The folder of the running version, with `app-update.yml` in it. */
  resourcesFolder: string;
  /** A folder used only for downloads. */
  downloadsFolder: string;
  downloadLimits?: DownloadLimits;
  listener: UpdateListener;
}

export interface UpdateFacility {
  /**
   * Resolves when the feed has been read. A newer release is then downloaded in the background, if this account
   * can install it.
   */
  check: () => Promise<void>;
  /** Unpacks the downloaded release beside the running one, which stays the one to start. */
  prepare: () => Promise<void>;
  /** Makes the prepared release the one to start. Returns the command that starts it. */
  install: () => Promise<string[]>;
}

export function createUpdateFacility(sources: UpdateFacilitySources): UpdateFacility {
  const { runningVersion, resourcesFolder, downloadsFolder, listener } = sources;
  const { silenceMs, minBytesPerSecond } = sources.downloadLimits ?? DOWNLOAD_LIMITS;
  const settingsFile = path.join(resourcesFolder, "app-update.yml");
  const settings = JSON.parse(readFileSync(settingsFile, "utf8")) as FeedSettings;
  const publicKey = createPublicKey({
    key: Buffer.from(settings.publicKey, "base64"),
    format: "der",
    type: "spki",
  });
  const installation = openInstallation(resourcesFolder);
  const archive = path.join(downloadsFolder, "release.tar.gz");
  let checking: Promise<void> | undefined;
  let downloading = false;
  let ready: Release | undefined;
  /** The hash of a release that doesn't run here. The next start tries it again: the system may have been updated. */
  let unfitHash: string | undefined;
  let preparing: Promise<void> | undefined;
  let preparedVersion: string | undefined;

  const addressOf = (name: string) => `${settings.url}/${name}`;

  async function accept(answer: Promise<Response>): Promise<Response> {
    const response = await answer.catch((cause: unknown) => {
      throw new Error("The update server can't be reached.", { cause });
    });
    if (!response.ok) throw new Error(`The update server answered with status ${response.status}.`);
    return response;
  }

  async function download(release: Release): Promise<void> {
    const partial = `${archive}.${process.pid}.tmp`;
    let lastPercent = -1;
    await mkdir(downloadsFolder, { recursive: true });
    const transfer = new AbortController();
    const giveUp = () => transfer.abort(new Error("The download is too slow."));
    const silence = setTimeout(giveUp, silenceMs);
    const wholeMs = silenceMs + (release.sizeBytes / minBytesPerSecond) * 1000;
    const end = setTimeout(giveUp, wholeMs);
    try {
      const address = addressOf(archiveName(release.version));
      const { body } = await accept(fetch(address, { signal: transfer.signal }));
      await saveArchive(body!, partial, release, (exactPercent) => {
        silence.refresh();
        const percent = Math.floor(exactPercent);
        if (percent > lastPercent) listener.progress((lastPercent = percent));
      }).catch((error: unknown) => {
        // Its own message is "terminated".
        if (!(error instanceof TypeError)) throw error;
        throw new Error("The connection to the update server was lost.", { cause: error });
      });
      if (!(await isArchiveOf(release, partial))) {
        throw new Error("The download doesn't match the published update.");
      }
      moveFile(partial, archive);
    } finally {
      clearTimeout(silence);
      clearTimeout(end);
      // The body of a refusal may trickle in, too.
      transfer.abort();
      await rm(partial, { force: true });
    }
  }

  async function provide(release: Release): Promise<void> {
    downloading = true;
    try {
      if (release.sha256 === unfitHash) throw new UnfitRelease();
      // An earlier run may have downloaded it.
      if (!(await isArchiveOf(release, archive))) await download(release);
      ready = release;
      listener.downloaded(release.version);
    } catch (error) {
      listener.error(error as Error);
    } finally {
      downloading = false;
    }
  }

  /** Older versions and their archives aren't needed any more once the newest one runs well enough to check. */
  async function removeLeftovers(): Promise<void> {
    try {
      await rm(downloadsFolder, { recursive: true, force: true });
      await installation.removeOtherVersions();
    } catch (error) {
      console.warn("[updater] could not remove an old version:", error);
    }
  }

  async function readFeed(): Promise<void> {
    listener.checking();
    const limits = { timeoutMs: FEED_TIMEOUT_MS };
    const response = await accept(fetchWhole(addressOf(feedEntryName), limits));
    const release = readFeedEntry(await response.text(), publicKey);
    const { version, releaseDate } = release;
    if (semverCompare(version, runningVersion) > 0) {
      const autoInstall = await installation.canInstall(version);
      listener.available({ version, releaseDate, autoInstall });
      if (autoInstall) void provide(release);
      return;
    }
    listener.notAvailable();
    if (!ready) await removeLeftovers();
  }

  function check(): Promise<void> {
    if (downloading) return Promise.resolve();
    checking ??= readFeed().finally(() => (checking = undefined));
    return checking;
  }

  async function unpackReady(): Promise<void> {
    if (ready && ready.version === preparedVersion) return;
    if (!ready || !(await isArchiveOf(ready, archive))) {
      throw new Error("The downloaded update is damaged. The next check downloads it again.");
    }
    const { version, sha256 } = ready;
    try {
      await installation.addVersion(version, archive);
    } catch (error) {
      if (error instanceof UnfitRelease) {
        unfitHash = sha256;
        ready = undefined;
      }
      throw error;
    }
    preparedVersion = version;
  }

  function prepare(): Promise<void> {
    preparing ??= unpackReady().finally(() => (preparing = undefined));
    return preparing;
  }

  async function install(): Promise<string[]> {
    // A newer release that has arrived since then waits for the next update: unpacking it takes a while.
    if (!preparedVersion) await prepare();
    return installation.switchTo(preparedVersion!);
  }

  return { check, prepare, install };
}
