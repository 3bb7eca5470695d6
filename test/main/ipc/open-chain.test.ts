/*
 * Runs openChain against page files in a data folder, a fake window and fake engines. Engines and
 * window write to one shared log, so a test can check what happened and in which order. Before
 * each test the log is emptied, every chain gets an engine and a password record, and Zano is the
 * selected chain. Tests then open a chain and look at the log, the configuration, and the records
 * and grants that are left.
 */
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import { mkdirSync, rmdirSync, writeFileSync } from "node:fs";
import path from "node:path";
import { beforeEach, mock, test } from "node:test";
import { setImmediate } from "node:timers/promises";
import { initEngines, provideNetwork, registerEngine } from "../../../app/main/wallets/engines.js";
import { type Chain, CHAINS } from "../../../app/contract/networks.js";
import { getConfig, setConfig } from "../../../app/main/config/config.js";
import { getUserDataPaths } from "../../../app/main/config/folders.js";
import { openChain } from "../../../app/main/ipc/open-chain.js";
import { createPages } from "../../../app/main/window/pages.js";
import {
  grant,
  hasProvenPassword,
  hasGrant,
  recordPassword,
} from "../../../app/main/wallets/wallet-session.js";
import { fakeEngine } from "../../support/fake-engine.js";
import type { DesktopWindow } from "../../../app/shell/index.js";

const folder = path.join(dataFolder, "pages");
// Just these two chains have a page, which makes Bitcoin the example of a chain that can't be
// opened.
for (const page of ["zano/index.html", "monero/index.html"]) {
  mkdirSync(path.dirname(path.join(folder, page)), { recursive: true });
  writeFileSync(path.join(folder, page), "");
}

// Called for every engine that can't be stopped.
mock.method(console, "warn", () => {});
const pages = createPages(folder);
/**
 * Asserts that the grant was really given, because a later check that it has ended would otherwise
 * prove nothing.
 */
const confirm = (chain: Chain) => assert.ok(grant({ chain, walletFile: `/w/${chain}` }));

let log: string[];
/**
 * Every fake engine waits for this promise while it stops. A test can replace it to keep engines
 * busy.
 */
let stopping: Promise<void>;

beforeEach(() => {
  log = [];
  stopping = Promise.resolve();
  const loadPage = async (file: string) => void log.push(path.relative(folder, file));
  pages.init({ isDestroyed: () => false, loadPage } as unknown as DesktopWindow);
  for (const chain of CHAINS) {
    // Stopping fails for every engine, after being logged. So each test that changes the chain
    // also shows that a failure to stop doesn't keep the next page from opening.
    registerEngine(
      chain,
      fakeEngine(async () => {
        log.push(`${chain} stopped`);
        await stopping;
        throw new Error("stuck");
      }),
    );
    recordPassword({ chain, walletFile: `/w/${chain}`, password: "secret" });
  }
  setConfig({ selectedChain: "zano", forceNetworkSelect: true, lastWalletPath: "" });
});

test("leaves the previous chain, whatever its engine does, and ends its sessions", async () => {
  confirm("monero");
  assert.deepEqual(await openChain(pages, { selectedChain: "monero" }), {
    ok: true,
    selectedChain: "monero",
  });
  // Only the chain that was selected is stopped, and before the new page loads. The engines of
  // other chains are left alone.
  assert.deepEqual(log, ["zano stopped", path.join("monero", "index.html")]);
  assert.equal(pages.getLoadedChain(), "monero");
  // The grant was for the very chain being opened and still ends. Its password record stays, while
  // those of all other chains go.
  assert.equal(hasGrant({ chain: "monero" }), false);
  assert.deepEqual(
    CHAINS.filter((chain) => hasProvenPassword({ chain })),
    ["monero"],
  );
  const { selectedChain, forceNetworkSelect, _networkSelectionSeen } = getConfig();
  assert.deepEqual(
    [selectedChain, forceNetworkSelect, _networkSelectionSeen],
    ["monero", false, true],
  );
});

test("opening the same chain again stops nothing, but ends grants and other records", async () => {
  confirm("zano");
  // No such chain is known here, and the Zano page opens, which is the chain already selected.
  // That's why no engine is stopped.
  await openChain(pages, { selectedChain: "dogecoin" });
  assert.deepEqual(log, [path.join("zano", "index.html")]);
  assert.equal(hasGrant({ chain: "zano" }), false);
  assert.equal(hasProvenPassword({ chain: "zano" }), true);
  assert.equal(hasProvenPassword({ chain: "monero" }), false);
});

test("refuses a chain without a page before anything changes", async () => {
  const before = getConfig();
  confirm("zano");
  assert.deepEqual(pages.getAvailableChains(), ["zano", "monero"]);
  await assert.rejects(openChain(pages, { selectedChain: "bitcoin" }), /no page for that network/);
  // Compares identity, so a configuration replaced by an equal one would fail as well.
  assert.equal(getConfig(), before);
  assert.equal(hasGrant({ chain: "zano" }), true);
  assert.deepEqual(log, []);
});

test("the page opens on the given wallet when there is one", async () => {
  const wallet = path.join(dataFolder, "w");
  writeFileSync(`${wallet}.keys`, "");
  // A missing file and a value of the wrong type are both ignored without an error: the page still
  // opens, and no path is stored.
  for (const walletFile of [`${wallet}-gone`, null as unknown as string]) {
    await openChain(pages, { selectedChain: "zano", walletFile });
    assert.equal(getConfig().lastWalletPath, "");
  }
  // Blanks around the path are removed before it's looked up and stored.
  await openChain(pages, { selectedChain: "zano", walletFile: ` ${wallet}.keys ` });
  assert.equal(getConfig().lastWalletPath, `${wallet}.keys`);
  // No file has this exact name. The path is accepted because the matching ".keys" file exists,
  // and it's kept in Monero's own section instead of at the top level.
  await openChain(pages, { selectedChain: "monero", walletFile: wallet });
  assert.equal(getConfig().monero.lastWalletPath, wallet);
});

test("the page opens on the chosen wallet even if the choice can't be saved", async () => {
  const wallet = path.join(dataFolder, "unsaved");
  writeFileSync(wallet, "");
  // A folder under the name of the temporary file makes saving fail. It's removed in any case, as
  // later tests save settings again.
  const blocked = `${getUserDataPaths().configPath}.${process.pid}.tmp`;
  mkdirSync(blocked);
  try {
    await openChain(pages, { selectedChain: "monero", walletFile: wallet });
  } finally {
    rmdirSync(blocked);
  }
  // The choice holds in memory although it never reached the disk.
  assert.deepEqual(
    [log.at(-1), getConfig().selectedChain, getConfig().monero.lastWalletPath],
    [path.join("monero", "index.html"), "monero", wallet],
  );
});

test("the page doesn't wait for an engine that is saving", async () => {
  // This promise never settles, so neither engine ever finishes stopping. Awaiting one would hang
  // the test.
  stopping = new Promise(() => {});
  await openChain(pages, { selectedChain: "monero" });
  await openChain(pages, { selectedChain: "zano" });
  assert.equal(log.at(-1), path.join("zano", "index.html"));
});

test("the page opens once its network is loaded and its engine has started", async () => {
  const engine = fakeEngine(() => {});
  initEngines((started) => started === engine && log.push("begun"));
  provideNetwork("monero", async () => {
    // Registers the engine one turn of the event loop later, so openChain has to wait for the
    // network to find it.
    await setImmediate();
    registerEngine("monero", engine);
  });
  await openChain(pages, { selectedChain: "monero" });
  // The new engine starts before the old one is told to stop, and the page comes last.
  assert.deepEqual(log, ["begun", "zano stopped", path.join("monero", "index.html")]);
});

test("without a window there is no page to open", async () => {
  // These pages were never given a window through init, unlike the shared ones.
  await assert.rejects(openChain(createPages(folder), { selectedChain: "zano" }), {
    message: "Main window is not available",
  });
});
