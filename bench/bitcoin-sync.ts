// The first sync of a well-used Bitcoin wallet, compared with Debian's `electrum` on the same server,
// which answers with the delay of a public one.
import { fork } from "node:child_process";
import { once } from "node:events";
import { setTimeout as wait } from "node:timers/promises";
import type { ServerAddress } from "../app/contract/records/configuration.js";
import { ElectrumManager } from "../app/main/bitcoin/electrum/manager.js";
import { deriveAccount, mnemonicToSeed, rootFromSeed } from "../app/main/bitcoin/keys.js";
import { createWalletSync } from "../app/main/bitcoin/sync/wallet-sync.js";
import { fillWallet } from "../peers/electrum/fill-wallet.js";
import { startElectrum } from "../peers/electrum/index.js";
import { electrumIsMissing, openInElectrum } from "../test/support/electrum-wallet.js";
import { printRatio } from "./lib/ratio.js";

const PHRASE = `${"abandon ".repeat(11)}about`;
const ANSWER_AFTER_MS = 50;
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
  behaviour.answerAfterMs = ANSWER_AFTER_MS;
  process.on("disconnect", () => process.exit());
  process.send!(server);
}

/** Measures from the connection on, as for Electrum. */
async function measureOwn(server: ServerAddress, transactions: number): Promise<number> {
  const root = rootFromSeed(mnemonicToSeed(PHRASE));
  const manager = new ElectrumManager({ servers: [server], preferredServer: server });
  await manager.start();
  const started = performance.now();
  const account = deriveAccount(root, 84, "signet");
  const { history } = await createWalletSync({
    connection: manager,
    network: "signet",
    purposes: [84],
    accountNode: (purpose, index) =>
      index === 0 ? account : deriveAccount(root, purpose, "signet", index),
    txCache: new Map(),
  }).read({ tipHeight: () => 1_000 });
  const elapsedMs = performance.now() - started;
  manager.stop();
  if (history.length !== transactions) throw new Error(`Found ${history.length} transactions`);
  return elapsedMs;
}

/** Measures from the loaded wallet on, with the program running and the block headers read. */
async function measureElectrum(server: ServerAddress, transactions: number): Promise<number> {
  const electrum = await openInElectrum({ phrase: PHRASE, server });
  const started = performance.now();
  try {
    for (;;) {
      const history = await electrum.request<{ transactions: unknown[] }>("onchain_history");
      if (history.transactions.length === transactions) return performance.now() - started;
      await wait(100);
    }
  } finally {
    await electrum.stop();
  }
}

async function compare({ transactions, runs }: (typeof SIZES)[number]): Promise<void> {
  const host = fork(import.meta.filename, [String(transactions)]);
  try {
    const [server] = (await once(host, "message")) as [ServerAddress];
    const [own, others] = [[], []] as [number[], number[]];
    for (let run = 0; run < runs; run++) {
      own.push(await measureOwn(server, transactions));
      if (!electrumIsMissing) others.push(await measureElectrum(server, transactions));
    }
    const name = `First look at a Bitcoin wallet of ${transactions} transactions`;
    if (others.length > 0) printRatio(`${name}, against Electrum`, "ms", own, others);
    else console.log(`${name}: ${Math.round(Math.min(...own))} ms (no Electrum to compare with)`);
  } finally {
    host.disconnect();
  }
}

const [served] = process.argv.slice(2);
if (served) await serve(Number(served));
else for (const size of SIZES) await compare(size);
