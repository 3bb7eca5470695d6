// The passwords of the wallets that the user unlocked in this run, for the opt-in that keeps them
// unlocked across chains and for an open wallet group. Memory only: they never reach the disk or a
// log.
import { type Chain, isChain } from "../../contract/networks.js";
import type { VaultCacheAnswer, VaultTakeResult } from "../../contract/records/application.js";
import { NO_PASSWORD } from "../../contract/typed-password.js";
import { walletIdentity } from "../wallet-path.js";

/** The limit for every wallet password. */
const MAX_PASSWORD_LENGTH = 1024;

interface VaultEntry {
  password: string;
  /** The user typed it in this run; only such a password is ever offered to another wallet. */
  typed: boolean;
}

export interface VaultTarget {
  chain: Chain;
  walletFile: string;
}

export interface VaultChecks {
  isEnabled(): boolean;
  /** Whether a wallet without an entry may be offered the password typed last. */
  isFallbackEnabled(): boolean;
  isWalletAllowed(chain: Chain, walletFile: string): boolean;
}

export const { configure, cache, take, evict, clear, size } = createSessionVault();

export function createSessionVault({
  platform = process.platform,
  ...given
}: Partial<VaultChecks> & { platform?: NodeJS.Platform } = {}) {
  let checks: VaultChecks = {
    isEnabled: () => false,
    isFallbackEnabled: () => checks.isEnabled(),
    isWalletAllowed: () => true,
    ...given,
  };
  /** Ordered by when they were last stored. */
  const entries = new Map<string, VaultEntry>();
  /** Wallets that the fallback has failed for. */
  const blocked = new Set<string>();

  function keyOf({ chain, walletFile }: VaultTarget): string | null {
    if (!isChain(chain) || typeof walletFile !== "string" || !walletFile.trim()) return null;
    return walletIdentity({ chain, walletFile }, platform);
  }

  /** Switching the feature off empties the vault at its next use. */
  function isOpen(): boolean {
    if (holds(() => checks.isEnabled())) return true;
    clear();
    return false;
  }

  function isAllowed({ chain, walletFile }: VaultTarget): boolean {
    return holds(() => checks.isWalletAllowed(chain, walletFile));
  }

  function configure(changed: Partial<VaultChecks>): void {
    checks = { ...checks, ...changed };
  }

  function cache({
    password,
    typed = false,
    ...target
  }: VaultTarget & { password: string; typed?: boolean }): VaultCacheAnswer {
    if (!isOpen()) return { ok: false, reason: "disabled" };
    const key = keyOf(target);
    if (key === null) return { ok: false, reason: "bad-target" };
    if (!isAllowed(target)) return { ok: false, reason: "out-of-scope" };
    if (typeof password !== "string" || !password || password.length > MAX_PASSWORD_LENGTH) {
      return { ok: false, reason: "bad-password" };
    }
    // A silent unlock echoes the vault's own password back as typed, and a group's update echoes a
    // typed one back as not typed: neither says anything new about where it came from.
    const known = entries.get(key);
    const isNew = known?.password !== password;
    const isTyped = isNew ? typed === true && password !== NO_PASSWORD : known.typed;
    entries.delete(key);
    entries.set(key, { password, typed: isTyped });
    if (isTyped) blocked.clear();
    return { ok: true };
  }

  function take(target: VaultTarget): VaultTakeResult {
    if (!isOpen()) return { ok: false, reason: "disabled" };
    const key = keyOf(target);
    if (key === null) return { ok: false, reason: "bad-target" };
    if (!isAllowed(target)) {
      entries.delete(key);
      return { ok: false, reason: "out-of-scope" };
    }
    const own = entries.get(key);
    if (own) return { ok: true, password: own.password, exact: true };
    if (!holds(() => checks.isFallbackEnabled())) return { ok: false, reason: "fallback-disabled" };
    if (blocked.has(key)) return { ok: false, reason: "no-entry" };
    const lastTyped = [...entries.values()].findLast((entry) => entry.typed);
    if (!lastTyped) return { ok: false, reason: "empty" };
    return { ok: true, password: lastTyped.password, exact: false };
  }

  /** Call it when a password from the vault has failed: removes it, and offers no other until the user types one. */
  function evict(target: VaultTarget): { ok: true } {
    const key = keyOf(target);
    if (key !== null) {
      entries.delete(key);
      blocked.add(key);
    }
    return { ok: true };
  }

  function clear(): { ok: true } {
    entries.clear();
    blocked.clear();
    return { ok: true };
  }

  function size(): number {
    return entries.size;
  }

  return { configure, cache, take, evict, clear, size };
}

/** Only `true` counts as a yes; an error is a no. */
function holds(check: () => boolean): boolean {
  try {
    return check() === true;
  } catch {
    return false;
  }
}
