// Creates a Monero wallet without opening it on a page. This needs the wallet program, which may have to be
// started first, and which holds the wallet afterwards.
import { createLogger } from "../logger.js";
import { currentChain } from "../page/current-chain.js";
import type { NewSeed } from "../seed/seed-backup.js";
import { splitSeed } from "../seed/split-seed.js";

interface NamedWallet {
  name: string;
  password: string;
}

const log = createLogger("wizard");

export const isNameTaken = (error: unknown) => /already exists/i.test((error as Error).message);

export function createMoneroMaker(signal: AbortSignal) {
  let starting: Promise<void> | null = null;
  /** The program wasn't running before, as far as is known. */
  let isProgramOwn = false;
  let mayHoldWallet = false;
  /** Names that were free, and whose wallets may exist although creating them failed. */
  const unsure = new Set<string>();

  /** Also callable during a start, which it then waits for. */
  function start(): Promise<void> {
    starting ??= startProgram().finally(() => (starting = null));
    return starting;
  }

  async function startProgram(): Promise<void> {
    await zano.loadNetwork("monero");
    signal.throwIfAborted();
    const wasOwn = isProgramOwn;
    isProgramOwn = true;
    const answer = await monero.start();
    if (!answer.ok) throw new Error("Unable to start monero-wallet-rpc");
    isProgramOwn = wasOwn || !answer.reusedExisting;
  }

  async function create({ name, password }: NamedWallet): Promise<{ walletFile: string }> {
    const wallet = { filename: name, password };
    const left = unsure.has(name) && (await monero.openWallet(wallet).catch(() => null));
    if (left) return left;
    const isFree = (await monero.listWallets()).every((known) => known.name !== name);
    signal.throwIfAborted();
    try {
      return await monero.createWallet(wallet);
    } catch (error) {
      if (isFree && !isNameTaken(error)) unsure.add(name);
      throw error;
    }
  }

  async function make(wallet: NamedWallet): Promise<{ walletFile: string }> {
    const askedAt = performance.now();
    await start();
    signal.throwIfAborted();
    const startedAt = performance.now();
    mayHoldWallet = true;
    const { walletFile } = await create(wallet);
    signal.throwIfAborted();
    const createdAt = performance.now();
    await monero.closeWallet().catch(() => {});
    mayHoldWallet = false;
    const steps = [startedAt - askedAt, createdAt - startedAt, performance.now() - createdAt];
    const [started, created, closed] = steps.map(Math.round);
    log.info(`monero: start ${started}ms · create ${created}ms · close ${closed}ms`);
    return { walletFile };
  }

  async function readSeed(wallet: { walletFile: string; password: string }): Promise<NewSeed> {
    await start();
    signal.throwIfAborted();
    mayHoldWallet = true;
    try {
      await monero.openWallet(wallet);
      signal.throwIfAborted();
      await zano.sessionVerify(wallet);
      const { seed, restoreHeight } = await monero.showSeed();
      return { words: splitSeed(seed), restoreHeight };
    } finally {
      // Once the run has ended, the program may hold another wallet.
      if (!signal.aborted) {
        await monero.closeWallet().catch(() => {});
        mayHoldWallet = false;
      }
    }
  }

  /**
   * Leaves the program as it was found. Its request is sent at once, to come before whatever the user opens next.
   */
  async function end(): Promise<void> {
    // Monero's own page keeps the program for the next unlock.
    const isUnneeded = isProgramOwn && currentChain() !== "monero";
    if (isUnneeded) await monero.stop().catch(() => {});
    else if (mayHoldWallet) await monero.closeWallet().catch(() => {});
  }

  return {
    /** Starts the program ahead of time. A failure is reported to the call that needs the program. */
    prepare: () => void start().catch(() => {}),
    make,
    /** Returns the seed of a wallet that was created before. */
    readSeed,
    end,
  };
}
