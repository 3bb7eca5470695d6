// A small simulated Zano network for tests and the sandbox: its nodes, and wallets that the stand-in for
// Zano's wallet program opens.
import { existsSync, mkdirSync } from "node:fs";
import path from "node:path";
import { ZANO_ASSET_IDS } from "../app/contract/build-settings.js";
import {
  buildSimplewallet,
  copyAsViewOnly,
  createWalletFile,
  type CreatedWallet,
} from "./simplewallet/index.js";
import { readProposal, toTransaction } from "./simplewallet/swap-proposal.js";
import { startControl } from "./zano-control.js";
import {
  createChain,
  newHash,
  NO_ASSET,
  nowInSeconds,
  startZanoNode,
  ZANO_ASSET_ID,
  type AssetDescriptor,
  type NodeTrouble,
  type WalletBehaviour,
} from "./zano-node/index.js";

export type { CreatedWallet, NodeTrouble, WalletBehaviour };

export interface NetworkAsset {
  id: string;
  ticker: string;
  fullName: string;
  decimals: number;
  /** On the list that wallet programs fetch unless told otherwise. */
  isListed?: boolean;
}

export interface ZanoNetworkOptions {
  /** The assets besides ZANO. */
  assets?: NetworkAsset[];
  /** How many times as fast as the real programs everything runs. */
  speed?: number;
  /** The build of Zano's programs; those before 600 follow the abandoned chain. */
  build?: number;
  /** How often a block is mined without being asked for. */
  blockMs?: number;
}

const FIRST_BLOCKS = 1000;
const SUPPLY = 10n ** 18n;
const DEFAULT_ASSETS: NetworkAsset[] = [
  { id: ZANO_ASSET_IDS.qUSD, ticker: "qUSD", fullName: "Q Dollar", decimals: 4 },
  {
    id: ZANO_ASSET_IDS.BTCX,
    ticker: "BTCX",
    fullName: "Wrapped Bitcoin",
    decimals: 8,
    isListed: true,
  },
];

export type ZanoNetwork = Awaited<ReturnType<typeof startZanoNetwork>>;

export async function startZanoNetwork({
  assets = DEFAULT_ASSETS,
  speed = 1,
  build = 603,
  blockMs,
}: ZanoNetworkOptions = {}) {
  const program = await buildSimplewallet();
  const chain = createChain(
    new Map(assets.map((asset) => [asset.id, describeAsset(asset)])),
    FIRST_BLOCKS,
  );
  const listed = assets.filter((asset) => asset.isListed);
  const control = await startControl(
    Object.fromEntries(listed.map((asset) => [asset.id, describeAsset(asset)])),
  );
  const startNode = () => startZanoNode({ chain, hardForks: build < 600 ? 7 : 8 });
  const node = await startNode();
  const nodes = [node];
  const timer = blockMs ? setInterval(() => chain.mine(), blockMs) : undefined;

  return {
    nodeAddress: node.address,
    /** The stand-in for `simplewallet`. */
    program,
    /** Belongs in the program's environment, and so in that of the application which starts it. */
    env: {
      ZANO_STAND_IN_SPEED: String(speed),
      ZANO_STAND_IN_BUILD: String(build),
      ZANO_STAND_IN_CONTROL: control.url,
    },
    assets,
    /** Creates the wallet file directly, without running the program. */
    createWallet(file: string, password: string): CreatedWallet {
      if (existsSync(file)) throw new Error(`${file} exists`);
      mkdirSync(path.dirname(file), { recursive: true });
      return createWalletFile(file, password);
    },
    copyAsViewOnly,
    /** Pays an address with new coins. The payment is pending until the next block and spendable after ten. */
    fund(address: string, amount: bigint, assetId = ZANO_ASSET_ID, comment = ""): string {
      const hash = newHash();
      const outputs = [{ address, assetId, amount, paymentId: "" }];
      const details = { fee: 10n ** 10n, comment, timestamp: nowInSeconds() };
      chain.submit({ hash, kind: "payment", inputs: [], outputs, ...details });
      return hash;
    },
    /** Registers an alias as a stranger would: anybody can, for any address. */
    nameAddress(address: string, alias: string): void {
      const details = { fee: 10n ** 10n, comment: "", timestamp: nowInSeconds() };
      const entry = { alias, address, comment: "" };
      chain.submit({
        hash: newHash(),
        kind: "alias",
        inputs: [],
        outputs: [],
        ...details,
        alias: entry,
      });
    },
    /** Accepts a swap as the other side would. Returns the transaction's hash, or null when a coin is spent. */
    completeSwap(rawProposalHex: string): string | null {
      const transaction = toTransaction(readProposal(rawProposalHex));
      return chain.submit(transaction) ? transaction.hash : null;
    },
    /** The payments to an address, including pending ones. For an integrated address, ask by its standard address. */
    paymentsTo(address: string) {
      const mined = chain.blocks(FIRST_BLOCKS).flatMap((block) => block.transactions);
      return [...mined, ...chain.pending()].flatMap(({ hash, outputs }) =>
        outputs.filter((output) => output.address === address).map((output) => ({ hash, output })),
      );
    },
    mine: chain.mine,
    replaceBlocks: chain.replaceBlocks,
    dropPending: chain.dropPending,
    setFrozen: chain.setFrozen,
    height: chain.height,
    newestBlock: () => chain.blocks(-1)[0]!.id,
    /** How the program that opens this wallet misbehaves from now on. By default it doesn't. */
    misbehave: (address: string, behaviour: WalletBehaviour = {}) =>
      control.setBehaviour(address, behaviour),
    /** What is wrong with the first node from now on. By default nothing is. */
    troubleNode: (trouble?: NodeTrouble) => node.setTrouble(trouble),
    /** The first node claims that every alias leads to this address, and that every address has this alias. */
    forgeAlias(alias: string, address: string): void {
      const details = { alias, address, comment: "", tracking_key: "" };
      node.setLies({
        get_alias_details: () => ({ alias_details: details, status: "OK" }),
        get_alias_by_address: () => ({ alias_info_list: [details], status: "OK" }),
      });
    },
    /** Starts another node of the same network, and returns its address. */
    async addNode(): Promise<string> {
      const added = await startNode();
      nodes.push(added);
      return added.address;
    },
    /** Stops the nodes and every wallet program that still runs on them. */
    async stop(): Promise<void> {
      clearInterval(timer);
      await Promise.all([control, ...nodes].map((each) => each.stop()));
    },
  };
}

function describeAsset({ ticker, fullName, decimals }: NetworkAsset): AssetDescriptor {
  return {
    ...NO_ASSET,
    ticker,
    full_name: fullName,
    decimal_point: decimals,
    current_supply: SUPPLY,
    total_max_supply: SUPPLY,
  };
}
