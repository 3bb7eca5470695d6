/*
 * Restores a wallet from its seed and follows the real scan through the published state. A loop
 * collects the percentages and the predicted end times while the refresh runs, and they are
 * compared with the actual end afterwards.
 */
import { dataFolder } from "../../../support/data-folder.js";
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { startMoneroWalletRpc } from "../../../../app/main/monero/program/start.js";
import { stopMoneroWalletRpc } from "../../../../app/main/monero/program/stop.js";
import { getMoneroState } from "../../../../app/main/monero/state.js";
import { refreshMoneroWallet } from "../../../../app/main/monero/sync/refresh-wallet.js";
import { restoreMoneroWallet } from "../../../../app/main/monero/wallets/restore-wallet.js";
import { moneroIsMissing, startMonero } from "../../../../peers/monero/index.js";

const LIMIT_MS = 180_000;

test(
  "the scan of a restored wallet reports its progress, the time left, and its end",
  { skip: moneroIsMissing },
  async (t) => {
    const monero = await startMonero();
    t.after(() => monero.stop());
    t.after(() => stopMoneroWalletRpc());
    const { seed } = monero.addWallet("alice", path.join(dataFolder, "alice"));
    await startMoneroWalletRpc(monero.launchIn(path.join(dataFolder, "wallets")));
    const { behaviour } = monero.endpoint;
    // Small, slow replies stretch the scan, so that polling every 20 ms sees several steps of it.
    behaviour.blocksPerReply = 4;
    behaviour.delaysMs = { "/getblocks.bin": 700 };
    await restoreMoneroWallet({ filename: "restored", password: "secret", seed });

    // Zero also means that the refresh is still running.
    let endedAt = 0;
    const refresh = { method: "refresh", params: {}, timeoutMs: LIMIT_MS };
    const reading = refreshMoneroWallet(refresh).then(() => (endedAt = Date.now()));
    const percentages = new Set<number>();
    const ends: number[] = [];
    const giveUpAt = Date.now() + LIMIT_MS;
    // The loop outlasts the refresh, because the state may still show a scan when the call
    // returns.
    for (let last = getMoneroState(); !endedAt || getMoneroState().isScanning; await sleep(20)) {
      assert.ok(Date.now() < giveUpAt, "the end is never seen");
      const state = getMoneroState();
      // An unchanged object means no news, so a prediction isn't counted again with a later clock
      // time.
      if (state === last) continue;
      last = state;
      assert.ok(!state.walletUnresponsive && !state.syncStalled);
      if (state.scanPct) percentages.add(state.scanPct);
      // The time left becomes a point in time, which can be compared with `endedAt` whenever it
      // was noted.
      if (!endedAt && state.scanEtaMs) ends.push(Date.now() + state.scanEtaMs);
    }
    await reading;
    const { walletHeight, daemonHeight } = getMoneroState();
    assert.ok(walletHeight && walletHeight === daemonHeight);
    const shown = [...percentages];
    assert.ok(shown.length > 3, `${shown.join()} %`);
    // A set keeps the order of first appearance, so 10, 30, 20 would differ from its sorted copy
    // and reveal a step back.
    assert.deepEqual(
      shown,
      [...shown].sort((a, b) => a - b),
    );
    assert.ok(ends.length > 1);
    for (const end of ends) assert.ok(Math.abs(end - endedAt) < 8000, `${end - endedAt} ms off`);
  },
);
