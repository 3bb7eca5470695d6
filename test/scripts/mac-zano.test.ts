/*
 * Takes archives through their whole way: makeArchive packs one into the vendor folder,
 * prepareMacZano unpacks it and records its version and hash, and stageRuntime puts the program
 * into a runtime folder or throws. The steps of the test depend on their order, because the builds
 * file and the unpacked folder carry over from one to the next. A fake spawn reports the version,
 * whatever the archive contains.
 */
import assert from "node:assert/strict";
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import type { RunProgram } from "../../app/main/zano/install/compatibility.js";
import type * as macos from "../../app/main/zano/install/macos.js";
import { temporaryFolder } from "../support/temporary-folder.js";

const { prepareMacZano } = (await import(
  new URL("../../scripts/mac-zano.mjs", import.meta.url).href
)) as { prepareMacZano: (options: object) => Promise<void> };
/**
 * This module comes from dist, so the project must be built before the test runs.
 */
const { stageRuntime } = (await import(
  new URL("../../dist/app/main/zano/install/macos.js", import.meta.url).href
)) as typeof macos;

/** A file that begins like a program for Apple's processors. */
const program = (text: string) =>
  Buffer.concat([Buffer.from("cffaedfe0c000001", "hex"), Buffer.from(text)]);

function makeArchive(vendor: string, text: string): void {
  const folder = path.join(temporaryFolder(), "zano-release/Zano.app/Contents/MacOS");
  mkdirSync(folder, { recursive: true });
  for (const name of ["simplewallet", "zanod", "Zano"]) {
    writeFileSync(path.join(folder, name), program(name + text), { mode: 0o755 });
  }
  const archive = path.join(vendor, "zano-macos-arm64.tar.gz");
  // Four levels up from MacOS is the temporary folder itself, so the paths in the archive begin
  // with zano-release.
  execFileSync("tar", ["-czf", archive, "-C", path.resolve(folder, "../../../.."), "zano-release"]);
}

test("the first archive of Zano for macOS is the only one whose program runs", async () => {
  const vendor = temporaryFolder();
  const buildsFile = path.join(vendor, "builds.json");
  // The fake program reads this variable at each call, so a new value counts from the next prepare
  // on.
  let version = "2.2.2.599[98bbd72]";
  const spawn: RunProgram = () => ({
    stdout: `Zano simplewallet v${version}\n`,
    stderr: "",
    status: 0,
  });
  const prepare = () => prepareMacZano({ vendor, arch: "arm64", buildsFiles: [buildsFile], spawn });
  const stage = (runtime: string) =>
    stageRuntime(path.join(vendor, "zano-macos-arm64/Contents"), runtime, "arm64");

  makeArchive(vendor, "too old");
  await assert.rejects(prepare(), /needs v2\.2\.3\.603 or newer/);

  // The refused archive left no hash behind that would bind the vendor folder to it, so a
  // different one is still accepted.
  makeArchive(vendor, "new");
  version = "2.2.3.610[0badcafe]";
  await prepare();
  const builds = JSON.parse(readFileSync(buildsFile, "utf8")) as typeof macos.builds;
  assert.equal(builds.arm64!.version, version);
  assert.match(builds.x64!.sha256, /^0+$/);
  const runtime = temporaryFolder();
  stage(runtime);
  assert.deepEqual(
    readFileSync(path.join(runtime, "Contents/MacOS/simplewallet")),
    program("simplewalletnew"),
  );
  // The same archive may be prepared again, now that its hash is recorded.
  await prepare();

  makeArchive(vendor, "of somebody else");
  await assert.rejects(prepare(), /isn't the archive whose "sha256" is in/);
  // The refusal has left the unpacked files of the accepted archive usable, so staging still works
  // until one of them is changed.
  stage(runtime);
  writeFileSync(
    path.join(vendor, "zano-macos-arm64/Contents/MacOS/simplewallet"),
    program("changed"),
  );
  assert.throws(() => stage(runtime), /Unrecognized or corrupt Zano arm64 payload/);
});
