// The first sync of a well-used Bitcoin wallet, compared with Debian's `electrum` on the same server, which
// answers with the delay of a public one; and the next unlock, compared with that first sync.
import { fork } from "node:child_process";
import { once } from "node:events";
import { setTimeout as wait } from "node:timers/promises";
import type { ServerAddress } from "../app/contract/records/configuration.js";
import { ElectrumManager } from "../app/main/bitcoin/electrum/manager.js";
import type { SavedHistory } from "../app/main/bitcoin/history-store.js";
import { deriveAccount, mnemonicToSeed, rootFromSeed } from "../app/main/bitcoin/keys.js";
import { createWalletSync, type WalletContents } from "../app/main/bitcoin/sync/wallet-sync.js";
import { fillWallet } from "../peers/electrum/fill-wallet.js";
import { startElectrum } from "../peers/electrum/index.js";
import { electrumIsMissing, openInElectrum } from "../test/support/electrum-wallet.js";
import { printRatio } from "./lib/ratio.js";

/**
 * Eleven times "abandon " and then "about" make twelve words. The serving process and the
 * measuring one both load this constant, so the wallet that is filled is the one that gets looked
 * for.
 */
const PHRASE = `${"abandon ".repeat(11)}about`;
const ANSWER_AFTER_MS = 50;
/**
 * With three runs the median is the second fastest; with a single run it's that run's own time.
 */
const SIZES = [
  { transactions: 500, runs: 3 },
  { transactions: 5_000, runs: 1 },
];

/** Runs in its own process, so that its work isn't counted as the application's. */
async function serve(transactions: number): Promise<void> {
  const { chain, behaviour, server } = await startElectrum();
  fillWallet(chain, { phrase: PHRASE, transactions, network: "signet" });
  // Electrum looks past an address only if its payment is a few blocks old.
  chain.mine(5);
  // Set before the address goes out, so every measured request meets the delay.
  behaviour.answerAfterMs = ANSWER_AFTER_MS;
  // The listening server would keep this process alive after the comparison, so the end of the
  // channel to the parent has to end it.
  process.on("disconnect", () => process.exit());
  // The address goes out last: once the parent has it, the wallet is complete. `send` only exists
  // in a process that was started with a channel, as `fork` does.
  process.send!(server);
}

/** Measures from the connection on, as for Electrum. */
async function measureOwn(server: ServerAddress, transactions: number) {
  // Deriving the root and connecting both happen before any clock starts, so neither counts
  // towards a sync.
  const root = rootFromSeed(mnemonicToSeed(PHRASE));
  const manager = new ElectrumManager({
    network: "signet",
    servers: [server],
    preferredServer: server,
  });
  await manager.start();
  const tipHeight = 1_000;
  // Each call starts with an empty transaction cache, so a second sync can only build on what
  // `saved` hands it.
  const startSync = (saved: SavedHistory | null) => {
    const account = deriveAccount(root, 84, "signet");
    return createWalletSync({
      connection: manager,
      network: "signet",
      purposes: [84],
      accountNode: (purpose, index) =>
        index === 0 ? account : deriveAccount(root, purpose, "signet", index),
      txCache: new Map(),
      saved,
    });
  };
  // A look that returns null or the wrong number of transactions throws, so an incomplete sync
  // never yields a time.
  const measure = async (look: () => Promise<WalletContents | null>): Promise<number> => {
    const started = performance.now();
    const found = (await look())?.history.length;
    if (found !== transactions) throw new Error(`Found ${found} transactions`);
    return performance.now() - started;
  };

  const options = { tipHeight: () => tipHeight };
  let sync = startSync(null);
  const firstMs = await measure(() => sync.read(options));
  const saved = { ...sync.learned(), tipHeight, confirmedClaims: [] };
  // Here the new sync is created within the measured time, including its account key; the first
  // sync was created before its clock started. The assignment makes the read below continue on
  // this recalled sync.
  const recallMs = await measure(() => (sync = startSync(saved)).recall(options));
  // Counts from the unlock, so it includes the recall: 20 ms to recall and 300 ms to read give 320
  // ms.
  const nextMs = recallMs + (await measure(() => sync.read(options)));
  manager.stop();
  return { firstMs, recallMs, nextMs };
}

/** Measures from the loaded wallet on, with the program running and the block headers read. */
async function measureElectrum(server: ServerAddress, transactions: number): Promise<number> {
  const electrum = await openInElectrum({ phrase: PHRASE, server });
  const started = performance.now();
  try {
    // Asks again until the count is exact. The time can exceed the true one by the pause of 100 ms
    // and one request.
    for (;;) {
      const history = await electrum.request<{ transactions: unknown[] }>("onchain_history");
      if (history.transactions.length === transactions) return performance.now() - started;
      await wait(100);
    }
  } finally {
    // Runs after the return value has been computed, so stopping the program isn't part of the
    // time.
    await electrum.stop();
  }
}

async function compare({ transactions, runs }: (typeof SIZES)[number]): Promise<void> {
  // Starts this same file with the number of transactions as its argument, which makes the last
  // lines choose `serve`.
  const host = fork(import.meta.filename, [String(transactions)]);
  try {
    const [server] = (await once(host, "message")) as [ServerAddress];
    const [own, others] = [[], []] as [number[], number[]];
    const [recalls, nextLooks] = [[], []] as [number[], number[]];
    for (let run = 0; run < runs; run++) {
      const { firstMs, recallMs, nextMs } = await measureOwn(server, transactions);
      own.push(firstMs);
      recalls.push(recallMs);
      nextLooks.push(nextMs);
      if (!electrumIsMissing) others.push(await measureElectrum(server, transactions));
    }
    const name = `First look at a Bitcoin wallet of ${transactions} transactions`;
    // Without Electrum there are no times to take a median of, so the fastest own run is printed
    // alone.
    if (others.length > 0) printRatio(`${name}, against Electrum`, "ms", own, others);
    else console.log(`${name}: ${Math.round(Math.min(...own))} ms (no Electrum to compare with)`);
    // The first look takes the place of the others here, so a recall of 100 ms after a first look
    // of 2,000 ms prints 0.05.
    printRatio("- its balance at the next unlock, against the first look", "ms", recalls, own);
    printRatio("- confirmed by the server, against the first look", "ms", nextLooks, own);
  } finally {
    host.disconnect();
  }
}

const [served] = process.argv.slice(2);
if (served) await serve(Number(served));
else for (const size of SIZES) await compare(size);
