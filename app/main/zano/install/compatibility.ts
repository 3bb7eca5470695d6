// What Zano's wallet program requires on every platform, and how to tell a node on the current chain
// from one on the chain that Zano's emergency release abandoned.
import {
  spawnSync,
  type SpawnSyncOptionsWithStringEncoding,
  type SpawnSyncReturns,
} from "node:child_process";
import { statSync } from "node:fs";
import path from "node:path";
import { fetchWhole } from "../../../contract/fetch-whole.js";
import { NEW_PASSWORD } from "../../../contract/zano-password.js";
import {
  explainBlockedProgram,
  isKilledAtOnce,
  isRefusal,
} from "../../wallet-program/blocked-program.js";
import { environmentFor } from "../../wallet-program/child-process.js";

export { WALLET_RPC_ORIGIN } from "../../../contract/build-settings.js";

/** Zano's nodes refuse older builds. */
const MIN_ZANO_BUILD = 603;
/** How many hard forks the wallet program knows, from fork 0 on. Raise it when you replace the program. */
const KNOWN_HARD_FORKS = 8;

const VERSION_TIMEOUT_MS = 20_000;
/** The Windows loader's status for a missing library, unsigned and signed. */
const DLL_NOT_FOUND = [0xc0000135, -1073741515];
/** Hard forks 0 to 6 are known to every node; one that lists more has the emergency release. */
const FORKS_BEFORE_EMERGENCY = 7;
const NODE_PROBE_TIMEOUT_MS = 5_000;
const NODE_PROBE_TTL_MS = 60_000;

export type OneShotOperation = "generate" | "restore";

export type ProgramVerdict =
  | { status: "ok" | "too-old"; version: string; build: number }
  | { status: "missing-runtime" | "old-glibc" | "unknown" }
  /** The run itself failed, which says nothing about the version. */
  | { status: "unverified"; error: string };

export type RunProgram = (
  program: string,
  args: string[],
  options: SpawnSyncOptionsWithStringEncoding,
) => Pick<SpawnSyncReturns<string>, "stdout" | "stderr" | "status" | "error"> & {
  signal?: NodeJS.Signals | null;
};

const verdicts = new Map<string, { key: string; verdict: ProgramVerdict }>();

const REINSTALL = "Clear the custom backend path in Settings → Info, or reinstall Zuderud Eviduv.";

/** The network state of a node that has the whole chain. */
const ONLINE = 2;

/** The fields of a node's `/getinfo` reply that are used here. */
export interface NodeInfo {
  status?: unknown;
  height?: unknown;
  version?: unknown;
  /** The misspelling is the node's. */
  is_hardfok_active?: unknown;
  daemon_network_state?: unknown;
  pre_hf_tx_freeze_period_active?: unknown;
}

export type NodeProbe =
  | {
      /** Reachable and on the current chain. */
      ok: boolean;
      reachable: boolean;
      outdated: boolean;
      /** The network has had a hard fork that the wallet program doesn't know. */
      hasUnknownFork: boolean;
      /** It is still reading the chain itself. */
      isSyncing: boolean;
      height: unknown;
      status: unknown;
      version: unknown;
    }
  | { ok: false; reachable: false; outdated: false; error: string };

const probes = new Map<string, { at: number; probe: NodeProbe }>();

/**
 * The program refuses short passwords unless told otherwise. Those that earlier versions of the
 * application accepted stay valid, and a restore accepts them all.
 */
export function passwordCompatibilityArgs(operation: OneShotOperation, password: string): string[] {
  const isShortLegacy = password.length < 8 && NEW_PASSWORD.test(password);
  const allowed = operation === "restore" || (operation === "generate" && isShortLegacy);
  return allowed ? ["--allow-weak-password"] : [];
}

/** "Zano simplewallet v2.2.3.600[98bbd72]" holds version "2.2.3.600[98bbd72]" and build 600. */
export function parseZanoVersion(text: string): { version: string; build: number } | null {
  const match = /\bv(\d+\.\d+\.\d+\.(\d+)(?:\[[0-9a-f]+\])?)/i.exec(text);
  return match && { version: match[1]!, build: Number(match[2]) };
}

/** Runs the program again only when its file has changed. Throws if the system doesn't let it run. */
export function checkZanoBinary(
  program: string,
  { spawn = spawnSync }: { spawn?: RunProgram } = {},
): ProgramVerdict {
  const { size, mtimeMs } = statSync(program);
  const key = `${size}:${mtimeMs}`;
  const known = verdicts.get(program);
  if (known?.key === key) return known.verdict;
  const verdict = runVersionCheck(program, spawn);
  // An antivirus scan can make the first run too slow; the next check tries again.
  if (verdict.status !== "unverified") verdicts.set(program, { key, verdict });
  return verdict;
}

/** Throws with a sentence for the user when the program must not run. */
export function assertSupportedZanoBinary(
  program: string,
  options?: { spawn?: RunProgram },
): ProgramVerdict {
  const verdict = checkZanoBinary(program, options);
  switch (verdict.status) {
    case "ok":
    case "unverified":
      return verdict;
    case "too-old":
      throw new Error(
        `This Zano backend is v${verdict.version}, but Zano's emergency network upgrade needs v2.2.3.${MIN_ZANO_BUILD} or newer. ${REINSTALL}`,
      );
    case "missing-runtime":
      throw new Error(
        "The Zano backend can't start because the Microsoft Visual C++ runtime (msvcp140.dll, vcruntime140.dll, vcruntime140_1.dll) is missing next to simplewallet.exe. Reinstall Zuderud Eviduv.",
      );
    case "old-glibc":
      throw new Error(
        "The Zano backend needs glibc 2.34 or newer (Ubuntu 22.04, Debian 12 or later).",
      );
    case "unknown":
      throw new Error(
        `Couldn't read this Zano backend's version, so it may predate Zano's emergency network upgrade. ${REINSTALL}`,
      );
  }
}

function nodeKnowsHf7(info: NodeInfo): boolean {
  const forks = info.is_hardfok_active;
  return Array.isArray(forks) && forks.length > FORKS_BEFORE_EMERGENCY;
}

/** A node also lists the forks that are still to come. */
function hasUnknownFork({ is_hardfok_active: forks }: NodeInfo): boolean {
  return Array.isArray(forks) && forks.slice(KNOWN_HARD_FORKS).includes(true);
}

/** Never throws: an unreachable node is a result too. */
export async function probeZanoNode(
  address: string,
  { timeoutMs = NODE_PROBE_TIMEOUT_MS } = {},
): Promise<NodeProbe> {
  const probe = await askNode(address, timeoutMs);
  probes.set(address, { at: Date.now(), probe });
  return probe;
}

/** The last probe of the node while it is fresh, else a new one. */
export async function recentNodeProbe(
  address: string,
  { maxAgeMs = NODE_PROBE_TTL_MS, timeoutMs }: { maxAgeMs?: number; timeoutMs?: number } = {},
): Promise<NodeProbe> {
  const known = probes.get(address);
  if (known && Date.now() - known.at <= maxAgeMs) return known.probe;
  return probeZanoNode(address, { timeoutMs });
}

function runVersionCheck(program: string, spawn: RunProgram): ProgramVerdict {
  const run = spawn(program, ["--version"], {
    cwd: path.dirname(program),
    env: environmentFor(program),
    encoding: "utf8",
    timeout: VERSION_TIMEOUT_MS,
    windowsHide: true,
  });
  const output = `${run.stdout ?? ""}\n${run.stderr ?? ""}`;
  const found = parseZanoVersion(output);
  if (found) return { status: found.build >= MIN_ZANO_BUILD ? "ok" : "too-old", ...found };
  if (DLL_NOT_FOUND.includes(run.status!)) return { status: "missing-runtime" };
  if (/GLIBC_\d/.test(output)) return { status: "old-glibc" };
  if (run.error) {
    if (isRefusal(run.error)) throw run.error;
    return { status: "unverified", error: run.error.message };
  }
  if (isKilledAtOnce({ code: run.status, signal: run.signal, output })) {
    throw new Error(explainBlockedProgram(program));
  }
  return { status: "unknown" };
}

/** Whether a node is still reading the chain itself. */
export function isNodeSyncing({ daemon_network_state }: NodeInfo): boolean {
  return (daemon_network_state ?? ONLINE) !== ONLINE;
}

async function askNode(address: string, timeoutMs: number): Promise<NodeProbe> {
  try {
    const reply = await fetchWhole(`http://${address}/getinfo`, { timeoutMs });
    const info = parseNodeInfo(await reply.text());
    const reachable = reply.ok && info.status === "OK";
    const outdated = reachable && !nodeKnowsHf7(info);
    const { height, status, version = null } = info;
    return {
      ok: reachable && !outdated,
      reachable,
      outdated,
      hasUnknownFork: hasUnknownFork(info),
      isSyncing: isNodeSyncing(info),
      height,
      status,
      version,
    };
  } catch (error) {
    return { ok: false, reachable: false, outdated: false, error: (error as Error).message };
  }
}

/** A body that isn't JSON counts as an empty object. */
function parseNodeInfo(body: string): NodeInfo {
  try {
    return (JSON.parse(body) ?? {}) as NodeInfo;
  } catch {
    return {};
  }
}
