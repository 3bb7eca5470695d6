// A chain with funded wallets, which costs seconds of mining: made once on a machine and copied from then on.
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import os from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { type Rpc, startNode, startWalletProgram } from "./programs.js";

/** Opens the wallets. */
export const PASSWORD = "sandbox-1";
export const ATOMIC_PER_XMR = 10n ** 12n;

export interface FundedWallet {
  address: string;
  seed: string;
}

/** The faucet is the one that others are paid from. */
export type WalletName = "alice" | "bob" | "faucet";

/** A mined coin can be spent this many blocks later, one that was received after ten. */
const COINBASE_LOCK = 60;
const PAYMENT_LOCK = 10;
/** Coins of some 35 XMR each. A payment hides among 15 others, so there must be more of them. */
const COINS: Record<WalletName, number> = { alice: 5, bob: 4, faucet: 10 };

/** The folder of a made chain is named after this file: another recipe makes another one. */
const recipe = createHash("sha256")
  .update(readFileSync(import.meta.filename))
  .digest("hex");
const READY = path.join(os.tmpdir(), `zuderud-eviduv-monero-${recipe.slice(0, 12)}`);
const LOCK = `${READY}.lock`;

/** Answers its folder: `chain` is the node's data, `wallets` the wallet files. Copy them, they are shared. */
export async function provideReadyChain(): Promise<string> {
  while (!existsSync(READY)) {
    if (takeLock()) await make().finally(() => rmSync(LOCK, { force: true }));
    else await delay(100);
  }
  return READY;
}

export function readWallets(readyChain: string): Record<WalletName, FundedWallet> {
  return JSON.parse(readFileSync(path.join(readyChain, "wallets.json"), "utf8")) as Record<
    WalletName,
    FundedWallet
  >;
}

/** Tests run side by side, and one that was killed must not stop the others for ever. */
function takeLock(): boolean {
  try {
    writeFileSync(LOCK, String(process.pid), { flag: "wx" });
    return !existsSync(READY);
  } catch {
    // Somebody else is at it.
  }
  try {
    process.kill(Number(readFileSync(LOCK, "utf8")) || process.pid, 0);
  } catch {
    rmSync(LOCK, { force: true });
  }
  return false;
}

async function make(): Promise<void> {
  if (existsSync(READY)) return;
  const folder = `${READY}.${process.pid}`;
  const walletsFolder = path.join(folder, "wallets");
  mkdirSync(walletsFolder, { recursive: true });
  const node = await startNode(path.join(folder, "chain"));
  const names = Object.keys(COINS) as WalletName[];
  // A program each, since making and opening a wallet takes long.
  const programs = await Promise.all(
    names.map(() => startWalletProgram(walletsFolder, node.address)),
  );
  const [alice, bob, faucet] = programs.map(({ rpc }) => rpc) as [Rpc, Rpc, Rpc];
  const wallets = await Promise.all(
    programs.map(({ rpc }, index) => createWallet(rpc, names[index]!)),
  );
  const [aliceWallet, bobWallet, faucetWallet] = wallets as [
    FundedWallet,
    FundedWallet,
    FundedWallet,
  ];

  const mine = (amount_of_blocks: number, { address }: FundedWallet) =>
    node.rpc("generateblocks", { amount_of_blocks, wallet_address: address });
  for (const [index, wallet] of wallets.entries()) await mine(COINS[names[index]!], wallet);
  await mine(COINBASE_LOCK, faucetWallet);
  await Promise.all(programs.map(({ rpc }) => rpc("refresh")));
  // Some history.
  await pay(alice, bobWallet.address, 12_500_000_000_000n);
  await pay(bob, aliceWallet.address, 3_000_000_000_000n);
  await mine(PAYMENT_LOCK, faucetWallet);
  await Promise.all(
    [alice, bob, faucet].map(async (rpc) => {
      await rpc("refresh");
      await rpc("close_wallet");
    }),
  );
  await Promise.all([...programs, node].map(({ stop }) => stop()));

  const known = Object.fromEntries(wallets.map((wallet, index) => [names[index]!, wallet]));
  writeFileSync(path.join(folder, "wallets.json"), JSON.stringify(known));
  renameSync(folder, READY);
}

/** Answers the payment's id. */
export async function pay(wallet: Rpc, address: string, amountAtomic: bigint): Promise<string> {
  const { tx_hash } = await wallet<{ tx_hash: string }>("transfer", {
    destinations: [{ address, amount: String(amountAtomic) }],
  });
  await wallet("store");
  return tx_hash;
}

async function createWallet(rpc: Rpc, filename: string): Promise<FundedWallet> {
  await rpc("create_wallet", { filename, password: PASSWORD, language: "English" });
  const { address } = await rpc<{ address: string }>("get_address");
  const { key } = await rpc<{ key: string }>("query_key", { key_type: "mnemonic" });
  return { address, seed: key };
}
