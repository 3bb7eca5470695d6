// The first page of a long history compared with that of a short one, from the request to the drawn rows.
import { readFileSync, writeFileSync } from "node:fs";
import type { Page } from "puppeteer-core";
import { sealWallet, unsealWallet } from "../peers/simplewallet/wallet-file.js";
import type { CreatedWallet, ZanoNetwork } from "../peers/zano-network.js";
import { newHash, nowInSeconds, ZANO_ASSET_ID } from "../peers/zano-node/index.js";
import { startZanoApplication, unlock } from "../test/support/zano-application.js";
import { printRatio } from "./lib/ratio.js";

const SHORT = 10;
const LONG = 10_000;
const RUNS = 50;

/** Writes transfers into the wallet's file as if they had been read: a scan would take minutes. */
function fillWallet(
  { file, password, address }: CreatedWallet,
  count: number,
  network: ZanoNetwork,
) {
  const wallet = unsealWallet(readFileSync(file), password)!;
  const height = network.height();
  wallet.height = height;
  wallet.blockIds.set(height - 1, network.newestBlock());
  wallet.transactions = Array.from({ length: count }, (_, index) => ({
    hash: newHash(),
    // The newest transfer can be hidden; toggling that makes the page load its rows again.
    kind: index === count - 1 ? "mining" : "payment",
    inputs: [],
    outputs: [{ address, assetId: ZANO_ASSET_ID, amount: 10n ** 12n, paymentId: "" }],
    fee: 0n,
    comment: "",
    timestamp: nowInSeconds(),
    height: height - 1,
  }));
  writeFileSync(file, sealWallet(wallet, password));
}

function measureFirstPage(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const drawn = new Promise((resolve) =>
      new MutationObserver(resolve).observe(document.getElementById("history")!, {
        childList: true,
      }),
    );
    const started = performance.now();
    document.getElementById("hideMiningToggle")!.click();
    await drawn;
    return performance.now() - started;
  });
}

const cleanups: (() => unknown)[] = [];
const after = (cleanup: () => unknown) => void cleanups.push(cleanup);

async function openWallet(transfers: number): Promise<Page> {
  const { page, network, wallet } = await startZanoApplication({ after }, { speed: 100 });
  fillWallet(wallet, transfers, network);
  await unlock(page);
  await page.waitForSelector("#history > li:nth-child(9)", { visible: true });
  return page;
}

try {
  const pages = [await openWallet(LONG), await openWallet(SHORT)] as const;
  const [long, short] = [[], []] as [number[], number[]];
  // The runs alternate, so that other load on the machine affects both.
  for (let run = 0; run < RUNS; run++) {
    long.push(await measureFirstPage(pages[0]));
    short.push(await measureFirstPage(pages[1]));
  }
  printRatio("First history page of 10,000 transfers, against ten", "ms", long, short);
} finally {
  for (const cleanup of cleanups) await cleanup();
}
