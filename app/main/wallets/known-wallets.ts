// The receive address of every wallet that the user has created or unlocked, so that forms can offer the
// user's own wallets. They are stored in the unencrypted configuration, and only while the user's setting
// allows it.
import path from "node:path";
import { type Chain, isChain } from "../../contract/networks.js";
import type { KnownWalletAddress } from "../../contract/records/configuration.js";
import type { MemberTarget } from "../../contract/records/groups.js";
import { getConfig, setConfig } from "../config/config.js";
import { walletIdentity, walletNameOf } from "../wallet-path.js";

const MAX_ENTRIES = 20;

/** Those of this run, whatever the setting says. Nothing else reads them. */
const addressesOfRun = new Set<string>();

export function captureEnabled(): boolean {
  return getConfig().rememberWalletAddresses !== false;
}

export function isOwnAddress({ chain, address }: { chain: Chain; address: string }): boolean {
  return addressesOfRun.has(`${chain}:${address}`);
}

/** Remembers the receive address of a wallet that has just been created or opened. Never throws. */
export function recordKnownWalletAddress(wallet: {
  chain: string;
  walletFile: string;
  address: string;
  name?: string;
}): void {
  try {
    const chain = wallet.chain.trim();
    const address = wallet.address.trim();
    const file = wallet.walletFile.trim();
    if (!isChain(chain) || !address || !file) return;
    addressesOfRun.add(`${chain}:${address}`);
    if (!captureEnabled()) return;

    const walletFile = path.resolve(file);
    const name = wallet.name?.trim() || walletNameOf({ chain, walletFile });
    const entry = { chain, name, address, walletFile, updatedAt: Date.now() };
    const entries = savedEntries();
    const identity = walletIdentity(entry);
    const known = entries.find((other) => walletIdentity(other) === identity);
    if (known?.address === address && known.name === name) return;

    const others = entries.filter((other) => walletIdentity(other) !== identity);
    setConfig({ knownWalletAddresses: [entry, ...others].slice(0, MAX_ENTRIES) });
  } catch {
    // A wallet opens whether or not its address can be remembered.
  }
}

/**
 * Called for a new wallet, whose address may not be recorded yet: a deleted one may have had the same name, and nobody
 * could spend what is sent to its address. Never throws.
 */
export function forgetKnownWalletAddress(wallet: MemberTarget): void {
  try {
    const entries = savedEntries();
    const identity = walletIdentity(wallet);
    const others = entries.filter((other) => walletIdentity(other) !== identity);
    if (others.length < entries.length) setConfig({ knownWalletAddresses: others });
  } catch (error) {
    console.warn("[wallets] an earlier wallet's address stays:", (error as Error).message);
  }
}

/** Newest first; nothing while the setting is off. */
export function listKnownWalletAddresses(): KnownWalletAddress[] {
  if (!captureEnabled()) return [];
  return savedEntries()
    .map(({ chain, name, address, walletFile, updatedAt }) => ({
      chain,
      name: name || walletNameOf({ chain, walletFile }),
      address,
      walletFile,
      updatedAt: Number(updatedAt) || 0,
    }))
    .sort((a, b) => b.updatedAt - a.updatedAt);
}

function savedEntries(): KnownWalletAddress[] {
  const saved: unknown = getConfig().knownWalletAddresses;
  return Array.isArray(saved) ? saved.filter(isEntry) : [];
}

function isEntry(value: unknown): value is KnownWalletAddress {
  const { chain, address, walletFile } = (value ?? {}) as Partial<KnownWalletAddress>;
  return (
    isChain(chain) &&
    [address, walletFile].every((text) => typeof text === "string" && text.trim() !== "")
  );
}
