import { startApplication } from "../monero/requests/support.js";
import assert from "node:assert/strict";
import { rmSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { getConfig } from "../../../app/main/config/config.js";
import { findPendingFullScan } from "../../../app/main/wallets/pending-full-scans.js";
import { moneroIsMissing } from "../../../peers/monero/index.js";
import { request } from "../../support/request.js";
import { prepareZanoPage } from "../../support/zano-page.js";

const password = "password";

test(
  "each restored wallet is marked, also for its full scan, and a new one of the same name isn't",
  { skip: moneroIsMissing },
  async (t) => {
    const application = await startApplication();
    t.after(() => application.stop());
    await application.start();
    const { wallet } = await prepareZanoPage(t);
    const filename = "restored";
    const restore = { filename, password, seed: application.alice.seed, restoreHeight: 10 };
    const { walletFile } = await request("monero:restoreWallet", restore);
    const monero = { chain: "monero", walletFile } as const;
    const zanoFile = path.join(path.dirname(wallet.walletFile), "restored.zan");
    const zano = { chain: "zano", walletFile: zanoFile } as const;
    await request("wallet:restore", { walletFile: zanoFile, password, seedPhrase: wallet.seed });
    assert.ok(findPendingFullScan(zano)?.startedAt);
    assert.equal(findPendingFullScan(monero)?.startHeight, 10);
    assert.deepEqual(Object.values(getConfig().restoredWallets), [
      { ...monero, startHeight: 10 },
      zano,
    ]);

    // The balance of a wallet reopened in the middle of its scan isn't known yet.
    await request("monero:closeWallet");
    await request("monero:openWallet", { walletFile, password });
    assert.equal((await request("monero:state")).scanIsFullScan, true);

    await request("monero:closeWallet");
    for (const file of [walletFile, `${walletFile}.keys`, zanoFile]) rmSync(file);
    await request("monero:createWallet", { filename, password });
    assert.equal(findPendingFullScan(monero), null);
    assert.ok(findPendingFullScan(zano));
    await request("wallet:generate", { walletFile: zanoFile, password });
    assert.equal(findPendingFullScan(zano), null);
    assert.deepEqual(getConfig().restoredWallets, {});
  },
);
