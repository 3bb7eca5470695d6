// The time from an Ethereum wallet's unlock to its first balance, compared with a single balance request over
// the same connection. The wallet has ten accounts and follows fifty tokens.
import { mkdtempSync, rmSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { close, getEthereumState, open } from "../app/main/ethereum/engine/index.js";
import { generateMnemonic } from "../app/main/wallets/recovery-phrase.js";
import { startEthereum } from "../peers/ethereum/index.js";
import { printRatio } from "./lib/ratio.js";

const PASSWORD = "correct horse";
const ENDPOINTS = 3;
const ACCOUNTS = 10;
const TOKENS = 50;
const RUNS = 7;
/** The delay of a public endpoint. */
const ANSWER_AFTER_MS = 50;

type Ethereum = Awaited<ReturnType<typeof startEthereum>>;

async function measureUnlock(walletFile: string, ethereum: Ethereum, tokens: Token[]) {
  // Collected before the clock starts, as is the wallet file that the caller creates.
  const endpoints = ethereum.endpoints.map(({ url }) => url);
  const started = performance.now();
  // Returns before the balance is known, so the loop below watches the state for it.
  open({
    walletFile,
    password: PASSWORD,
    endpointsFor: () => endpoints,
    tokensFor: () => tokens,
  });
  // Each pass gives the event loop a turn, without which no answer could arrive. Unlike a timer,
  // it adds no fixed pause to the measured time.
  while (!getEthereumState().balance) await nextTurn();
  const elapsedMs = performance.now() - started;
  const { balance } = getEthereumState();
  // The amounts are those funded below: 5 wei, and 7 units of each token. A run that ends with a
  // different balance fails instead of counting as a fast one.
  if (balance?.wei !== "5" || balance.tokens.some(({ balanceAtomic }) => balanceAtomic !== "7"))
    throw new Error("Read a wrong balance");
  close();
  return elapsedMs;
}

/**
 * Sends the request directly, without the engine, and reads the whole answer before the clock
 * stops.
 */
async function measureBareQuestion(url: string, address: string): Promise<number> {
  const params = [address, "latest"];
  const body = JSON.stringify({ jsonrpc: "2.0", id: 1, method: "eth_getBalance", params });
  const started = performance.now();
  const response = await fetch(url, { method: "POST", body });
  await response.json();
  return performance.now() - started;
}

type Token = Parameters<Ethereum["addToken"]>[0];

const folder = mkdtempSync(path.join(os.tmpdir(), "zuderud-eviduv-bench-"));
const ethereum = await startEthereum({ endpoints: ENDPOINTS });
try {
  const tokens: Token[] = [];
  for (let i = 0; i < TOKENS; i++) {
    // An address has forty digits after "0x": "70" and the index padded to 38. Index 7 becomes
    // "70", 37 zeros and a 7, so no two tokens share an address.
    const address = `0x70${String(i).padStart(38, "0")}`;
    tokens.push(await ethereum.addToken({ address, symbol: `T${i}`, name: "", decimals: 6 }));
  }
  // A wallet that was open before shows its last balance without any request, so each run gets a new one.
  const phrase = generateMnemonic();
  // All files hold the same phrase and so the same accounts, which is why funding the first
  // wallet's addresses is enough for every run.
  const createWallet = (name: string) =>
    ethereum.createWallet(path.join(folder, `${name}.ethw`), PASSWORD, {
      phrase,
      accounts: ACCOUNTS,
    });
  const wallet = createWallet("first");
  for (const address of wallet.addresses) await ethereum.fund(address, 5n);
  // Only the first account holds tokens, while each of the ten holds 5 wei.
  for (const token of tokens) await ethereum.fund(wallet.address, 7n, token.address);
  await ethereum.mine();
  // Comes after the setup and before the first measured request, so both sides of the comparison
  // meet the same delay.
  for (const { behaviour } of ethereum.endpoints) behaviour.answerAfterMs = ANSWER_AFTER_MS;

  const [own, bare] = [[], []] as [number[], number[]];
  for (let run = 0; run < RUNS; run++) {
    // The argument is evaluated before the call, so creating the wallet file isn't part of the
    // unlock's time.
    own.push(await measureUnlock(createWallet(String(run)).file, ethereum, tokens));
    bare.push(await measureBareQuestion(ethereum.endpoints[0]!.url, wallet.address));
  }
  // Own time comes first: 120 ms against 60 ms prints 2.00, the time of two bare questions.
  printRatio("From unlock to the first Ethereum balance, against a bare question", "ms", own, bare);
} finally {
  await ethereum.stop();
  rmSync(folder, { recursive: true });
}
