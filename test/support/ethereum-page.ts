// The built Ethereum page, or some of its modules in its markup, with a stand-in for the main process.
import type { AccountView, EthereumState } from "../../app/contract/records/ethereum.js";
import type { Page } from "puppeteer-core";
import { createPhrasePages, PASSWORD, type PhrasePageSetting } from "./phrase-page.js";

export { PASSWORD, type PhrasePageSetting as EthereumPageSetting } from "./phrase-page.js";

export const WALLET = "/wallets/savings.ethw";

/** The first two accounts of "test test test test test test test test test test test junk". */
export const ACCOUNTS: AccountView[] = [
  {
    index: 0,
    address: "0xf39Fd6e51aad88F6F4ce6aB8827279cffFb92266",
    label: "Account 1",
    active: true,
    balanceWei: "1204500000000000000",
    holdsTokens: false,
  },
  {
    index: 1,
    address: "0x70997970C51812dc3A010C7d01b50e0d17dc79C8",
    label: "Savings",
    active: false,
    balanceWei: "6750000000000000000",
    holdsTokens: false,
  },
];

const [account] = ACCOUNTS as [AccountView];

export const { openWholePage: openEthereumPage, openModules: openEthereumModules } =
  createPhrasePages<EthereumState>({
    chain: "ethereum",
    bridge: "eth",
    stopped: {
      status: "stopped",
      walletFile: null,
      network: null,
      chainId: null,
      address: null,
      accountIndex: null,
      accounts: [],
      discoveringAccounts: false,
      endpoint: null,
      blockNumber: null,
      outdatedSince: null,
      refreshing: false,
      balance: null,
      historyUnavailable: null,
      txNotices: [],
      lastError: null,
      isWaitingForBlock: false,
    },
    running: { chainId: 1, address: account.address, accountIndex: 0, accounts: [account] },
    settings: {
      network: "mainnet",
      rpcEndpoints: [],
      customTokens: [],
      hiddenTokens: [],
      tokenSpamFilter: true,
    },
    answers: {
      history: { ok: true, rows: [], accountIndex: 0, unavailable: false },
      receiveAddress: {
        ok: true,
        address: account.address,
        path: "m/44'/60'/0'/0/0",
        accountIndex: 0,
      },
      noticeSeen: { ok: true },
    },
  });

/** The whole page after the user has opened their wallet. */
export async function openUnlockedPage(
  record: Partial<EthereumState> = {},
  { config, ...setting }: PhrasePageSetting = {},
): Promise<Page> {
  const page = await openEthereumPage({
    config: { ethereum: { lastWalletPath: WALLET, tokenSpamFilter: true }, ...config },
    ...setting,
  });
  await page.waitForSelector("#unlockOverlay:not(.hidden)");
  await page.type("#unlockPassword", PASSWORD);
  await page.keyboard.press("Enter");
  await page.waitForSelector("#unlockOverlay.hidden");
  await page.evaluate((change) => engine.push(change), record);
  return page;
}
