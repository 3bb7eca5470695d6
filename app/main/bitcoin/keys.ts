// Derives keys and addresses from the recovery phrase. Callers that get a seed, a private key or a node that
// holds one must wipe it after use and never log it.
import { createHmac } from "node:crypto";
import { HARDENED_OFFSET, HDKey } from "@scure/bip32";
import { Address, NETWORK, OutScript, TEST_NETWORK } from "@scure/btc-signer";
import { hash160 } from "@scure/btc-signer/utils.js";
import type { AddressCheck, BitcoinNetwork } from "../../contract/records/bitcoin.js";
import {
  deriveSeed,
  findLengthFault,
  findWordsFault,
  normalizeMnemonic,
} from "../wallets/recovery-phrase.js";
import { childKeysOf } from "./child-keys.js";
import type { AddressInfo, ChainIndex, Purpose } from "./model.js";

type AddressParameters = typeof NETWORK;

/** The test networks share one address format. */
const NETWORKS: Readonly<Record<BitcoinNetwork, AddressParameters>> = {
  mainnet: NETWORK,
  testnet: TEST_NETWORK,
  testnet4: TEST_NETWORK,
  signet: TEST_NETWORK,
};

/** In the order in which a restored wallet is searched. */
export const PURPOSES: readonly Purpose[] = [84, 49, 44];

/** New wallets receive here, and every wallet gets its change here. */
export const DEFAULT_PURPOSE = 84;

type ElectrumSeedType = "standard" | "segwit" | "2fa" | "2fa-segwit";

export type MnemonicClass =
  | { kind: "bip39" }
  | { kind: "electrum"; electrumType: ElectrumSeedType; reason: string }
  | { kind: "invalid"; reason: string };

/** What the hash of an Electrum seed begins with. */
const ELECTRUM_SEED_VERSIONS: readonly [prefix: string, type: ElectrumSeedType][] = [
  ["01", "standard"],
  ["100", "segwit"],
  ["101", "2fa"],
  ["102", "2fa-segwit"],
];

/** Cached, since deriving the chain again would be half the work for each of thousands of addresses. */
const chainKeys = new WeakMap<HDKey, Partial<Record<ChainIndex, (index: number) => Uint8Array>>>();

/** Throws for an unknown name, since it may come from a file. */
export function getNetwork(networkName: string): AddressParameters {
  if (isNetworkName(networkName)) return NETWORKS[networkName];
  throw new Error(unknownNetwork(networkName));
}

/** The number of the network's coin in derivation paths (SLIP-44). */
function coinTypeFor(networkName: string): 0 | 1 {
  return getNetwork(networkName) === NETWORK ? 0 : 1;
}

export function classifyMnemonic(phrase: string | null | undefined): MnemonicClass {
  const words = normalizeMnemonic(phrase);
  const lengthFault = findLengthFault(words);
  if (lengthFault) return { kind: "invalid", reason: lengthFault };
  const wordsFault = findWordsFault(words);
  // A phrase can be valid in both formats, and then it is far more likely to be BIP39.
  if (!wordsFault) return { kind: "bip39" };
  const electrumType = electrumSeedType(words);
  if (!electrumType) return { kind: "invalid", reason: wordsFault };
  const reason =
    "This looks like an Electrum seed, which is not a BIP39 recovery phrase. Electrum seeds are not " +
    "supported — restore it in Electrum, or use a BIP39 phrase.";
  return { kind: "electrum", electrumType, reason };
}

/** Returns the normalized phrase. */
export function assertBip39Mnemonic(phrase: string | null | undefined): string {
  const found = classifyMnemonic(phrase);
  if (found.kind !== "bip39") throw new Error(found.reason);
  return normalizeMnemonic(phrase);
}

export function mnemonicToSeed(phrase: string, passphrase = ""): Uint8Array {
  return deriveSeed(assertBip39Mnemonic(phrase), passphrase);
}

export function rootFromSeed(seed: Uint8Array): HDKey {
  return HDKey.fromMasterSeed(seed);
}

export function accountPath(purpose: Purpose, networkName: string, account = 0): string {
  if (!PURPOSES.includes(purpose)) throw new Error(unsupportedPurpose(purpose));
  if (!isPathIndex(account)) throw new Error("Bad account index");
  return `m/${purpose}'/${coinTypeFor(networkName)}'/${account}'`;
}

export function deriveAccount(
  root: HDKey,
  purpose: Purpose,
  networkName: string,
  account = 0,
): HDKey {
  return root.derive(accountPath(purpose, networkName, account));
}

export function addressAt(
  accountNode: HDKey,
  purpose: Purpose,
  networkName: string,
  chain: ChainIndex,
  index: number,
): AddressInfo {
  if (chain !== 0 && chain !== 1) throw new Error("Chain must be 0 (receive) or 1 (change)");
  if (!isPathIndex(index)) throw new Error("Bad address index");
  const network = getNetwork(networkName);
  const publicKey = chainKeysOf(accountNode, chain)(index);
  const { output, redeemScript } = outputFor(purpose, hash160(publicKey));
  return {
    address: Address(network).encode(output),
    publicKey,
    path: `${chain}/${index}`,
    script: OutScript.encode(output),
    redeemScript,
  };
}

export function privateKeyAt(accountNode: HDKey, chain: ChainIndex, index: number): Uint8Array {
  const chainNode = accountNode.deriveChild(chain);
  const node = chainNode.deriveChild(index);
  const { privateKey } = node;
  chainNode.wipePrivateData();
  node.wipePrivateData();
  if (!privateKey) throw new Error("Account node is not private");
  return privateKey;
}

export function validateAddress(
  address: string | null | undefined,
  networkName: string,
): AddressCheck {
  const text = String(address ?? "").trim();
  if (!text) return { ok: false, reason: "Address is empty" };
  if (/[\0-\x20\x7f]/.test(text)) {
    return { ok: false, reason: "Address contains whitespace or control characters" };
  }
  if (!isNetworkName(networkName)) return { ok: false, reason: unknownNetwork(networkName) };

  const network = NETWORKS[networkName];
  const decoded = decodeAddress(text, network);
  if (decoded) return { ok: true, type: decoded.type };
  const isMainnet = network === NETWORK;
  if (!decodeAddress(text, isMainnet ? TEST_NETWORK : NETWORK)) {
    return { ok: false, reason: "Not a valid Bitcoin address" };
  }
  const reason = isMainnet
    ? "This is a test-network address, not a mainnet Bitcoin address"
    : "This is a mainnet address, not a test-network address";
  return { ok: false, reason };
}

/** Returns the output script that pays an address. Throws for one that `validateAddress` refuses. */
export function addressToScript(address: string, networkName: string): Uint8Array {
  const decoded = decodeAddress(address.trim(), getNetwork(networkName));
  if (!decoded) throw new Error("Not a valid Bitcoin address");
  return OutScript.encode(decoded);
}

/** Returns "" for a script that has no address. */
export function scriptToAddress(script: Uint8Array, networkName: string): string {
  try {
    return Address(getNetwork(networkName)).encode(OutScript.decode(script));
  } catch {
    return "";
  }
}

function electrumSeedType(words: string): ElectrumSeedType | null {
  const digest = createHmac("sha512", "Seed version").update(words).digest("hex");
  return ELECTRUM_SEED_VERSIONS.find(([prefix]) => digest.startsWith(prefix))?.[1] ?? null;
}

function isNetworkName(name: string): name is BitcoinNetwork {
  return Object.hasOwn(NETWORKS, name);
}

function unknownNetwork(name: string): string {
  return `Unknown Bitcoin network: ${name}`;
}

/** Indexes from 2^31 on are hardened and lead to other keys. */
function isPathIndex(value: number): boolean {
  return Number.isInteger(value) && value >= 0 && value < HARDENED_OFFSET;
}

/** Keeps no private keys, since they would outlive those of the account. */
function chainKeysOf(accountNode: HDKey, chain: ChainIndex): (index: number) => Uint8Array {
  const known = chainKeys.get(accountNode) ?? {};
  chainKeys.set(accountNode, known);
  return (known[chain] ??= childKeysOf(accountNode.deriveChild(chain).wipePrivateData()));
}

/** Starts from the key's hash. The library's own payments would first check the key, which takes time. */
function outputFor(purpose: Purpose, hash: Uint8Array) {
  switch (purpose) {
    case 84:
      return { output: { type: "wpkh", hash } as const, redeemScript: null };
    case 49: {
      const redeemScript = OutScript.encode({ type: "wpkh", hash });
      return { output: { type: "sh", hash: hash160(redeemScript) } as const, redeemScript };
    }
    case 44:
      return { output: { type: "pkh", hash } as const, redeemScript: null };
    default:
      throw new Error(unsupportedPurpose(purpose));
  }
}

function unsupportedPurpose(purpose: unknown): string {
  return `Unsupported purpose: ${String(purpose)}`;
}

/** Null for what the wallet doesn't pay: outputs that anyone can spend, and later witness versions. */
function decodeAddress(address: string, network: AddressParameters) {
  try {
    const decoded = Address(network).decode(address);
    switch (decoded.type) {
      case "pkh":
      case "sh":
      case "wpkh":
      case "wsh":
      case "tr":
        return decoded;
      default:
        return null;
    }
  } catch {
    return null;
  }
}
