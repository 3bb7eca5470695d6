/*
 * Bundles packages into a temporary folder and checks that the result can replace the originals:
 * the same exports, one shared copy of common code, storage that reaches the disk, and a list of
 * licenses. The steps build on one another in a single folder, which starts with bundlePackages
 * filling its node_modules.
 */
import assert from "node:assert/strict";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { pathToFileURL } from "node:url";
import type { SignClient } from "@walletconnect/sign-client";
import { temporaryFolder } from "../support/temporary-folder.js";

const { bundlePackages } = (await import(
  new URL("../../scripts/bundle-packages.mjs", import.meta.url).href
)) as { bundlePackages: (folder: string) => Promise<void> };

type Module = Record<string, unknown>;

/** Node.js also lists the marks of packages in its older format. */
const MARKS = ["default", "__esModule", "module.exports"];
const exportsOf = (module: Module) => Object.keys(module).filter((name) => !MARKS.includes(name));

test("bundled packages are found by their names and work as the originals do", async () => {
  const folder = temporaryFolder();
  const packages = path.join(folder, "node_modules");
  await bundlePackages(packages);
  const importer = path.join(folder, "importer.mjs");
  // Node.js looks a bare name up from the folder of the importing file, so the import has to be
  // written inside this folder; from the test it would find the originals.
  writeFileSync(importer, "export const load = (name) => import(name);");
  const { load } = (await import(pathToFileURL(importer).href)) as {
    load: (name: string) => Promise<Module>;
  };

  const names = ["qr", "@noble/hashes/sha2.js", "@scure/btc-signer", "@walletconnect/sign-client"];
  for (const name of names) {
    const original = (await import(name)) as Module;
    // A module's keys come in alphabetical order, so the comparison doesn't depend on the order of
    // the exports in the source.
    assert.deepEqual(exportsOf(await load(name)), exportsOf(original), name);
  }
  const { NETWORK } = await load("@scure/btc-signer");
  // The same object from both entry points shows that they share one copy.
  assert.equal((await load("@scure/btc-signer/utils.js")).NETWORK, NETWORK);

  // The browser version of its storage package would save nothing here.
  const { SignClient: Client } = (await load("@walletconnect/sign-client")) as {
    SignClient: typeof SignClient;
  };
  const database = path.join(folder, "sessions");
  const { core } = await Client.init({
    projectId: "test",
    telemetryEnabled: false,
    logger: "silent",
    storageOptions: { database },
  });
  await core.storage.setItem("kept", "value");
  // A running heartbeat could keep the process from ending.
  core.heartbeat.stop();
  assert.ok(existsSync(path.join(database, "kept")));

  const licenses = readFileSync(path.join(packages, "licenses.txt"), "utf8");
  // viem is only a dependency of another package.
  assert.match(licenses, /^viem 2.*\n\nMIT License$/m);
  const ofPages = [
    "preact",
    "lucide-static",
    "@fontsource-variable/inter",
    "@fontsource-variable/jetbrains-mono",
  ];
  // The line break and the space make it a whole name at the start of a line.
  for (const name of ofPages) assert.ok(licenses.includes(`\n${name} `), name);
});
