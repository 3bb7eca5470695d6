/*
 * Runs a wallet on a local Monero network through a hard fork that it can't follow. The node's
 * behaviour is switched while the wallet is open, and the test waits for the published state to
 * show the missed upgrade and later its end.
 */
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { startMoneroWalletRpc } from "../../../../app/main/monero/program/start.js";
import { stopMoneroWalletRpc } from "../../../../app/main/monero/program/stop.js";
import { getMoneroState } from "../../../../app/main/monero/state.js";
import { openMoneroWallet } from "../../../../app/main/monero/wallets/open-wallet.js";
import { moneroIsMissing, startMonero } from "../../../../peers/monero/index.js";
import { until } from "../../../support/until.js";

test(
  "a wallet that can't read its network's blocks after a hard fork says so, until it can",
  { skip: moneroIsMissing },
  async (t) => {
    const monero = await startMonero();
    t.after(() => monero.stop());
    t.after(() => stopMoneroWalletRpc());
    const { password } = monero.addWallet("alice", path.join(dataFolder, "wallets", "alice"));
    await startMoneroWalletRpc(monero.launchIn(path.join(dataFolder, "wallets")));
    const { height } = await monero.rpc<{ height: number }>("get_info");
    const { behaviour } = monero.endpoint;
    // The fork begins with the next block to be mined, so the wallet can read everything before it
    // and stays at `height` while ten more are mined.
    behaviour.forksAt = height;
    await openMoneroWallet({ filename: "alice", password });
    await monero.mine(10);
    await until("it misses the upgrade", () => getMoneroState().missesUpgrade === true);
    assert.equal(getMoneroState().walletHeight, height);
    // Without the fork the same ten blocks become readable, so the wallet reaches `height + 10`
    // and the warning goes away.
    delete behaviour.forksAt;
    await until("it reads on", () => getMoneroState().walletHeight === height + 10);
    assert.equal(getMoneroState().missesUpgrade, false);
  },
);
