// The stablecoin's bridge on an Ethereum network: its contracts, and what its operator can read of a deposit.
import { constants, createDecipheriv, generateKeyPairSync, privateDecrypt } from "node:crypto";
import { createContract, events, parseAbi } from "micro-eth-signer/abi.js";
import { BRIDGE_VAULT_ADDRESS } from "../../app/contract/build-settings.js";
import { readCode } from "./contract-code.js";
import type { startEthereum } from "./index.js";

const ROUTER = `0x${"11".repeat(20)}`;
const EXCHANGE = `0x${"33".repeat(20)}`;
const STRANGERS_ROUTER = `0x${"44".repeat(20)}`;
const STRANGERS_VAULT = `0x${"55".repeat(20)}`;
/** Any address may set the contracts up. */
const OPERATOR = `0x${"fa".repeat(20)}`;
const KEY_BITS = 2048;
/**
 * An envelope is laid out as byte 0, which nothing here reads, a 12-byte GCM nonce in bytes 1 to
 * 12, the wrapped AES key, the encrypted text and, in the last 16 bytes, the tag.
 */
const WRAPPED_KEY_AT = 13;
/**
 * RSA output is as long as the modulus, 2048 / 8 = 256 bytes, so the encrypted text begins at 13 +
 * 256 = 269.
 */
const PAYLOAD_AT = WRAPPED_KEY_AT + KEY_BITS / 8;
const TAG_BYTES = 16;

/**
 * Covers the functions of router and vault alike, so that `change` can encode a call to either.
 */
const settings = createContract(
  parseAbi([
    "function allowSwapTarget(address target, bool allowed)",
    "function authorizeDepositor(address depositor, bool authorized)",
    "function limitPayload(uint256 bytesAtMost)",
    "function useVault(address newVault)",
  ]),
);
const { Deposited } = events(
  parseAbi([
    "event Deposited(address beneficiary, address tokenIn, uint256 amountIn, uint256 daiAmount, bytes payload)",
  ]),
);

interface DepositEvent {
  beneficiary: string;
  tokenIn: string;
  amountIn: bigint;
  daiAmount: bigint;
  payload: Uint8Array;
}

/** Puts the contracts in place, ready for deposits. */
export async function addBridge({ rpc, send, mine }: Awaited<ReturnType<typeof startEthereum>>) {
  const { publicKey, privateKey } = generateKeyPairSync("rsa", { modulusLength: KEY_BITS });

  // Mines right after sending, since the node is started without automatic mining; the transaction
  // is therefore in a block once the promise resolves. That block also confirms whatever payments
  // were pending.
  async function change(contract: string, name: string, value: unknown): Promise<void> {
    const data = Buffer.from(settings[name]!.encodeInput(value)).toString("hex");
    await send(OPERATOR, contract, 0n, `0x${data}`);
    await mine();
  }
  const allowExchange = (allowed: boolean, router = ROUTER) =>
    change(router, "allowSwapTarget", { target: EXCHANGE, allowed });
  const authorizeRouter = (authorized: boolean, router = ROUTER, vault = BRIDGE_VAULT_ADDRESS) =>
    change(vault, "authorizeDepositor", { depositor: router, authorized });

  /** Deploys a router and a vault that trust each other. */
  async function addContracts(routerContract: string, bridgeContract: string) {
    // Setting code runs no constructor, so the calls below have to supply the state. Each of them
    // mines a block of its own.
    for (const address of [routerContract, bridgeContract])
      await rpc("anvil_setCode", address, readCode("Bridge"));
    await allowExchange(true, routerContract);
    await authorizeRouter(true, routerContract, bridgeContract);
    await change(routerContract, "useVault", bridgeContract);
    return { routerContract, bridgeContract, swapTarget: EXCHANGE };
  }

  /** Decrypts a deposit's payload as the operator does. */
  function readPayload(envelope: Buffer): Record<string, unknown> {
    // Node defaults to SHA-1 for OAEP, so the hash must be named, and the sender has to use
    // SHA-256 too. The result must be 32 bytes, the key length of AES-256, or `createDecipheriv`
    // throws.
    const key = privateDecrypt(
      { key: privateKey, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: "sha256" },
      envelope.subarray(WRAPPED_KEY_AT, PAYLOAD_AT),
    );
    const decipher = createDecipheriv("aes-256-gcm", key, envelope.subarray(1, WRAPPED_KEY_AT));
    decipher.setAuthTag(envelope.subarray(-TAG_BYTES));
    const text = decipher.update(envelope.subarray(PAYLOAD_AT, -TAG_BYTES));
    // `final` checks the tag and throws on a mismatch, before anything reaches `JSON.parse`.
    return JSON.parse(Buffer.concat([text, decipher.final()]).toString()) as Record<
      string,
      unknown
    >;
  }

  await rpc("anvil_setCode", EXCHANGE, readCode("Bridge"));
  const contracts = await addContracts(ROUTER, BRIDGE_VAULT_ADDRESS);

  return {
    /** What the bridge's server tells depositors. */
    applicationData: {
      rsaPublicKey: publicKey.export({ type: "spki", format: "der" }).toString("base64"),
      ...contracts,
    },
    /** Deploys contracts that aren't the bridge's, as a compromised server would name them. */
    addStrangersContracts: () => addContracts(STRANGERS_ROUTER, STRANGERS_VAULT),
    allowExchange,
    authorizeRouter,
    /** 0 for no limit. */
    limitPayload: (bytesAtMost: bigint) =>
      change(BRIDGE_VAULT_ADDRESS, "limitPayload", bytesAtMost),
    /** The mined deposits, oldest first. */
    async deposits() {
      // Without `fromBlock` the node would search the latest block alone. Deposits through the
      // strangers' router are not found, as the filter names `ROUTER`.
      const filter = { address: ROUTER, fromBlock: "0x0" };
      const logs = await rpc<{ topics: string[]; data: string }[]>("eth_getLogs", filter);
      return logs.map(({ topics, data }) => {
        // A payload that can't be decrypted makes the whole call reject, not just its own entry.
        const { payload, ...deposit } = Deposited!.decode(topics, data) as DepositEvent;
        return { ...deposit, payload: readPayload(Buffer.from(payload)) };
      });
    },
  };
}
