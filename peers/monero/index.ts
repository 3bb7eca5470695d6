// A private Monero network: the real node on a chain of its own, a public endpoint in front of it that
// misbehaves on demand, and funded wallets.
import { cpSync, mkdirSync } from "node:fs";
import path from "node:path";
import { temporaryFolder } from "../../test/support/temporary-folder.js";
import { REAL_WALLET_PROGRAM } from "./behaviour.js";
import { startEndpoint } from "./endpoint.js";
import { startNode, startWalletProgram } from "./programs.js";
import { NOBODY, PASSWORD, provideReadyChain, type WalletName, WALLETS } from "./ready-chain.js";

export type * from "./behaviour.js";
export { moneroIsMissing } from "./programs.js";

interface MoneroOptions {
  /** A block comes by itself this often. */
  blockMs?: number;
}

export type MoneroNetwork = Awaited<ReturnType<typeof startMonero>>;

export async function startMonero({ blockMs }: MoneroOptions = {}) {
  const readyChain = await provideReadyChain();
  const folder = temporaryFolder();
  const copyReadyWallet = (name: WalletName, file: string) => {
    mkdirSync(path.dirname(file), { recursive: true });
    for (const ending of ["", ".keys"])
      cpSync(path.join(readyChain, "wallets", name + ending), file + ending);
  };
  cpSync(path.join(readyChain, "chain"), path.join(folder, "chain"), { recursive: true });
  const node = await startNode(path.join(folder, "chain"));
  const ends = [node.stop];

  const other = once(async () => {
    const otherNode = await startNode(path.join(folder, "other"), "mainnet");
    ends.push(otherNode.stop);
    return otherNode.address;
  });
  const endpoint = await startEndpoint({ own: node.address, other });

  async function openWalletProgram(inFolder: string) {
    const program = await startWalletProgram(inFolder, node.address);
    ends.push(program.stop);
    return program;
  }

  /** Adds blocks, of which the first takes what waits. The coins go to `address`. */
  async function mine(count = 1, address = NOBODY): Promise<void> {
    await node.rpc("generateblocks", { amount_of_blocks: count, wallet_address: address });
  }
  // A block may be under way when the node is stopped.
  const timer = blockMs ? setInterval(() => void mine().catch(() => {}), blockMs) : undefined;

  return {
    /** What the application knows as its node. */
    endpoint,
    /** Asks the node itself, whatever the endpoint does. */
    rpc: node.rpc,
    mine,
    /** Puts a wallet with spendable coins and a little history where the application finds it. */
    addWallet(name: WalletName, file: string) {
      copyReadyWallet(name, file);
      return { file, password: PASSWORD, ...WALLETS[name] };
    },
    /** The real wallet program for the wallet files of a folder. */
    openWalletProgram,
    /** What the application's configuration needs to find all this. */
    settings: {
      daemonAddress: endpoint.address,
      autoSelectNode: false,
    },
    /** What the application starts its wallet program with, for wallets in a folder of the test's. */
    launchIn: (walletDir: string, walletRpcExePath = REAL_WALLET_PROGRAM) => ({
      daemonAddress: endpoint.address,
      rpcBindIp: "127.0.0.1",
      walletDir,
      walletRpcExePath,
    }),
    async stop(): Promise<void> {
      clearInterval(timer);
      await endpoint.close();
      await Promise.all(ends.map((end) => end()));
    },
  };
}

/** The work is done when it is first asked for. */
function once<T>(work: () => Promise<T>): () => Promise<T> {
  let result: Promise<T> | undefined;
  return () => (result ??= work());
}
