// The built Monero page, or some of its modules in its markup, with a stand-in for the main process.
import type { Page } from "puppeteer-core";
import type { MoneroState } from "../../app/contract/records/monero.js";
import { createPhrasePages, PASSWORD, type PhrasePageSetting } from "./phrase-page.js";

export { PASSWORD, type PhrasePageSetting as MoneroPageSetting } from "./phrase-page.js";

export const WALLET = "/wallets/savings";
export const NODE = "node.example:18081";
export const SEED =
  "sequence atlas unveil summon pebbles tuesday beer rudely snake rockets different fuselage woven tagged bested dented vegan hover rapid fawns obvious muppet randomly seasons randomly";
export const ADDRESS =
  "44AFFq5kSiGBoZ4NMDwYtN18obc8AemS33DBLWs3H7otXft3XjrpDtQGv7SqSsaBYBb98uNbr2VBBEt7f2wfn3RVGQBEP3A";

export const { openWholePage: openMoneroPage, openModules: openMoneroModules } =
  createPhrasePages<MoneroState>({
    chain: "monero",
    bridge: "monero",
    stopped: { status: "stopped" },
    running: { walletHeight: 100, daemonHeight: 100 },
    settings: { daemonAddress: NODE, autoSelectNode: false },
    answers: {
      start: { ok: true, state: { status: "running" }, rpcUrl: "", reusedExisting: false },
      getinfo: { ok: true, height: 100, status: "OK" },
      showKeys: {
        ok: true,
        seed: SEED,
        restoreHeight: "3210000",
        address: ADDRESS,
        viewSecret: "a1".repeat(32),
        spendSecret: "b2".repeat(32),
        publicViewKey: "c3".repeat(32),
        publicSpendKey: "d4".repeat(32),
      },
      refresh: { blocks_fetched: 0, received_money: false },
      get_accounts: {
        subaddress_accounts: [
          {
            account_index: 0,
            base_address: ADDRESS,
            label: "Primary account",
            balance: 0,
            unlocked_balance: 0,
          },
        ],
        total_balance: 0,
        total_unlocked_balance: 0,
      },
      get_balance: { balance: 0, unlocked_balance: 0 },
      get_address: { address: ADDRESS, addresses: [] },
      get_transfers: {},
    },
  });

/** The whole page after the user has opened their wallet. */
export async function openUnlockedPage({
  config,
  ...setting
}: PhrasePageSetting = {}): Promise<Page> {
  const page = await openMoneroPage({
    config: {
      monero: { lastWalletPath: WALLET, daemonAddress: NODE },
      // Otherwise the release notes would cover everything a moment later.
      whatsNewSeenVersion: "2.14.20",
      ...config,
    },
    ...setting,
  });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  await page.waitForSelector("#unlockOverlay.hidden");
  return page;
}
