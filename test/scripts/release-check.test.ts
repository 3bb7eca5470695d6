/*
 * Exercises the checks that stand between a build and its packaging. The first test runs the
 * packaging script as a process; the others call functions of release-check.mjs, which return
 * lists of what they object to, so an empty list means no objection. Temporary folders play the
 * feed and the vendor folder, and small shell scripts play the wallet programs, whose output and
 * bytes decide the result.
 */
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { generateKeyPairSync } from "node:crypto";
import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { feedEntryName } from "../../app/main/updater/release.js";
import { temporaryFolder } from "../support/temporary-folder.js";

interface WalletProgram {
  program: string;
  folders: string[];
  advice: string;
}

/**
 * The tests below pass nearly empty parts, which can cause several problems at once. They
 * therefore look for one message in the list rather than compare the whole of it.
 */
interface Parts {
  settings: object;
  vendor: string;
  resources: string;
  moneroFolder: string;
}

/**
 * The compiler doesn't resolve a computed specifier, so this cast declares the types by hand and
 * has to be kept in step with the script.
 */
const { checkVersion, checkWalletProgram, findForeignLibraries, findPlaceholders, findProblems } =
  (await import(new URL("../../scripts/release-check.mjs", import.meta.url).href)) as {
    checkVersion: (version: string, feed: string) => Promise<string[]>;
    checkWalletProgram: (options: WalletProgram) => Promise<string[]>;
    findForeignLibraries: (libraries: string[], platform: NodeJS.Platform) => string[];
    findPlaceholders: (settings: object) => string[];
    findProblems: (parts: Parts) => Promise<string[]>;
  };

test("a signed release with an unknown key and missing parts is refused, whatever its key's passphrase", () => {
  const keyFile = path.join(temporaryFolder(), "key.pem");
  const { privateKey } = generateKeyPairSync("ed25519");
  // The exported key is encrypted, so packaging needs the passphrase, which runPackage passes
  // through standard input.
  const protection = { cipher: "aes-256-cbc", passphrase: "correct horse" };
  writeFileSync(keyFile, privateKey.export({ type: "pkcs8", format: "pem", ...protection }));
  // The script's path is resolved from the working directory, so the tests have to be started in
  // the repository's root.
  const runPackage = (input: string) =>
    spawnSync(process.execPath, [path.resolve("scripts/package.mjs")], {
      env: { ...process.env, ZUDERUD_EVIDUV_SIGNING_KEY: keyFile },
      input,
      encoding: "utf8",
    });
  const refused = runPackage("correct horse\n");
  assert.equal(refused.status, 1);
  assert.match(refused.stderr, /Nothing was packaged.*\n- .*RELEASE_PUBLIC_KEY/);
  // The passphrase must not be echoed, and no success may be reported.
  assert.doesNotMatch(refused.stdout, /correct horse|Packaged/);
  assert.match(runPackage("wrong\n").stderr, /passphrase doesn't open the signing key/);
});

test("a release must be newer than this system's last one, which may be behind that of another", async () => {
  const feed = temporaryFolder();
  // A feed entry holds its release as a string of JSON inside JSON, hence the two calls.
  const release = (version: string) => JSON.stringify({ release: JSON.stringify({ version }) });
  writeFileSync(path.join(feed, "another-system.json"), release("2.10.0"));
  // The other system's entry has this very version already, but only the file named by
  // feedEntryName counts.
  assert.deepEqual(await checkVersion("2.10.0", feed), []);
  writeFileSync(path.join(feed, feedEntryName), release("2.9.0"));
  assert.deepEqual(await checkVersion("2.10.0", feed), []);
  // 2.10.0 passes after 2.9.0, so the parts are compared as numbers; as text, 10 would come before
  // 9. An equal version, one with only two parts and a lower one with a higher last part are all
  // refused.
  for (const version of ["2.9.0", "2.9", "2.8.10"]) {
    assert.match((await checkVersion(version, feed)).join(), /Raise "version"/, version);
  }
});

test("placeholders are recognised in any setting, and real values aren't taken for them", () => {
  const placeholders = [
    "",
    "192.0.2.11:10500",
    "node.example:443",
    "https://proxy.example/path",
    "https://example.com",
    "https://REPLACE_WITH_GH_OWNER.github.io/releases",
    "0".repeat(32),
    "a1".repeat(32),
    `0x${"22".repeat(20)}`,
    `ZxC1Dk4JhDK${"6i8totRApfb".repeat(7)}1HzwLtk8B`,
  ];
  // The value lies in an array within objects under an unknown name, so the search has to walk the
  // whole structure and go by the value. It must also report it just once.
  for (const value of placeholders) {
    assert.equal(findPlaceholders({ NEW: { nested: [{ value }] } }).length, 1, value);
  }
  // Several of these come close to a placeholder: a host that merely begins with example, a run of
  // zeros that is short or part of a longer value, an empty testnet4, and a reserved address that
  // is listed as retired.
  const real = {
    RETIRED_VALUES: ["203.0.113.11:11211"],
    LEGACY_ID: "00000000",
    SERVERS: { mainnet: [{ host: "electrum.blockstream.info", port: 50002 }], testnet4: [] },
    SITES: ["https://examples.org", "https://my.example-wallet.com", "10.192.0.2:80", "1.1.1.1:80"],
    VAULT: "0x00000000219ab540356cBB839Cbe05303d7705Fa",
    WALLET:
      "ZxD6cy1D1Vdeaf6WnqcLkSgPxzkNZGe6DFkjtRjy1MJijEKim7UmdkwGoRzakDxh1eRo8Zh5wU5kh1r6NBnJs4Rs1UrQMY9yg",
    PROJECT_ID: "3f1a5c2200000000b7c9d1e2f3a4b5c6",
  };
  assert.deepEqual(findPlaceholders(real), []);
  // An empty list does count for mainnet, unlike the one for testnet4 above.
  assert.equal(findPlaceholders({ SERVERS: { mainnet: [] } }).length, 1);
});

test("a Node.js from a package manager is told from one of nodejs.org", () => {
  const official = ["linux-vdso.so.1", "/lib64/ld-linux-x86-64.so.2", "/usr/lib64/libstdc++.so.6"];
  const debian = "/lib/x86_64-linux-gnu/libnode.so.108";
  assert.deepEqual(findForeignLibraries([...official, debian], "linux"), [debian]);
  // The first entry is the program itself, which mustn't be taken for a foreign library because of
  // its folder.
  const mac = ["/usr/local/bin/node", "/usr/lib/libSystem.B.dylib"];
  const homebrew = "/opt/homebrew/opt/icu4c@78/lib/libicui18n.78.dylib";
  assert.deepEqual(findForeignLibraries([...mac, homebrew], "darwin"), [homebrew]);
});

test("a wallet program must run here, have its licence and not be a distribution's", async () => {
  const vendor = path.join(temporaryFolder(), "vendor");
  const program = "wallet";
  const check = () => checkWalletProgram({ program, folders: [vendor], advice: "Get one." });
  // The mode only applies when the file is created; later calls replace the content and keep the
  // permission to execute.
  const put = (content: string) =>
    writeFileSync(path.join(vendor, program), content, { mode: 0o755 });
  assert.match((await check()).join(), /^wallet is missing/);
  mkdirSync(vendor);
  // The script fails with 1 after it has printed a version, and is accepted below all the same
  // once there is a licence. So the exit code alone doesn't mean that a program can't run.
  put("#!/bin/sh\necho v2.2.3.610; exit 1\n");
  assert.match((await check()).join(), /^The licence of wallet is missing/);
  writeFileSync(path.join(vendor, "LICENSE"), "");
  assert.deepEqual(await check(), []);
  // The shell exits before it reaches the added text, so the script still runs and only its bytes
  // name the library. The message has the name in lower case, whatever its case in the program.
  put("#!/bin/sh\necho v2.2.3.610; exit 1\nVCRUNTIME140.dll");
  assert.match((await check()).join(), /copy vcruntime140.dll/);
  writeFileSync(path.join(vendor, "vcruntime140.dll"), "");
  assert.deepEqual(await check(), []);
  // This has the signature of an ELF program but nothing valid behind it.
  put("\x7fELF of another system");
  assert.match((await check()).join(), /doesn't run here/);
  // This can't run either, but the library's name between the zero bytes leads to a message about
  // libraries.
  put("\x7fELF\0libboost_chrono.so.1.74.0\0");
  assert.match((await check()).join(), /needs libraries/);
});

test("a Zano program that the network refuses isn't packaged", async () => {
  const vendor = temporaryFolder();
  // The program is looked for in another folder on macOS, named after the processor.
  const isMac = process.platform === "darwin";
  const folder = isMac ? `zano-macos-${process.arch}` : "simplewallet-linux";
  const file = path.join(vendor, folder, "simplewallet");
  mkdirSync(path.dirname(file));
  // Counts only the complaint about the program's age, as the empty settings and the missing parts
  // may cause others.
  const isRefused = async (build: number) => {
    writeFileSync(file, `#!/bin/sh\necho Zano simplewallet v2.2.3.${build}[98bbd72]\n`, {
      mode: 0o755,
    });
    const parts = { settings: {}, vendor, resources: vendor, moneroFolder: "monero" };
    return (await findProblems(parts)).some((problem) =>
      problem.includes("so old that the network"),
    );
  };
  assert.equal(await isRefused(602), true);
  // Compared as text, 1000 would come before 602 and be refused too.
  assert.equal(await isRefused(1000), false);
});

test("Monero's program is missing from a copy if it is in a folder of its own", async () => {
  const vendor = temporaryFolder();
  const program = process.platform === "win32" ? "monero-wallet-rpc.exe" : "monero-wallet-rpc";
  const hasMonero = async () => {
    const parts = { settings: {}, vendor, resources: vendor, moneroFolder: "monero" };
    const problems = await findProblems(parts);
    return !problems.some((problem) => problem.startsWith(`${program} is missing`));
  };
  // The program lies one folder too deep here, as after unpacking an archive into monero. The
  // rename then moves it up to where it is expected.
  const unpacked = path.join(vendor, "monero/monero-v0.18.4.3");
  mkdirSync(unpacked, { recursive: true });
  // An empty file is enough, since only the message that the program is missing matters here.
  writeFileSync(path.join(unpacked, program), "");
  assert.equal(await hasMonero(), false);
  renameSync(path.join(unpacked, program), path.join(vendor, "monero", program));
  assert.equal(await hasMonero(), true);
});
