// An Ethereum network: a real node with the contracts that a wallet uses, several public endpoints in front
// of it, and the services around them.
import type { EthereumNetwork } from "../../app/contract/records/ethereum.js";
import { addressesFromMnemonic } from "../../app/main/ethereum/keys.js";
import type { EthereumWalletPayload } from "../../app/main/ethereum/model.js";
import { saveWallet } from "../../app/main/ethereum/store.js";
import { generateMnemonic } from "../../app/main/wallets/recovery-phrase.js";
import { readCode } from "./contract-code.js";
import { startEndpoint } from "./endpoint.js";
import { createIndexer, type TokenInfo } from "./history.js";
import { startNode } from "./node.js";
import { startServices } from "./services.js";

export type * from "./behaviour.js";
export type { TokenInfo } from "./history.js";

interface EthereumOptions {
  network?: EthereumNetwork;
  /** How many public endpoints there are. */
  endpoints?: number;
  /** How often a block is mined without being asked for. */
  blockMs?: number;
}

export interface NewWalletOptions {
  phrase?: string;
  /** How many accounts the wallet has. */
  accounts?: number;
}

const CHAIN_IDS: Record<EthereumNetwork, number> = { mainnet: 1, sepolia: 11155111 };
const MULTICALL3 = "0xcA11bde05977b3631167028862bE2a173976CA11";
const ENS_UNIVERSAL_RESOLVER = "0xeEeEEEeE14D718C2B47D9923Deab1335E144EeEe";
/** The tokens that wallets have built in, at their main network addresses. */
const TOKENS: Record<"USDT" | "USDC" | "DAI", TokenInfo> = {
  USDT: {
    address: "0xdAC17F958D2ee523a2206206994597C13D831ec7",
    symbol: "USDT",
    name: "Tether USD",
    decimals: 6,
    needsZeroReset: true,
  },
  USDC: {
    address: "0xA0b86991c6218b36c1d19D4a2e9Eb0cE3606eB48",
    symbol: "USDC",
    name: "USD Coin",
    decimals: 6,
  },
  DAI: {
    address: "0x6B175474E89094C44Da98b954EedeAC495271d0F",
    symbol: "DAI",
    name: "Dai Stablecoin",
    decimals: 18,
  },
};
/** The storage slots of `needsZeroReset` and `refusesTransfers` in `Token.sol`. */
const NEEDS_ZERO_RESET_SLOT = 6;
const REFUSES_TRANSFERS_SLOT = 7;
/** Needs no key: this node lets anyone spend from any address. */
const FAUCET = `0x${"fa".repeat(20)}`;
const FAUCET_WEI = 10n ** 30n;
const BASE_FEE_WEI = 10n ** 9n;

interface PooledPayment {
  hash: string;
  from: string;
  to: string;
  input: string;
  value: string;
  nonce: string;
  gas: string;
  maxFeePerGas: string;
  maxPriorityFeePerGas: string;
}
/** By sender and nonce. */
type PooledPayments = Record<string, Record<string, PooledPayment>>;

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();
const hex = (value: number | bigint) => `0x${value.toString(16)}`;
const word = (value: number | bigint | string) => BigInt(value).toString(16).padStart(64, "0");

export async function startEthereum({
  network = "mainnet",
  endpoints: endpointCount = 1,
  blockMs,
}: EthereumOptions = {}) {
  const chainId = CHAIN_IDS[network];
  const node = await startNode([
    "--no-mining",
    "--auto-impersonate",
    "--chain-id",
    String(chainId),
  ]);
  const { rpc } = node;
  const tokens: TokenInfo[] = [];

  /** Adds blocks. The first one confirms the pending payments. */
  async function mine(count = 1): Promise<void> {
    await rpc("anvil_mine", hex(count));
    // The fee would fall with every empty block.
    await rpc("anvil_setNextBlockBaseFeePerGas", hex(BASE_FEE_WEI));
  }

  /** Deploys a token that anyone may mint. */
  async function addToken(token: TokenInfo): Promise<TokenInfo> {
    const { address, name, symbol, decimals } = token;
    const fields = [shortText(name), shortText(symbol), word(decimals)];
    await rpc("anvil_setCode", address, readCode("Token"));
    for (const [slot, value] of fields.entries())
      await rpc("anvil_setStorageAt", address, hex(slot), `0x${value}`);
    if (token.needsZeroReset)
      await rpc("anvil_setStorageAt", address, hex(NEEDS_ZERO_RESET_SLOT), `0x${word(1)}`);
    tokens.push(token);
    return token;
  }

  /** Makes a payment without its owner's signature. Returns its hash. */
  const send = (from: string, to: string, valueWei: bigint, data = "0x"): Promise<string> =>
    rpc("eth_sendTransaction", { from, to, value: hex(valueWei), data });

  /** The signed payments, ready to be broadcast a second time. */
  const signedOf = (hashes: string[]): Promise<string[]> =>
    Promise.all(hashes.map((hash) => rpc("eth_getRawTransactionByHash", hash)));

  /** Skips those that the node refuses: payments made by `send` have no signature. */
  async function broadcastAgain(signed: string[]): Promise<void> {
    for (const bytes of signed) await rpc("eth_sendRawTransaction", bytes).catch(() => {});
  }

  await rpc("anvil_setBalance", FAUCET, hex(FAUCET_WEI));
  await rpc("anvil_setCode", MULTICALL3, readCode("Multicall3"));
  await rpc("anvil_setCode", ENS_UNIVERSAL_RESOLVER, readCode("UniversalResolver"));
  for (const token of Object.values(TOKENS)) await addToken(token);
  await mine();

  const endpoints = await Promise.all(
    Array.from({ length: endpointCount }, () => startEndpoint(rpc)),
  );
  const services = await startServices({ chainId, history: createIndexer(rpc, tokens) });
  // The node may be stopped while it mines a block.
  const timer = blockMs ? setInterval(() => void mine().catch(() => {}), blockMs) : undefined;

  return {
    chainId,
    /** Asks the node directly, whatever the endpoints do. */
    rpc,
    endpoints,
    services,
    tokens: TOKENS,
    addToken,
    mine,
    send,
    /** What the application's configuration needs to find all this. */
    settings: {
      zavarPartnerProxyBase: services.url,
      ethereum: { network, rpcEndpoints: endpoints.map(({ url }) => url) },
    },
    /**
     * Pays ether, or a token, to an address from outside, unconfirmed until the next block. Returns the
     * payment's hash.
     */
    fund: (address: string, amount: bigint, token?: string): Promise<string> =>
      token
        ? send(FAUCET, token, 0n, `0x40c10f19${word(address)}${word(amount)}`)
        : send(FAUCET, address, amount),
    /** From now on the token's transfers succeed without moving anything. */
    refuseTransfers: (token: string, isRefused = true): Promise<unknown> =>
      rpc("anvil_setStorageAt", token, hex(REFUSES_TRANSFERS_SLOT), `0x${word(isRefused ? 1 : 0)}`),
    /**
     * A stranger makes the token log a transfer of zero from the address to a lookalike of one that it pays.
     * A transfer of zero needs no allowance.
     */
    poison: (address: string, lookalike: string, token: string): Promise<string> =>
      send(FAUCET, token, 0n, `0x23b872dd${word(address)}${word(lookalike)}${word(0)}`),
    /** Creates a wallet file as the application would. `addresses` are those of its accounts. */
    createWallet(
      file: string,
      password: string,
      { phrase = generateMnemonic(), accounts = 1 }: NewWalletOptions = {},
    ) {
      const indexes = Array.from({ length: accounts }, (_, index) => index);
      const addresses = addressesFromMnemonic(phrase, "", indexes);
      const [address] = addresses as [string];
      const createdAt = Date.now();
      const payload: EthereumWalletPayload = {
        version: 1,
        network,
        mnemonic: phrase,
        passphrase: "",
        address,
        accounts: addresses.map((address, index) => ({
          index,
          address,
          label: `Account ${index + 1}`,
        })),
        activeAccountIndex: 0,
        pendingTxs: [],
        createdAt,
      };
      saveWallet(file, payload, password);
      return { file, phrase, address, addresses };
    },
    /** The balance in the token, if one is given. */
    async balanceOf(address: string, token?: string): Promise<bigint> {
      const call = { to: token, data: `0x70a08231${word(address)}` };
      return BigInt(
        await (token ? rpc("eth_call", call, "latest") : rpc("eth_getBalance", address, "latest")),
      );
    },
    /**
     * Replaces a pending payment as a wallet does: "speed up" sends the same again with a higher fee, "cancel" sends
     * nothing to the account itself. Returns the new payment's hash.
     */
    async replace(hash: string, how: "speed up" | "cancel"): Promise<string> {
      const payment = await rpc<PooledPayment>("eth_getTransactionByHash", hash);
      const { from, to, input, value, nonce, gas } = payment;
      const content = how === "cancel" ? { to: from } : { to, data: input, value };
      const fees = {
        maxFeePerGas: hex(BigInt(payment.maxFeePerGas) * 2n),
        maxPriorityFeePerGas: hex(BigInt(payment.maxPriorityFeePerGas) * 2n),
      };
      return rpc("eth_sendTransaction", { from, nonce, gas, ...fees, ...content });
    },
    /** Drops a pending payment. The account's later payments stay in the pool and wait for its nonce. */
    async drop(hash: string): Promise<void> {
      const { from, nonce } = await rpc<PooledPayment>("eth_getTransactionByHash", hash);
      const { pending } = await rpc<{ pending: PooledPayments }>("txpool_content");
      const ofAccount = Object.entries(pending).find(([address]) => isSame(address, from));
      const later = Object.values(ofAccount?.[1] ?? {}).filter(
        (payment) => Number(payment.nonce) > Number(nonce),
      );
      // This node drops the later payments too.
      const signed = await signedOf(later.map((payment) => payment.hash));
      await rpc("anvil_dropTransaction", hash);
      await broadcastAgain(signed);
    },
    /** Replaces the last blocks with as many empty ones. The signed payments in them are pending again. */
    async reorganise(count: number): Promise<void> {
      const tip = Number(await rpc("eth_blockNumber"));
      const hashes: string[] = [];
      for (let height = tip - count + 1; height <= tip; height++) {
        const block = await rpc<{ transactions: string[] }>(
          "eth_getBlockByNumber",
          hex(height),
          false,
        );
        hashes.push(...block.transactions);
      }
      const signed = await signedOf(hashes);
      await rpc("anvil_reorg", count, []);
      await broadcastAgain(signed);
    },
    async stop(): Promise<void> {
      clearInterval(timer);
      await Promise.all([...endpoints.map((endpoint) => endpoint.close()), services.stop()]);
      await node.stop();
    },
  };
}

/** Encodes a text of less than 32 bytes as contracts store it. */
function shortText(text: string): string {
  const bytes = Buffer.from(text);
  return bytes.toString("hex").padEnd(62, "0") + (bytes.length * 2).toString(16).padStart(2, "0");
}
