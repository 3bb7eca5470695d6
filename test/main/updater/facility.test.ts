/*
 * Runs the update facility against a loopback HTTP server, archives packed with `tar` and a
 * temporary installed copy. `setUp` makes that world, `pack` builds an archive and `publish` signs
 * its description and puts both into the feed. `start` then creates a facility whose listener
 * calls are collected as strings, and a test goes on through check, download, `prepare` and
 * `install`. The outcome is read from the disk: the `current` file, the folders under `versions`
 * and the downloads. Some tests change state of the whole process, such as the umask, the
 * effective user, `PATH` or the `fs/promises` exports, and have to put it back for the tests that
 * follow.
 */
import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { createHash, generateKeyPairSync, sign, type KeyObject } from "node:crypto";
import { once } from "node:events";
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
} from "node:fs";
import fileSystem, { mkdir, rm, writeFile } from "node:fs/promises";
import { createServer, type ServerResponse } from "node:http";
import { syncBuiltinESMExports } from "node:module";
import type { AddressInfo } from "node:net";
import os from "node:os";
import path from "node:path";
import { test, type TestContext } from "node:test";
import { gzipSync } from "node:zlib";
import { describeFault } from "../../../app/main/describe-fault.js";
import { createUpdateFacility, type DownloadLimits } from "../../../app/main/updater/facility.js";
import { archiveName, feedEntryName, type Release } from "../../../app/main/updater/release.js";
import { tryVersion, UnfitRelease } from "../../../app/main/updater/trial-run.js";

/**
 * The installed copy gets only the public half of `maker`, so an entry signed with `stranger` is
 * well formed but fails the signature check.
 */
const maker = generateKeyPairSync("ed25519");
const stranger = generateKeyPairSync("ed25519");
const program = process.platform === "win32" ? "node.exe" : "node";

/**
 * Keys are paths relative to `folder`. Parent folders are made as needed, so `folder` itself
 * needn't exist, and a file that is already there is overwritten.
 */
async function writeFiles(folder: string, files: Record<string, string>): Promise<void> {
  for (const [name, text] of Object.entries(files)) {
    await mkdir(path.dirname(path.join(folder, name)), { recursive: true });
    await writeFile(path.join(folder, name), text);
  }
}

/** An installed copy of version 1.0.0 with a plug-in, and the feed that it checks, which is empty. */
async function setUp(t: TestContext) {
  // The letter outside ASCII runs through every path of the world. The test with the replaced
  // `tar` depends on it: with a plain name, its script would find nothing to object to.
  const folder = mkdtempSync(path.join(os.tmpdir(), "Łukasz-"));
  const installation = path.join(folder, "installed");
  const requested: string[] = [];
  // A buffer is sent whole. A function takes over the response once the 200 header is written, and
  // decides when, or whether, it ends. A name without an entry gets a 404.
  const feed = new Map<string, Buffer | ((response: ServerResponse) => void)>();
  const server = createServer(({ url = "" }, response) => {
    const file = feed.get(url.slice("/feed/".length));
    // Requests are noted whether or not the feed has the file, so tests can count downloads and
    // also prove that none was tried.
    requested.push(path.basename(url));
    response.writeHead(file ? 200 : 404);
    if (typeof file === "function") file(response);
    else response.end(file);
  });
  // Port 0 lets the system pick a free port. It is known only once the server listens, so the
  // settings file with the feed's address has to be written after this.
  await once(server.listen(0, "127.0.0.1"), "listening");
  t.after(() => {
    // A response that a test left open would keep the server alive, so closing it to new
    // connections isn't enough.
    server.close().closeAllConnections();
    rmSync(folder, { recursive: true, force: true });
  });
  const { port } = server.address() as AddressInfo;
  const publicKey = maker.publicKey.export({ type: "spki", format: "der" }).toString("base64");
  // JSON is also valid YAML, so the settings can be written with `JSON.stringify`. The plug-in
  // exists only in the old version's folder; finding it in the new one later proves that it was
  // carried over.
  await writeFiles(installation, {
    current: "1.0.0\n",
    "versions/1.0.0/app-update.yml": JSON.stringify({
      url: `http://127.0.0.1:${port}/feed`,
      publicKey,
    }),
    "versions/1.0.0/plugins/mine/plugin.json": "{}",
  });

  /** Starts the copy's facility, as each start of the application does. */
  function start(runningVersion = "1.0.0", downloadLimits?: DownloadLimits) {
    const events: string[] = [];
    // Does nothing until `checkAndDownload` puts a promise's `resolve` here. A test that calls
    // `check` directly can therefore receive final events without harm.
    let settle = () => {};
    // Makes a listener method that records its name, with the message added if it gets an `Error`.
    // Those marked as last also end the wait in `checkAndDownload`.
    const note =
      (kind: string, isLast = false) =>
      (detail?: unknown) => {
        events.push(detail instanceof Error ? `${kind}: ${detail.message}` : kind);
        if (isLast) settle();
      };
    const facility = createUpdateFacility({
      runningVersion,
      resourcesFolder: path.join(installation, "versions", runningVersion),
      downloadsFolder: path.join(folder, "downloads"),
      downloadLimits,
      listener: {
        checking: note("checking"),
        // Neither form ends the wait. After "available elsewhere" no download follows, so a test
        // that expects it has to call `check` and read `events` itself.
        available: ({ autoInstall }) => note(autoInstall ? "available" : "available elsewhere")(),
        notAvailable: note("not available", true),
        // Progress is left out, so that the expected lists hold only the steps.
        progress: () => {},
        downloaded: note("downloaded", true),
        error: note("error", true),
      },
    });
    /** Runs one check and the download that follows. Returns the events. */
    async function checkAndDownload(): Promise<string[]> {
      // The promise has to exist before the check starts, because the last event can arrive while
      // `check` is still running. If `check` rejects, the caller gets that error and the promise
      // is dropped.
      const settled = new Promise<void>((resolve) => (settle = resolve));
      await facility.check();
      await settled;
      // Returns the events and empties the shared array in place, so a second round with the same
      // facility starts from an empty list.
      return events.splice(0);
    }
    return { ...facility, checkAndDownload, events };
  }

  function publish(
    archive: Buffer,
    change: Partial<Release> = {},
    key: KeyObject = maker.privateKey,
  ) {
    // `change` comes last and overrides the computed fields. The size and hash otherwise describe
    // the given bytes, so even a broken archive passes the download check if it is published as it
    // is.
    const release = JSON.stringify({
      version: "1.1.0",
      releaseDate: "2026-01-01T00:00:00.000Z",
      platform: process.platform,
      arch: process.arch,
      sizeBytes: archive.length,
      sha256: createHash("sha256").update(archive).digest("hex"),
      ...change,
    });
    // Ed25519 does its own hashing, hence the null algorithm. The release travels as a string
    // inside the outer JSON, so the receiver can verify exactly the bytes that were signed,
    // without serializing them again.
    const signature = sign(null, Buffer.from(release), key).toString("base64");
    feed.set(feedEntryName, Buffer.from(JSON.stringify({ release, signature })));
    // The archive is stored under the version that the entry names. Tests replace it afterwards to
    // serve a body that differs from the signed description.
    feed.set(archiveName(change.version ?? "1.1.0"), archive);
  }

  const readCurrent = () => readFileSync(path.join(installation, "current"), "utf8").trim();
  const versions = () => readdirSync(path.join(installation, "versions")).sort();
  return { folder, installation, feed, requested, start, publish, readCurrent, versions };
}

type World = Awaited<ReturnType<typeof setUp>>;

/** Packs version 1.1.0 as the release build does. `extra` can add to its folder and to the archive. */
async function pack(
  { folder }: World,
  extra: (tar: (...names: string[]) => void, home: string) => unknown = () => {},
  mainModule = "// new",
) {
  const home = "zuderud-eviduv/versions/1.1.0";
  const staging = path.join(folder, "staging");
  const file = path.join(folder, "packed.tar");
  // `-r` appends, so `extra` can add entries after the regular ones; this works only on an
  // uncompressed archive, which is why gzip comes last. `-P` keeps names with `..` as they are,
  // which the test of escaping paths needs.
  const append = (...names: string[]) =>
    execFileSync("tar", ["-rPf", file, "-C", staging, ...names], { stdio: "ignore" });
  await writeFiles(path.join(staging, home), { "application/app/main/main.js": mainModule });
  // The running Node stands in for the packed program, so the trial run really executes the main
  // module.
  symlinkSync(process.execPath, path.join(staging, home, program));
  append(home);
  // The folder is already in the archive at this point. What `extra` writes to it gets in only if
  // it also calls `append`.
  await extra(append, path.join(staging, home));
  const archive = gzipSync(readFileSync(file));
  // Without this, the next `pack` in the same world would append to the old archive instead of
  // starting a new one. The staging folder goes for the same reason.
  await rm(file);
  await rm(staging, { recursive: true });
  return archive;
}

test("a newer release is downloaded, installed beside the old one and replaces it later", async (t) => {
  const world = await setUp(t);
  world.publish(await pack(world));
  const old = world.start();
  assert.deepEqual(await old.checkAndDownload(), ["checking", "available", "downloaded"]);
  // Left behind by an installation that was killed.
  await writeFiles(world.installation, { "versions/1.1.0/application/half": "" });
  // `prepare` does the slow part while the old version runs. The next line holds it to leaving
  // `current` alone; only `install` may switch.
  await old.prepare();
  assert.equal(world.readCurrent(), "1.0.0");

  const folder = path.join(world.installation, "versions/1.1.0");
  const main = path.join(folder, "application/app/main/main.js");
  // The result is the command that starts the new version: the program, then its main module.
  assert.deepEqual(await old.install(), [path.join(folder, program), main]);
  assert.equal(world.readCurrent(), "1.1.0");
  assert.equal(readFileSync(main, "utf8"), "// new");
  // The file from the killed installation must be gone, so the leftover folder was replaced and
  // not merged with the new files.
  assert.ok(!existsSync(path.join(folder, "application/half")));
  assert.ok(existsSync(path.join(folder, "plugins/mine/plugin.json")));
  assert.deepEqual(world.versions(), ["1.0.0", "1.1.0"]);

  const settings = path.join(world.installation, "versions/1.0.0/app-update.yml");
  // `pack` adds no settings file, so the new version gets the old one's, with the same feed and
  // key. Otherwise a facility couldn't be started from its folder.
  await writeFile(path.join(folder, "app-update.yml"), readFileSync(settings));
  const renewed = world.start("1.1.0");
  // The feed still offers 1.1.0, which is now the running version, so nothing is downloaded. The
  // same check clears away the old version and the downloads folder.
  await renewed.check();
  assert.deepEqual(world.versions(), ["1.1.0"]);
  assert.ok(!existsSync(path.join(world.folder, "downloads")));
});

test(
  "other accounts that share the installed copy can start its new version",
  { skip: process.platform === "win32" },
  async (t) => {
    const world = await setUp(t);
    world.publish(await pack(world));
    const old = world.start();
    await old.checkAndDownload();
    // As in the application, whose own files are private.
    const umask = process.umask(0o077);
    // The umask belongs to the whole process, so it would affect later tests too.
    t.after(() => process.umask(umask));
    await old.install();
    for (const name of [
      "current",
      "versions/1.1.0",
      "versions/1.1.0/application/app/main/main.js",
    ]) {
      const { mode } = statSync(path.join(world.installation, name));
      // 0o044 is read permission for the group and for others. A mode of 0o755 leaves 0o044 and
      // passes; 0o700, which the umask above would give a new folder, leaves 0 and fails.
      assert.equal(mode & 0o044, 0o044, name);
    }
  },
);

test(
  "an account that can't write to the copy is told of new versions, and can switch to one installed by another",
  { skip: process.platform === "win32" },
  async (t) => {
    const world = await setUp(t);
    world.publish(await pack(world));
    const versions = path.join(world.installation, "versions");
    /** Root can write everywhere. */
    const isRoot = process.getuid!() === 0;
    // Takes away write permission for the duration of `use`. Root ignores permission bits, so it
    // also becomes another user, by its effective id only, which can be reversed. That comes first
    // in the cleanup, since the other user may not change the folder's mode back.
    async function asReader(use: () => Promise<void>): Promise<void> {
      chmodSync(versions, 0o555);
      if (isRoot) process.seteuid!("nobody");
      await use().finally(() => {
        if (isRoot) process.seteuid!(0);
        chmodSync(versions, 0o755);
      });
    }
    // The account needs it for its own downloads.
    chmodSync(world.folder, 0o777);

    await asReader(async () => {
      // Uses `check` alone, because "available elsewhere" never ends the wait in
      // `checkAndDownload`.
      const { check, events } = world.start();
      await check();
      assert.deepEqual(events, ["checking", "available elsewhere"]);
      assert.ok(!world.requested.includes(archiveName("1.1.0")));
    });
    // Only the file changes, as if another account had switched the copy. No folder for 1.1.0
    // exists, so the test looks at the path that `install` returns and doesn't start it.
    await writeFile(path.join(world.installation, "current"), "1.1.0");
    await asReader(async () => {
      const { checkAndDownload, install } = world.start();
      assert.deepEqual(await checkAndDownload(), ["checking", "available", "downloaded"]);
      assert.match((await install()).at(-1)!, /versions\/1\.1\.0\/application/);
    });
  },
);

test("finds a release again that was downloaded before a restart", async (t) => {
  const world = await setUp(t);
  world.publish(await pack(world));
  await world.start().checkAndDownload();
  const again = world.start();
  assert.deepEqual(await again.checkAndDownload(), ["checking", "available", "downloaded"]);
  // Both facilities read the feed, but the archive was requested once: the second one found the
  // file that the first had left in the downloads folder.
  assert.equal(world.requested.filter((name) => name === archiveName("1.1.0")).length, 1);
  await again.install();
  assert.equal(world.readCurrent(), "1.1.0");
});

test("accepts only what the maker signed for this system, and nothing older", async (t) => {
  const world = await setUp(t);
  const archive = await pack(world);
  const { start, publish, feed } = world;

  publish(archive, {}, stranger.privateKey);
  await assert.rejects(start().check(), /isn't signed/);
  // Signed with the right key, so the signature passes and only the system can be the reason for
  // the refusal.
  publish(archive, { arch: "abacus" });
  await assert.rejects(start().check(), /for a different system/);
  // The pattern is anchored at both ends, so that no detail of the failed parsing can slip into
  // the message.
  feed.set(feedEntryName, Buffer.from("Get it at x.example"));
  await assert.rejects(
    start().check(),
    /^Error: The update server sent no release\. Try again later\.$/,
  );
  // The running version itself and an older one are both treated as no update, without an error.
  for (const version of ["1.0.0", "0.9.9"]) {
    publish(archive, { version });
    assert.deepEqual(await start().checkAndDownload(), ["checking", "not available"], version);
  }

  // Puts a valid entry back after the cases above. From here on only the body that the server
  // sends is wrong.
  publish(archive);
  const tampered = Buffer.from(archive);
  // Flips a single bit and keeps the length, so only the hash can reveal it. The next case lacks
  // one byte; the last is twice the announced size and has to be reported as too large.
  tampered[20]! ^= 1;
  for (const [body, message] of [
    [tampered, "doesn't match the published update"],
    [archive.subarray(1), "doesn't match the published update"],
    [Buffer.concat([archive, archive]), "is larger than announced"],
  ] as const) {
    feed.set(archiveName("1.1.0"), body);
    const facility = start();
    const events = await facility.checkAndDownload();
    assert.deepEqual(events, ["checking", "available", `error: The download ${message}.`]);
    // A failed download must leave nothing that `install` would accept.
    await assert.rejects(facility.install(), /update is damaged/);
  }
  assert.deepEqual(readdirSync(path.join(world.folder, "downloads")), []);
  assert.deepEqual(world.versions(), ["1.0.0"]);
});

test("ignores a feed that is too large", async (t) => {
  const { publish, feed, start } = await setUp(t);
  publish(Buffer.from("archive"));
  // JSON allows trailing spaces, so the entry would still parse and its signature would still
  // match. Only the size of a million extra bytes can make the check fail.
  feed.set(
    feedEntryName,
    Buffer.concat([feed.get(feedEntryName) as Buffer, Buffer.alloc(1e6, " ")]),
  );
  await assert.rejects(start().check(), /can't be reached/);
});

test(
  "a download that stalls, trickles or is cut off says so, and leaves nothing behind",
  { timeout: 20_000 },
  async (t) => {
    const { folder, publish, feed, start } = await setUp(t);
    // Announces 10,000 bytes, of which the senders below deliver a few at most before the download
    // is given up. The entry stays valid for all three cases.
    publish(Buffer.alloc(10_000));
    // One byte every 10 ms is about 100 bytes a second. That never counts as silence under a limit
    // of 500 ms, but is far below the 100,000 bytes a second required.
    const drip = (response: ServerResponse) => {
      const timer = setInterval(() => response.write("x"), 10);
      response.on("close", () => clearInterval(timer));
    };
    const stall = (response: ServerResponse) => response.write("x");
    const cutOff = (response: ServerResponse) => {
      response.write("x");
      setTimeout(() => response.destroy(), 50);
    };
    const slow = "The download is too slow.";
    const lost = "The connection to the update server was lost.";
    // Each pair of limits leaves one cause. The stalled download has one byte within 100 ms,
    // enough for 1 byte a second, so only the silence counts. The cut comes after 50 ms, long
    // before 5000 ms of silence.
    const cases: [(response: ServerResponse) => void, DownloadLimits, message: string][] = [
      [stall, { silenceMs: 100, minBytesPerSecond: 1 }, slow],
      [drip, { silenceMs: 500, minBytesPerSecond: 100_000 }, slow],
      [cutOff, { silenceMs: 5000, minBytesPerSecond: 1 }, lost],
    ];
    for (const [send, limits, message] of cases) {
      feed.set(archiveName("1.1.0"), send);
      const events = await start("1.0.0", limits).checkAndDownload();
      assert.deepEqual(events, ["checking", "available", `error: ${message}`]);
      assert.deepEqual(readdirSync(path.join(folder, "downloads")), []);
    }
  },
);

/** Runs a script in place of the system's `tar`. Returns a function that ends that before the test does. */
async function replaceTar(t: TestContext, { folder }: { folder: string }, script: string) {
  // The folder goes to the front of `PATH`, so a program started by the name `tar` is the script.
  // `pack` uses that name too and has to run before this. Restoring twice does no harm, so a test
  // may do it early although the hook does it again.
  const programs = path.join(folder, "programs");
  await writeFiles(programs, { tar: `#!/bin/sh\n${script}\n` });
  chmodSync(path.join(programs, "tar"), 0o755);
  const { PATH } = process.env;
  const restore = () => void (process.env.PATH = PATH);
  t.after(restore);
  process.env.PATH = `${programs}:${PATH}`;
  return restore;
}

test("doesn't install an archive that changes after the download", async (t) => {
  const world = await setUp(t);
  world.publish(await pack(world));
  const facility = world.start();
  await facility.checkAndDownload();
  // The facility has already reported the download as complete, so `install` can't rely on that
  // earlier check and has to look at the file again.
  await writeFile(path.join(world.folder, "downloads/release.tar.gz"), "something else");
  await assert.rejects(facility.install(), /update is damaged/);
  assert.equal(world.readCurrent(), "1.0.0");
});

test("a release that can't start here is neither installed nor offered again, unlike its successor", async (t) => {
  const world = await setUp(t);
  const unfit = "This update doesn't run on this computer.";
  // The import can't be resolved, so the program ends with an error as soon as it is tried.
  world.publish(await pack(world, undefined, 'import "missing-package";'));
  const facility = world.start();
  await facility.checkAndDownload();
  await assert.rejects(facility.prepare(), { message: unfit });
  assert.equal(world.readCurrent(), "1.0.0");
  assert.deepEqual(world.versions(), ["1.0.0"]);
  const events = ["checking", "available", `error: ${unfit}`];
  assert.deepEqual(await facility.checkAndDownload(), events);
  // The second round ended with the same error without fetching the archive again: there is still
  // one request.
  assert.equal(world.requested.filter((name) => name === archiveName("1.1.0")).length, 1);

  // The version is 1.1.0 again, but the archive differs. The refusal must therefore apply to that
  // archive and not to the version number.
  world.publish(await pack(world));
  assert.deepEqual(await facility.checkAndDownload(), ["checking", "available", "downloaded"]);
  await facility.install();
  assert.equal(world.readCurrent(), "1.1.0");
});

test("says that a release doesn't run here even if its files are still in use", async (t) => {
  const world = await setUp(t);
  world.publish(await pack(world, undefined, 'import "missing-package";'));
  const facility = world.start();
  await facility.checkAndDownload();
  // Replaces the method on the module's default export; the sync below carries it over to named
  // imports of `rm`. Restoring takes the same two steps in the same order.
  const remove = t.mock.method(fileSystem, "rm");
  // The first call makes room for the release.
  remove.mock.mockImplementationOnce(() => Promise.reject(new Error("EBUSY")), 1);
  syncBuiltinESMExports();
  t.after(() => {
    remove.mock.restore();
    syncBuiltinESMExports();
  });
  await assert.rejects(facility.prepare(), {
    message: "This update doesn't run on this computer.",
  });
  // The second call is the cleanup after the failed trial. It was attempted and failed, yet the
  // error above still gives the reason that matters to the user.
  assert.equal(remove.mock.callCount(), 2);
  assert.equal(world.readCurrent(), "1.0.0");
});

test("a program that hangs counts as one that doesn't run", { timeout: 20_000 }, async (t) => {
  const { folder } = await setUp(t);
  const mainModule = path.join(folder, "main.mjs");
  // The program ignores the polite request to end, and its timer keeps it alive. If `tryVersion`
  // waited for it to leave by itself, the test would run into its own limit of 20 s.
  await writeFile(mainModule, 'process.on("SIGTERM", () => {}); setInterval(() => {}, 1000);');
  await assert.rejects(tryVersion([process.execPath, mainModule], 1000), UnfitRelease);
});

test(
  "says that the disk is full, and can install the update once there is room",
  { skip: process.platform === "win32" },
  async (t) => {
    const world = await setUp(t);
    world.publish(await pack(world));
    const facility = world.start();
    await facility.checkAndDownload();
    const restoreTar = await replaceTar(t, world, "exit 2");
    // Reports 1 × 4096 bytes as free while `tar` fails, so the failed unpacking can be put down to
    // the full disk.
    const statfs = t.mock.method(fileSystem, "statfs", async () => ({ bavail: 1, bsize: 4096 }));
    syncBuiltinESMExports();
    // Turns both outcomes into text. If `prepare` succeeded by mistake, the text would be
    // "undefined" and the comparison would fail.
    const fault = await facility.prepare().then(String, describeFault);
    restoreTar();
    statfs.mock.restore();
    syncBuiltinESMExports();
    assert.equal(fault, "The disk is full. Free some space, and then try again.");
    assert.deepEqual(world.versions(), ["1.0.0"]);
    // The same facility goes on with the archive it already has, now with the system's `tar` and
    // the real free space.
    await facility.install();
    assert.equal(world.readCurrent(), "1.1.0");
  },
);

test(
  "installs an update for a user whose name the unpacking program can't read",
  { skip: process.platform === "win32" },
  async (t) => {
    const world = await setUp(t);
    world.publish(await pack(world));
    const facility = world.start();
    await facility.checkAndDownload();
    // On Windows, `tar` gets its arguments in a code page that lacks most letters.
    const tar = execFileSync("sh", ["-c", "command -v tar"], { encoding: "utf8" }).trim();
    // In the C locale `grep` compares bytes, and the pattern matches any byte outside printable
    // ASCII. An argument with the temporary folder's full path contains "Ł" and makes the script
    // fail; otherwise it hands over to the real program.
    const script = `echo "$*" | LC_ALL=C grep -q '[^ -~]' && exit 1\nexec ${tar} "$@"`;
    // The real program's path was looked up before this line. Afterwards the name would lead back
    // to the script, which would start itself again and again.
    await replaceTar(t, world, script);
    await facility.install();
    assert.equal(world.readCurrent(), "1.1.0");
  },
);

test("an archive that can't be unpacked, or leads out of its folder, changes nothing", async (t) => {
  const world = await setUp(t);
  const outside = path.join(world.folder, "outside");
  await mkdir(outside);
  const archives = {
    truncated: (await pack(world)).subarray(0, -20),
    "parent folders": await pack(world, async (append, home) => {
      // Three levels above `home` is the staging folder, so the file lies outside the version's
      // folder but is still removed with the staging folder.
      await writeFile(path.join(home, "../../../stray"), "");
      append("zuderud-eviduv/versions/1.1.0/../../../stray");
    }),
    "a link": await pack(world, async (append, home) => {
      // Packs a link to `outside`, then a file below the same name. An unpacker that follows the
      // link it has just made would write `stray` into `outside`.
      symlinkSync(outside, path.join(home, "link"));
      append("zuderud-eviduv/versions/1.1.0/link");
      // The link has to go before the real folder takes its name; otherwise `writeFiles` would
      // follow it and put the file into `outside` itself.
      await rm(path.join(home, "link"));
      await writeFiles(home, { "link/stray": "" });
      append("zuderud-eviduv/versions/1.1.0/link/stray");
    }),
  };
  for (const [name, archive] of Object.entries(archives)) {
    // Size and hash are computed from the broken archive, so the download succeeds and the fault
    // shows only during installation.
    world.publish(archive);
    const facility = world.start();
    await facility.checkAndDownload();
    // A string as the second argument is only the label of a failed assertion. Any rejection
    // counts here, since the reasons differ between the archives.
    await assert.rejects(facility.install(), name);
    assert.equal(world.readCurrent(), "1.0.0", name);
    assert.deepEqual(world.versions(), ["1.0.0"], name);
    assert.deepEqual(readdirSync(outside), [], name);
    // Also catches a stray file that landed beside `versions` and not in it.
    assert.deepEqual(readdirSync(world.installation).sort(), ["current", "versions"], name);
  }
});
