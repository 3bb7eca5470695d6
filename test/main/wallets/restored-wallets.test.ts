import assert from "node:assert/strict";
import { rmSync } from "node:fs";
import { test } from "node:test";
import { getConfig } from "../../../app/main/config/config.js";
import "../../../app/main/bitcoin/requests/index.js";
import "../../../app/main/ethereum/requests/index.js";
import { request } from "../../support/request.js";

const mnemonic = `${"abandon ".repeat(11)}about`;
const wallet = { name: "Savings", password: "correct horse" };

for (const [chain, prefix] of [
  ["bitcoin", "btc"],
  ["ethereum", "eth"],
] as const) {
  test(`a restored ${chain} wallet is marked, and a new one of the same name isn't`, async () => {
    const { walletFile } = await request(`${prefix}:restore`, { ...wallet, mnemonic });
    const marks = () => Object.values(getConfig().restoredWallets);
    assert.deepEqual(marks(), [{ chain, walletFile }]);
    rmSync(walletFile);
    await request(`${prefix}:generate`, wallet);
    assert.deepEqual(marks(), []);
  });
}
