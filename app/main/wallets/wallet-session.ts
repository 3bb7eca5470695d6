// What the main process knows about the password of each open wallet: one record per chain, which counts only
// once the wallet's engine has accepted the password. A fresh confirmation opens a grant on the record, and
// everything that spends money or reveals secrets requires one.
import { randomBytes, scryptSync, timingSafeEqual } from "node:crypto";
import path from "node:path";
import { type Chain, CHAINS, isChain } from "../../contract/networks.js";
import type { PasswordRefusal } from "../../contract/records/application.js";
import { NO_PASSWORD } from "../../contract/typed-password.js";
import { normalizeWalletPath } from "../wallet-path.js";

/** A period, not a single use: one confirmation may lead to several calls that need it. */
export const GRANT_TTL_MS = 60_000;

export interface OpenWallet {
  chain: Chain;
  /** The absolute path. */
  walletFile: string;
  /** Which opening of the wallet this is: for Zano, the number of the wallet program's process. */
  instance: number;
}

interface WalletSessionRecord extends OpenWallet {
  /** The normalized path, for comparing wallet files. */
  key: string;
  isPassword: PasswordCheck;
  /** The engine has shown that the password opens the wallet. */
  proven: boolean;
  /** Epoch milliseconds; 0 for no grant. */
  grantUntil: number;
}

/** Without `walletFile` it means any wallet that is open on the chain; with an unusable value, none. */
export interface SessionTarget {
  chain: Chain;
  walletFile?: unknown;
}

export interface SessionStart {
  chain: Chain;
  walletFile: unknown;
  password: unknown;
  /** Left out where the engine doesn't count its processes. */
  instance?: number;
}

export type VerifyResult = { ok: true; chain: Chain; walletFile: string } | PasswordRefusal;

type PasswordCheck = (typed: unknown) => boolean;

type LivenessCheck = (wallet: OpenWallet) => boolean;

export const {
  configure,
  begin,
  prove,
  recordPassword,
  verify,
  compareStart,
  grant,
  hasGrant,
  hasProvenPassword,
  clearGrants,
  forgetPassword,
  endAll,
  findOpenWallet,
} = createWalletSessions();

export function createWalletSessions({
  isOpen = () => true,
  now = Date.now,
  platform = process.platform,
}: { isOpen?: LivenessCheck; now?: () => number; platform?: NodeJS.Platform } = {}) {
  const records = new Map<Chain, WalletSessionRecord>();
  let ownInstances = 0;

  function fileKey(walletFile: unknown): string | null {
    if (!isText(walletFile) || !walletFile.trim()) return null;
    return normalizeWalletPath(walletFile, platform);
  }

  function isStillOpen({ chain, walletFile, instance }: OpenWallet): boolean {
    try {
      return isOpen({ chain, walletFile, instance }) === true;
    } catch {
      return false;
    }
  }

  /** Drops the record of a wallet that is no longer open, however it was closed. */
  function live(chain: Chain): WalletSessionRecord | null {
    const record = records.get(chain);
    if (!record) return null;
    if (isStillOpen(record)) return record;
    records.delete(chain);
    return null;
  }

  function provenFor(target: SessionTarget): WalletSessionRecord | null {
    const record = live(target.chain);
    if (!record?.proven) return null;
    // A caller that means a certain wallet but has no path for it must get nothing.
    if ("walletFile" in target && fileKey(target.walletFile) !== record.key) return null;
    return record;
  }

  function configure(checks: { isOpen?: LivenessCheck }): void {
    isOpen = checks.isOpen ?? isOpen;
  }

  /**
   * Records the password that a wallet is being opened with. It verifies nothing until it is proven.
   */
  function begin(start: SessionStart): { ok: true; instance: number } | { ok: false } {
    const { chain, walletFile, password } = start;
    const key = fileKey(walletFile);
    if (!isChain(chain) || key === null || !isText(password)) return { ok: false };
    const isPassword = createPasswordCheck(password);
    const instance = start.instance ?? ++ownInstances;
    clearGrants();
    records.set(chain, {
      chain,
      walletFile: path.resolve(walletFile as string),
      key,
      isPassword,
      instance,
      proven: false,
      grantUntil: 0,
    });
    return { ok: true, instance };
  }

  function prove({ chain, instance }: { chain: Chain; instance: number }): boolean {
    const record = live(chain);
    if (record?.instance !== instance) return false;
    record.proven = true;
    return true;
  }

  /** Records a password whose wallet is already open, for engines that accept or refuse it at once. */
  function recordPassword(start: SessionStart): ReturnType<typeof begin> {
    const begun = begin(start);
    if (begun.ok) prove({ chain: start.chain, instance: begun.instance });
    return begun;
  }

  /** Whether this is the password of the open wallet; opens no grant. */
  function verify({
    walletFile,
    password,
  }: {
    walletFile?: unknown;
    password?: unknown;
  }): VerifyResult {
    const key = fileKey(walletFile);
    const open = CHAINS.map((chain) => live(chain)).filter((entry) => entry !== null);
    const named = open.filter((entry) => entry.key === key);
    const match = named.findLast((entry) => entry.proven) ?? named[0];
    if (!match) {
      const isAnotherOpen = open.some((entry) => entry.proven);
      return { ok: false, reason: isAnotherOpen ? "wallet_changed" : "no_session" };
    }
    // Comparing would reveal the password given to a process that hasn't accepted it yet.
    if (!match.proven) return { ok: false, reason: "no_session", starting: true };
    try {
      if (!match.isPassword(password || NO_PASSWORD)) {
        return { ok: false, reason: isText(password) ? "wrong_password" : "empty" };
      }
    } catch (error) {
      return { ok: false, error: (error as Error).message };
    }
    return { ok: true, chain: match.chain, walletFile: match.walletFile };
  }

  /**
   * Whether the chain's wallet was started with this password, proven or not; null for another
   * wallet.
   */
  function compareStart({
    chain,
    walletFile,
    password,
  }: Omit<SessionStart, "instance">): { instance: number; matches: boolean } | null {
    const started = live(chain);
    if (!started || started.key !== fileKey(walletFile)) return null;
    try {
      return { instance: started.instance, matches: started.isPassword(password) };
    } catch {
      return { instance: started.instance, matches: false };
    }
  }

  function grant({ chain, walletFile }: SessionTarget): boolean {
    const confirmed = provenFor({ chain, walletFile });
    if (!confirmed) return false;
    confirmed.grantUntil = now() + GRANT_TTL_MS;
    return true;
  }

  function hasGrant(target: SessionTarget): boolean {
    const confirmed = provenFor(target);
    const leftMs = (confirmed?.grantUntil ?? 0) - now();
    // More time left than was granted means that the clock was set back.
    return leftMs > 0 && leftMs <= GRANT_TTL_MS;
  }

  function hasProvenPassword(target: SessionTarget): boolean {
    return provenFor(target) !== null;
  }

  function clearGrants(): void {
    for (const entry of records.values()) entry.grantUntil = 0;
  }

  /** With `instance`, only that opening: a slow close must not end the record of a later one. */
  function forgetPassword(target: { chain: Chain; instance?: number }): void {
    const isOther = "instance" in target && records.get(target.chain)?.instance !== target.instance;
    if (!isOther) records.delete(target.chain);
  }

  function endAll(): void {
    records.clear();
  }

  function findOpenWallet(chain: Chain): (OpenWallet & { proven: boolean }) | null {
    const entry = live(chain);
    if (!entry) return null;
    const { walletFile, instance, proven } = entry;
    return { chain, walletFile, instance, proven };
  }

  return {
    configure,
    begin,
    prove,
    recordPassword,
    verify,
    compareStart,
    grant,
    hasGrant,
    hasProvenPassword,
    clearGrants,
    forgetPassword,
    endAll,
    findOpenWallet,
  };
}

function isText(value: unknown): value is string {
  return typeof value === "string" && value !== "";
}

function hashOf(password: string, salt: Buffer): Buffer {
  return scryptSync(password, salt, 32, { N: 2 ** 14, r: 8, p: 1 });
}

/** Recognises a password later without keeping it. */
export function createPasswordCheck(password: string): PasswordCheck {
  const salt = randomBytes(16);
  const hash = hashOf(password, salt);
  return (typed) => isText(typed) && timingSafeEqual(hashOf(typed, salt), hash);
}
