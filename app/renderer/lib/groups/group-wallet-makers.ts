// Creates the wallets of a new group from any network's page, and leaves none of them open.
import { type Chain, NETWORKS } from "../../../contract/networks.js";
import { saveConfiguration } from "../page/configuration.js";
import { toMoneroWalletName, toWalletName } from "../page/wallet-name.js";
import type { NewSeed } from "../seed/seed-backup.js";
import { splitSeed } from "../seed/split-seed.js";
import { readZanoSeed } from "../seed/zano-seed.js";
import { createMoneroMaker, isNameTaken } from "./monero-maker.js";

/** The same for every wallet of the group. */
export interface GroupWallet {
  name: string;
  password: string;
}

/** The name of the wallets if the group's name has nothing that a wallet's name can have. */
const DEFAULT_NAME = "Group Wallet";
/** The name itself, and the name with a number from 2 to 9. */
const MAX_NAMES = 9;

/** Starts nothing more once `signal` is aborted. */
export function createGroupWalletMakers(wallet: GroupWallet, signal: AbortSignal) {
  const moneroMaker = createMoneroMaker(signal);
  const phrase = (name: string) => ({ ...wallet, name, words: 12 });
  const moneroName = toMoneroWalletName(wallet.name) || DEFAULT_NAME;

  const makers: Record<Chain, () => Promise<{ walletFile: string }>> = {
    zano: () => makeZanoWallet(wallet, signal),
    monero: () => withFreeName(moneroName, signal, (name) => moneroMaker.make({ ...wallet, name })),
    bitcoin: () =>
      withFreeName(wallet.name, signal, (name) => bitcoin.generateWallet(phrase(name))),
    ethereum: () => withFreeName(wallet.name, signal, (name) => eth.generateWallet(phrase(name))),
  };

  const { password } = wallet;
  const seedReaders: Record<Chain, (walletFile: string) => Promise<NewSeed>> = {
    zano: async (walletFile) => ({ words: await readZanoSeed({ walletFile, password }) }),
    monero: (walletFile) => moneroMaker.readSeed({ walletFile, password }),
    bitcoin: async (walletFile) => ({
      words: splitSeed((await bitcoin.showSeed({ walletFile, password })).mnemonic),
    }),
    ethereum: async (walletFile) => ({
      words: splitSeed((await eth.showSeed({ walletFile, password })).mnemonic),
    }),
  };

  return {
    /** Returns the wallet's file. */
    async make(chain: Chain): Promise<string> {
      await zano.loadNetwork(chain);
      signal.throwIfAborted();
      return (await makers[chain]()).walletFile;
    },
    /** Returns the words of a wallet that was created here. */
    readSeed: (chain: Chain, walletFile: string) => seedReaders[chain](walletFile),
    /** Starts Monero's program while other wallets are being created, since that takes a second or two. */
    startMonero: moneroMaker.prepare,
    end: moneroMaker.end,
  };
}

export function walletNameFromGroupName(groupName: string): string {
  return toWalletName(groupName) || DEFAULT_NAME;
}

async function makeZanoWallet({ name, password }: GroupWallet, signal: AbortSignal) {
  const walletFile = await findZanoPath(name + NETWORKS.zano.walletFileEnding);
  signal.throwIfAborted();
  if (!walletFile) throw new Error("Couldn't resolve the Zano wallets folder.");
  await zano.walletGenerate({ walletFile, password });
  signal.throwIfAborted();
  // The other networks save this themselves.
  await saveConfiguration({ lastWalletPath: walletFile }).catch(() => {});
  return { walletFile };
}

async function findZanoPath(fileName: string): Promise<string> {
  try {
    const { walletsDir } = await zano.getPaths();
    return await zano.suggestNewWalletPath(`${walletsDir}/${fileName}`);
  } catch {
    return "";
  }
}

async function withFreeName<T>(
  name: string,
  signal: AbortSignal,
  make: (name: string) => Promise<T>,
): Promise<T> {
  for (let number = 1; ; number++) {
    try {
      return await make(number === 1 ? name : `${name} ${number}`);
    } catch (error) {
      signal.throwIfAborted();
      if (number === MAX_NAMES || !isNameTaken(error)) throw error;
    }
  }
}
