/*
 * Builds small profiles on disk and checks which page chooseFirstPage picks for them. Every table
 * entry becomes a test of its own, with a fresh folder, the listed files and the entry's settings
 * laid over DEFAULTS. The files are empty, so only settings, names and the difference between file
 * and folder can decide.
 */
import assert from "node:assert/strict";
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import type { ConfigurationChange } from "../../../app/contract/records/configuration.js";
import { DEFAULTS } from "../../../app/main/config/defaults.js";
import { chooseFirstPage } from "../../../app/main/window/first-page.js";
import { dataFolder } from "../../support/data-folder.js";

interface Case {
  /**
   * Only the settings that differ from DEFAULTS.
   */
  config?: ConfigurationChange;
  /** Files of the profile. A name that ends in a slash is a folder. */
  files?: string[];
  page: string;
}

/**
 * With this flag a profile without wallets opens a chain's page; without it, the same profile
 * opens the get-started page.
 */
const seen = { _networkSelectionSeen: true };

/**
 * "constructor" is a name that plain objects inherit, so a careless lookup by chain would find
 * something instead of falling back to Zano. A wallet of another chain doesn't select that chain:
 * the Monero and Bitcoin files still lead to the Zano page, because selectedChain isn't set there.
 */
const cases: Record<string, Case> = {
  "a fresh profile": { page: "start/get-started.html" },
  "a profile without wallets whose network was chosen": { config: seen, page: "zano/index.html" },
  "the last chain that was used": {
    config: { ...seen, selectedChain: "monero" },
    page: "monero/index.html",
  },
  "an unknown chain": {
    config: { ...seen, selectedChain: "constructor" as never },
    page: "zano/index.html",
  },
  "a request for the network selector": {
    config: { ...seen, forceNetworkSelect: true },
    files: ["zano/wallet.zan"],
    page: "start/select-network.html",
  },
  "the default Zano wallet": { files: ["zano/wallet.zan"], page: "zano/index.html" },
  "the default Monero wallet": { files: ["monero/wallet"], page: "zano/index.html" },
  "a Bitcoin wallet with its file name in capitals": {
    files: ["bitcoin/SAVINGS.BTCW"],
    page: "zano/index.html",
  },
  "an Ethereum wallet": {
    config: { selectedChain: "ethereum" },
    files: ["ethereum/a.ethw"],
    page: "ethereum/index.html",
  },
  "wallet folders without a wallet": {
    files: ["bitcoin/old.btcw/", "bitcoin/a.btcw.pending", "ethereum/notes.txt"],
    page: "start/get-started.html",
  },
  "a remembered wallet that is gone": {
    config: { lastWalletPath: "/nowhere/a.zan" },
    files: ["zano/wallet.zan"],
    page: "start/get-started.html",
  },
};

for (const [name, { config, files = [], page }] of Object.entries(cases)) {
  test(`opens ${page} for ${name}`, () => {
    const folder = mkdtempSync(path.join(dataFolder, "profile-"));
    for (const file of files) {
      const isFolder = file.endsWith("/");
      const full = path.join(folder, file);
      // "bitcoin/old.btcw/" is created as a folder itself, while for "zano/wallet.zan" only "zano"
      // is. The recursive option also accepts a parent that an earlier entry has already made.
      mkdirSync(isFolder ? full : path.dirname(full), { recursive: true });
      if (!isFolder) writeFileSync(full, "");
    }
    assert.equal(
      chooseFirstPage({ ...DEFAULTS, ...config } as typeof DEFAULTS, (chain) =>
        path.join(folder, chain),
      ),
      page,
    );
  });
}
