// A packaged copy of the application finds, checks and installs a newer one. It opens no debugging port,
// so a plug-in in its main process passes on a page's requests.
import assert from "node:assert/strict";
import { spawn, type ChildProcess } from "node:child_process";
import { generateKeyPairSync, sign, type KeyObject } from "node:crypto";
import { once } from "node:events";
import { readdirSync, readFileSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { test } from "node:test";
import type { Answer, RequestChannel } from "../../app/contract/channels.js";
import type { UpdaterStatus } from "../../app/contract/records/application.js";
import {
  archiveName,
  feedEntryName,
  type FeedEntry,
  type Release,
} from "../../app/main/updater/release.js";
import { createFolders } from "../../app/shell/folders.js";
import { temporaryFolder } from "../support/temporary-folder.js";
import { until } from "../support/until.js";

const OLD = "1.0.0";
const NEW = "1.0.1";

/**
 * The plug-in's source. It answers `/quit` by quitting and treats any other path as a channel, so
 * `/updater:check` asks `updater:check` in the name of a wallet page. Once the updater gives a
 * status, it reports its port to the test, which couldn't know it otherwise because the system
 * chooses it.
 */
const driver = `
import { createServer } from "node:http";
import { setTimeout as delay } from "node:timers/promises";

export async function register() {
  const application = new URL("../../application/app/", import.meta.url);
  const { desktop } = await import(new URL("shell/index.js", application));
  const sender = { frameUrl: new URL("renderer/zano/index.html", application).href };
  const ask = (channel) => desktop.requests.answer(channel, sender);
  const server = createServer(async ({ url }, response) => {
    if (url === "/quit") return desktop.quit();
    response.end(JSON.stringify(await ask(url.slice(1))));
  });
  server.listen(0, "127.0.0.1", async () => {
    let status;
    while (!(status = await ask("updater:status").catch(() => {}))) await delay(50);
    const started = JSON.stringify({ port: server.address().port, status, program: process.execPath });
    await fetch(process.env.UPDATE_TEST_REPORTS + "?" + new URLSearchParams({ started }));
  });
  return () => server.close();
}
`;

/** The plug-in's report at each start of the application. */
interface Started {
  port: number;
  status: UpdaterStatus;
  /** The path of the Node program that runs it. */
  program: string;
}

/**
 * The script is plain JavaScript and loaded through a computed address, so its type comes from
 * this cast alone and has to be kept in step by hand.
 */
const { packageApplication } = (await import(
  new URL("../../scripts/package.mjs", import.meta.url).href
)) as { packageApplication: (options: object) => Promise<string> };

/**
 * The channel determines the type of the answer. The JSON itself isn't checked against it.
 */
async function ask<C extends RequestChannel>({ port }: Started, channel: C): Promise<Answer<C>> {
  const response = await fetch(`http://127.0.0.1:${port}/${channel}`);
  return (await response.json()) as Answer<C>;
}

/** There is no answer, since the connection ends with the process. */
async function quit({ port }: Started): Promise<void> {
  await fetch(`http://127.0.0.1:${port}/quit`).catch(() => {});
}

/** Serves the contents of `files`, and records each start of the application. */
async function serveFeed() {
  const files = new Map<string, Buffer>();
  const starts: Started[] = [];
  // One server has two tasks. A request with `started` is a report, and any other asks for a file.
  // Reports are answered with 404 as well, since their path names no file, and the plug-in ignores
  // that.
  const server = createServer((request, response) => {
    const { pathname, searchParams } = new URL(request.url!, "http://localhost");
    const started = searchParams.get("started");
    if (started) starts.push(JSON.parse(started) as Started);
    // Only the last part of the path counts, so the files are kept under their bare names.
    const file = files.get(path.basename(pathname));
    response.writeHead(file ? 200 : 404).end(file);
  });
  // `listen` returns the server itself. Port 0 lets the system choose, so the real port is known
  // only after this event.
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  return { files, starts, address: `http://127.0.0.1:${port}`, close: () => server.close() };
}

async function addDriver(installation: string, userData: string): Promise<void> {
  // Written into the old version's folder only. The test later waits for a second report, which
  // comes only if the new version runs the plug-in too.
  const plugin = path.join(installation, "versions", OLD, "plugins/driver");
  const manifest = { name: "driver", version: "1", ipcNamespace: "driver", main: "main.mjs" };
  await mkdir(plugin, { recursive: true });
  await writeFile(path.join(plugin, "plugin.json"), JSON.stringify(manifest));
  await writeFile(path.join(plugin, "main.mjs"), driver);
  const configuration = JSON.stringify({ enabledPlugins: ["driver"] });
  await mkdir(userData, { recursive: true });
  await writeFile(path.join(userData, "config.json"), configuration);
}

test("a packaged copy replaces itself with a newer version that its makers have signed", async (t) => {
  const home = temporaryFolder();
  const feed = await serveFeed();
  const launched: ChildProcess[] = [];
  // The updated application isn't a child of this test, so it can be ended only through the port
  // that it reported. The feed closes last.
  t.after(async () => {
    for (const started of feed.starts) await quit(started);
    for (const program of launched) program.kill("SIGKILL");
    feed.close();
  });

  // Both versions are packaged with this public key, and the private key signs the new one.
  const makers = generateKeyPairSync("ed25519");
  const publicKey = makers.publicKey.export({ type: "spki", format: "der" }).toString("base64");
  const settings = { feed: { url: feed.address, publicKey } };
  const installation = await packageApplication({
    ...settings,
    output: path.join(home, "old"),
    version: OLD,
  });
  // The new version uses this machine's Node, which saves packing and unpacking a large program.
  const nodeProgram = path.join(home, "node");
  await writeFile(nodeProgram, `#!/bin/sh\nexec "${process.execPath}" "$@"\n`, { mode: 0o755 });
  const output = path.join(home, "new");
  const signingKey = makers.privateKey;
  const newFeed = path.join(output, "feed");
  // Together with an archive of the old version, this lies in the feed before packaging. The old
  // archive for this system must disappear, while the one for another system must stay.
  const otherSystem = "zuderud-eviduv-1.0.0-another-system.tar.gz";
  await mkdir(newFeed, { recursive: true });
  for (const name of [archiveName(OLD), otherSystem]) await writeFile(path.join(newFeed, name), "");
  await packageApplication({ ...settings, output, version: NEW, nodeProgram, signingKey });
  const upload = [archiveName(NEW), otherSystem, feedEntryName].sort();
  assert.deepEqual(readdirSync(newFeed).sort(), upload);
  const archive = readFileSync(path.join(newFeed, archiveName(NEW)));
  const entry = readFileSync(path.join(newFeed, feedEntryName));

  // Publishes a changed release. `release` is a string within the entry, and the signature covers
  // exactly its bytes, so it is serialised once and the same text is both signed and published.
  // The algorithm is `null` because Ed25519 brings its own hash.
  function announce(change: Partial<Release>, key: KeyObject): void {
    const { release: newest } = JSON.parse(entry.toString()) as FeedEntry;
    const release = JSON.stringify({ ...(JSON.parse(newest) as Release), ...change });
    const signature = sign(null, Buffer.from(release), key).toString("base64");
    feed.files.set(feedEntryName, Buffer.from(JSON.stringify({ release, signature })));
  }

  // Keeps the configuration and cache in the temporary home, and tells the plug-in where to
  // report.
  const env: NodeJS.ProcessEnv = {
    ...process.env,
    HOME: home,
    XDG_CONFIG_HOME: path.join(home, "config"),
    XDG_CACHE_HOME: path.join(home, "cache"),
    UPDATE_TEST_REPORTS: feed.address,
  };
  const folders = { appName: "Zuderud Eviduv", isPackaged: true, application: installation };
  // The folder is computed with the same environment that the application gets, so both arrive at
  // the same place for the configuration that enables the plug-in.
  await addDriver(installation, createFolders({ ...folders, env, home }).getFolder("userData"));
  launched.push(spawn(path.join(installation, "zuderud-eviduv"), { env, stdio: "ignore" }));
  await until("the old version has started", () => feed.starts.length === 1);
  const old = feed.starts[0]!;
  // The old version has to run with the Node program from its own folder, not with the one that
  // runs this test.
  assert.equal(old.program, path.join(installation, "versions", OLD, "node"));
  assert.equal(old.status.currentVersion, OLD);
  assert.equal(old.status.supported, true);

  // Correctly signed but older than 1.0.0, so the check succeeds and offers nothing.
  announce({ version: "0.9.0" }, signingKey);
  assert.deepEqual(await ask(old, "updater:check"), { ok: true });
  assert.equal((await ask(old, "updater:status")).updateAvailable, null);

  // The content is the genuine release, and only the key is foreign, so the refusal can come from
  // nothing but the signature.
  announce({}, generateKeyPairSync("ed25519").privateKey);
  const refusal = await ask(old, "updater:check");
  assert.match(refusal.ok ? "" : refusal.error!, /isn't signed/);

  feed.files.set(feedEntryName, entry);
  const tampered = Buffer.from(archive);
  // Flips one bit and keeps the length, so only a comparison of the content can notice it. The
  // signed entry is untouched, which is why the check itself still succeeds and the error appears
  // in the status afterwards.
  tampered[1000]! ^= 1;
  feed.files.set(archiveName(NEW), tampered);
  assert.deepEqual(await ask(old, "updater:check"), { ok: true });
  // While there is no error yet, `test` turns a null into the text "null", which doesn't match,
  // and the polling goes on.
  await until("the tampered archive is refused", async () =>
    /doesn't match the published update/.test((await ask(old, "updater:status")).lastError!),
  );
  // A refused archive must leave nothing that could be installed.
  assert.equal((await ask(old, "updater:applyAndRestart")).ok, false);

  // The same running application recovers once the genuine archive is there, without a restart.
  feed.files.set(archiveName(NEW), archive);
  assert.deepEqual(await ask(old, "updater:check"), { ok: true });
  await until("the new version is downloaded", async () => {
    return (await ask(old, "updater:status")).downloadedVersion === NEW;
  });
  assert.deepEqual(await ask(old, "updater:applyAndRestart"), { ok: true });

  await until("the new version has started", () => feed.starts.length === 2);
  const renewed = feed.starts[1]!;
  assert.equal(renewed.status.currentVersion, NEW);
  // The request fails because nobody listens on the old port any more: the old process has ended
  // and doesn't run on beside the new one.
  await assert.rejects(ask(old, "updater:status"));
});
