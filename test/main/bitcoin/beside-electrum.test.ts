// Compares the wallet with Debian's Electrum on the same network: an independent program that shows what a
// phrase owns, and whether a payment is valid.
import { dataFolder } from "../../support/data-folder.js";
import assert from "node:assert/strict";
import path from "node:path";
import { after, afterEach, test } from "node:test";
import { setTimeout as wait } from "node:timers/promises";
import {
  close,
  getBalance,
  getHistory,
  getReceiveAddress,
  open,
  prepareSend,
  restoreWalletFile,
  send,
} from "../../../app/main/bitcoin/engine/index.js";
import { getSession } from "../../../app/main/bitcoin/engine/session.js";
import { PURPOSES } from "../../../app/main/bitcoin/keys.js";
import { fillWallet } from "../../../peers/electrum/fill-wallet.js";
import { startElectrum } from "../../../peers/electrum/index.js";
import { electrumIsMissing, openInElectrum } from "../../support/electrum-wallet.js";

const PHRASE = "legal winner thank year wave sausage worth useful legal winner thank yellow";
const FRIENDS_PHRASE =
  "letter advice cage absurd amount doctor acoustic avoid letter advice cage above";
const SHOP = "tb1qw508d6qejxtdg4y5r3zarvary0c5xw7kxpjzsx";
const PASSWORD = "right one";
const TIMEOUT_MS = 60_000;
const SKIPPED = { skip: electrumIsMissing };

const server = await startElectrum({ network: "signet" });
afterEach(close);
after(() => server.stop());

function restore(mnemonic: string, name: string): void {
  const walletFile = path.join(dataFolder, name);
  restoreWalletFile({ walletFile, password: PASSWORD, mnemonic, network: "signet" });
  open({ walletFile, password: PASSWORD, serversFor: () => [server.server] });
}

/** Repeats `read` until it returns what is expected, and throws with the difference when it never does. */
async function eventually<T>(read: () => T | Promise<T>, expected: T): Promise<void> {
  for (const deadline = Date.now() + TIMEOUT_MS; ; await wait(50)) {
    const found = await read();
    try {
      return assert.deepEqual(found, expected);
    } catch (difference) {
      if (Date.now() > deadline) throw difference;
    }
  }
}

const toSat = (btc: string) => BigInt(Math.round(Number(btc) * 1e8));

type ElectrumWallet = Awaited<ReturnType<typeof openInElectrum>>;

async function balanceIn(wallet: ElectrumWallet): Promise<bigint> {
  const parts = await wallet.request<Record<string, string>>("getbalance");
  return Object.values(parts).reduce((total, btc) => total + toSat(btc), 0n);
}

interface ElectrumRow {
  txid: string;
  height: number;
  bc_value: string;
}

async function historyIn(wallet: ElectrumWallet) {
  const { transactions } = await wallet.request<{ transactions: ElectrumRow[] }>("onchain_history");
  return transactions.map(({ txid, height, bc_value }) => [txid, height, toSat(bc_value)]);
}

async function usedAddressesIn(wallet: ElectrumWallet): Promise<string[]> {
  const unused = await wallet.request<string[]>("listaddresses", { unused: true });
  const all = await wallet.request<string[]>("listaddresses");
  return all.filter((address) => !unused.includes(address));
}

const ownHistory = () =>
  getHistory().map(({ txid, height, amountSat, direction }) => [
    txid,
    height,
    direction === "in" ? BigInt(amountSat) : -BigInt(amountSat),
  ]);

const usedAddresses = () =>
  (getSession()?.accounts ?? [])
    .flatMap(({ receive, change }) => [...receive.entries, ...change.entries])
    .filter((entry) => entry.used)
    .map((entry) => entry.address);

test("finds the addresses, the balance and the history that Electrum finds", SKIPPED, async (t) => {
  const options = { phrase: PHRASE, transactions: 30, network: "signet" } as const;
  for (const purpose of PURPOSES) {
    const { nextAddress } = fillWallet(server.chain, { ...options, purpose });
    server.fund(nextAddress, 12_345n);
  }
  restore(PHRASE, "restored.btcw");
  const wallets = await Promise.all(
    PURPOSES.map((purpose) => openInElectrum({ phrase: PHRASE, purpose, server: server.server })),
  );
  t.after(() => Promise.all(wallets.map((wallet) => wallet.stop())));
  const inAll = async <T>(read: (wallet: ElectrumWallet) => Promise<T[]>) =>
    (await Promise.all(wallets.map(read))).flat().sort();

  /** Waits until our wallet has this many transactions and pending ones, then compares it with Electrum. */
  const agree = async (transactions: number, waiting: number) => {
    const count = () => [ownHistory().length, ownHistory().filter(([, height]) => !height).length];
    await eventually(count, [transactions, waiting]);
    await eventually(() => inAll(historyIn), ownHistory().sort());
    await eventually(() => inAll(usedAddressesIn), usedAddresses().sort());
    const balances = await Promise.all(wallets.map(balanceIn));
    const total = balances.reduce((sum, balance) => sum + balance, 0n);
    assert.equal(getBalance().totalSat, String(total));
    assert.equal(getReceiveAddress().address, await wallets[0]!.request("getunusedaddress"));
  };

  await agree(93, 1);
  // The user pays from another computer.
  await wallets[0]!.pay(SHOP, "0.0007", 2);
  await agree(94, 2);
  server.mine();
  await agree(94, 0);
  server.reorganise(1);
  await agree(94, 2);
});

test("pays a wallet in Electrum, and is paid by it", SKIPPED, async (t) => {
  restore(FRIENDS_PHRASE, "friend.btcw");
  // Its payments have legacy signatures, ours have SegWit ones.
  const other = await openInElectrum({ phrase: PHRASE, purpose: 44, server: server.server });
  t.after(() => other.stop());
  server.fund(getReceiveAddress().address, 1_000_000n);
  server.mine();
  await eventually(() => getBalance().confirmedSat, "1000000");
  await eventually(async () => (await historyIn(other)).length, 31);
  const before = await balanceIn(other);

  const toAddress = await other.request<string>("getunusedaddress");
  const plan = await prepareSend({ toAddress, amountSat: "600000", feeRateSatPerVb: 3 });
  const { txid } = await send({ planId: plan.planId });
  assert.equal(server.transaction(txid)?.vsize, plan.vsize);
  await eventually(() => balanceIn(other), before + 600_000n);
  server.mine();
  const left = String(400_000n - BigInt(plan.feeSat));
  await eventually(() => getBalance().confirmedSat, left);

  await other.pay(getReceiveAddress().address, "0.005", 3);
  server.mine();
  await eventually(() => getBalance().confirmedSat, String(BigInt(left) + 500_000n));
});
