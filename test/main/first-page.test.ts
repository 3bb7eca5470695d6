import "../support/data-folder.js";
import assert from "node:assert/strict";
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import type { ConfigurationChange } from "../../app/bridge/records/configuration.js";
import { DEFAULTS } from "../../app/main/config.js";
import { chooseFirstPage } from "../../app/main/first-page.js";
import { dataFolder } from "../support/data-folder.js";

interface Case {
  config?: ConfigurationChange;
  /** Files of the profile; a name that ends in a slash is a folder. */
  files?: string[];
  page: string;
}

const seen = { _networkSelectionSeen: true };

const cases: Record<string, Case> = {
  "a fresh profile": { page: "get-started.html" },
  "no wallet, but a network was chosen": { config: seen, page: "index.html" },
  "the last chain": { config: { ...seen, selectedChain: "monero" }, page: "monero/index.html" },
  "a chain that there isn't": {
    config: { ...seen, selectedChain: "constructor" as never },
    page: "index.html",
  },
  "the selector was asked for": {
    config: { ...seen, forceNetworkSelect: true },
    files: ["wallet.zan"],
    page: "select-network.html",
  },
  "the default Zano wallet": { files: ["wallet.zan"], page: "index.html" },
  "the default Monero wallet": { files: ["monero"], page: "index.html" },
  "a Bitcoin wallet in capitals": { files: ["btc/SAVINGS.BTCW"], page: "index.html" },
  "an Ethereum wallet": {
    config: { selectedChain: "ethereum" },
    files: ["eth/a.ethw"],
    page: "ethereum/index.html",
  },
  "wallet folders without a wallet": {
    files: ["btc/old.btcw/", "btc/a.btcw.pending", "eth/notes.txt"],
    page: "get-started.html",
  },
  "a remembered wallet that is gone": {
    config: { lastWalletPath: "/nowhere/a.zan" },
    files: ["wallet.zan"],
    page: "get-started.html",
  },
};

for (const [name, { config, files = [], page }] of Object.entries(cases)) {
  test(`${name}: ${page}`, () => {
    const folder = mkdtempSync(path.join(dataFolder, "profile-"));
    for (const file of files) {
      const isFolder = file.endsWith("/");
      const full = path.join(folder, file);
      mkdirSync(isFolder ? full : path.dirname(full), { recursive: true });
      if (!isFolder) writeFileSync(full, "");
    }
    const places = {
      walletPath: path.join(folder, "wallet.zan"),
      moneroWalletPath: path.join(folder, "monero"),
      bitcoinWalletsDir: path.join(folder, "btc"),
      ethereumWalletsDir: path.join(folder, "eth"),
    };
    assert.equal(chooseFirstPage({ ...DEFAULTS, ...config } as typeof DEFAULTS, places), page);
  });
}
