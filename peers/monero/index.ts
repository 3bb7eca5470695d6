// A private Monero network: the real node on a chain of its own, a public endpoint in front of it that
// misbehaves on demand, and funded wallets.
import { cpSync, mkdirSync } from "node:fs";
import path from "node:path";
import { temporaryFolder } from "../../test/support/temporary-folder.js";
import { startEndpoint } from "./endpoint.js";
import { REAL_WALLET_PROGRAM, startNode, startWalletProgram } from "./programs.js";
import { NOBODY, PASSWORD, provideReadyChain, type WalletName, WALLETS } from "./ready-chain.js";

export type * from "./behaviour.js";
export { moneroIsMissing } from "./programs.js";

interface MoneroOptions {
  /** How often a block is mined without being asked for. */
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
  const ends: (() => Promise<void>)[] = [];

  /** Starts a node with the chain that is ready. Its own blocks come after that. */
  async function startReadyNode(name: string) {
    const chainFolder = path.join(folder, name);
    cpSync(path.join(readyChain, "chain"), chainFolder, { recursive: true });
    const ready = await startNode(chainFolder);
    ends.push(ready.stop);
    return ready;
  }
  const node = await startReadyNode("chain");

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

  const mine = (count = 1, address = NOBODY) => node.mine(count, address);
  // The node may be stopped while it mines a block.
  const timer = blockMs ? setInterval(() => void mine().catch(() => {}), blockMs) : undefined;

  return {
    /** The node that the application connects to. */
    endpoint,
    /** Asks the node directly, whatever the endpoint does. */
    rpc: node.rpc,
    mine,
    /** Starts a node that doesn't know the others, so that it soon has other blocks than they. */
    startFalseNode: () => startReadyNode("false"),
    /** Copies a wallet with spendable coins and a short history to `file`. */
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
      walletRpcExePath: REAL_WALLET_PROGRAM,
    },
    /** The options with which the application starts its wallet program, for wallets in the test's own folder. */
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

/** Starts the work on the first call, and returns the same result on later ones. */
function once<T>(work: () => Promise<T>): () => Promise<T> {
  let result: Promise<T> | undefined;
  return () => (result ??= work());
}
