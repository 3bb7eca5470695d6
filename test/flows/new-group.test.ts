// A new group with a wallet on each network, each made by its real engine from one page.
import assert from "node:assert/strict";
import { test } from "node:test";
import { CHAINS } from "../../app/bridge/networks.js";
import manifest from "../../package.json" with { type: "json" };
import { moneroIsMissing, startMonero } from "../../peers/monero/index.js";
import { startZanoNetwork } from "../../peers/zano-network.js";
import type * as modules from "../renderer/lib/groups/groups-modules.js";
import { startApplication } from "../support/application.js";
import { freePort } from "../support/free-port.js";
import { loadModule } from "../support/load-module.js";

declare const groups: typeof modules;

const PASSWORD = "correct-horse";

test(
  "a new group gets a wallet on each network, which its password opens",
  { skip: moneroIsMissing },
  async (t) => {
    const [zanoNetwork, moneroNetwork] = await Promise.all([
      startZanoNetwork({ speed: 20 }),
      startMonero(),
    ]);
    t.after(() => Promise.all([zanoNetwork.stop(), moneroNetwork.stop()]));
    // A new wallet needs no node.
    await moneroNetwork.endpoint.close();
    const { page } = await startApplication(t, {
      config: {
        selectedChain: "bitcoin",
        whatsNewSeenVersion: manifest.version,
        _networkSelectionSeen: true,
        daemonAddress: zanoNetwork.nodeAddress,
        autoSelectNode: false,
        simplewalletExePath: zanoNetwork.program,
        walletRpcBindPort: await freePort(),
        monero: moneroNetwork.settings,
      },
      env: zanoNetwork.env,
    });
    await page.waitForSelector("#welcomeView:not(.hidden)");
    await loadModule(page, "../../test/renderer/lib/groups/groups-modules.ts", "groups");
    await page.evaluate((defaultChains) => {
      groups.initGroupsUiHost({
        openWalletHere() {},
        getCurrentWalletFile: () => "",
        hasActiveSession: () => false,
        lockWallet() {},
      });
      groups.openGroupsDialog({ view: "create", defaultChains });
    }, CHAINS);
    await page.locator("#newGroupName").fill("Family");
    await page.locator("#newGroupPassword").fill(PASSWORD);
    await page.locator("#newGroupConfirmation").fill(PASSWORD);
    await page.keyboard.press("Enter");

    await page.locator("#groupsDialog ::-p-text(Review Group)").click();
    await page.waitForSelector("#groupsDialog .memberRow");
    const group = await page.evaluate(() => zano.groupsStatus());
    assert.ok(group.active);
    assert.deepEqual(
      group.members.map(({ chain, verified, exists }) => [chain, verified, exists]),
      CHAINS.map((chain) => [chain, true, true]),
    );
    assert.equal((await page.evaluate(() => monero.state())).status, "stopped");
    // The only one that can't be checked without opening it.
    const { walletFile } = group.members.find(({ chain }) => chain === "monero")!;
    const opened = await page.evaluate(
      async (wallet) => {
        await monero.start();
        return monero.openWallet(wallet);
      },
      { walletFile, password: PASSWORD },
    );
    assert.equal(opened.walletFile, walletFile);
  },
);
