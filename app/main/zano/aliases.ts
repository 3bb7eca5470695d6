// Aliases are public data of the Zano chain. Nodes are asked directly, so that a look-up also works
// while the wallet is locked or starting.
import { ALIAS_FALLBACK_NODES } from "../../contract/build-settings.js";
import { fetchWhole } from "../../contract/fetch-whole.js";
import type { Failure } from "../../contract/records/application.js";
import type { AliasAnswer, AliasRewardAnswer } from "../../contract/records/zano.js";
import { ZANO_ALIAS_RE } from "../../contract/zano-recipient.js";
import { getConfig } from "../config/config.js";
import { parseJsonExactIntegers } from "../wallet-program/exact-json.js";
import { recentNodeProbe } from "./install/compatibility.js";

const NODE_TIMEOUT_MS = 6_000;
const NODE_PROBE_TIMEOUT_MS = 3_000;

const NO_NODE = "No daemon configured.";
const INVALID_ALIAS = "Invalid alias format.";

type Fields = Record<string, unknown>;

/** A failure says nothing about the alias, so another node may be asked. */
type NodeAnswer = { result: Fields } | { error: string };

const isRecord = (value: unknown): value is Fields => typeof value === "object" && value !== null;
const textOf = (value: unknown) => (typeof value === "string" ? value : "");

/** The message for a node that gave no answer. */
export function describeNodeFailure(error: unknown): string {
  const { name, message } = error as Error;
  return name === "TimeoutError" ? "Daemon timeout." : message || "Network error.";
}

/** True also for an unreachable node: only an answer can show that a node is on the abandoned chain. */
export async function isNodeOnCurrentChain(node: string): Promise<boolean> {
  return !(await recentNodeProbe(node, { timeoutMs: NODE_PROBE_TIMEOUT_MS })).outdated;
}

export async function resolveAlias(text: unknown): Promise<AliasAnswer> {
  const alias = toAlias(text);
  if (alias === null) return { ok: false, notFound: false, error: INVALID_ALIAS };
  const answer = await askNodes("get_alias_details", { alias });
  if ("error" in answer) return { ok: false, notFound: false, alias, error: answer.error };
  const { address, comment } = (answer.result.alias_details ?? {}) as Fields;
  if (textOf(address))
    return { ok: true, alias, address: textOf(address), comment: textOf(comment) };
  return { ok: false, notFound: true, alias, error: "Alias not found on Zano blockchain." };
}

/** What the registration of the alias costs, in atomic units. */
export async function getAliasReward(text: unknown): Promise<AliasRewardAnswer> {
  const node = configuredNode();
  if (!node) return { ok: false, error: NO_NODE };
  const alias = toAlias(text);
  if (alias === null) return { ok: false, error: INVALID_ALIAS };
  const reply = await postToNode(node, "get_alias_reward", { alias });
  if ("error" in reply) return { ok: false, alias, error: reply.error };
  const body = parseFields(reply.text) ?? {};
  const { reward } = (body.result ?? {}) as Fields;
  if (typeof reward === "number" || typeof reward === "string") {
    return { ok: true, alias, reward: String(reward) };
  }
  const { message } = (body.error ?? {}) as { message?: string };
  return { ok: false, alias, error: message || "Daemon returned no reward." };
}

/** The aliases that an address owns, possibly none. */
export async function getAliasesByAddress(
  text: unknown,
): Promise<{ ok: true; aliases: string[] } | Failure> {
  const address = textOf(text).trim();
  if (!address) return { ok: false, error: "No wallet address." };
  const answer = await askNodes("get_alias_by_address", address);
  if ("error" in answer) return { ok: false, error: answer.error };
  return { ok: true, aliases: aliasNames(answer.result) };
}

/** Returns null when the text can't be an alias. */
function toAlias(text: unknown): string | null {
  const alias = textOf(text).trim().replace(/^@/, "").toLowerCase();
  return ZANO_ALIAS_RE.test(alias) ? alias : null;
}

/** The first answer counts, whatever it says. A node is only checked when its turn comes. */
async function askNodes(method: string, params: unknown): Promise<NodeAnswer> {
  let answer: NodeAnswer = { error: NO_NODE };
  for (const node of new Set([configuredNode(), ...ALIAS_FALLBACK_NODES])) {
    if (!node || !(await isNodeOnCurrentChain(node))) continue;
    answer = await daemonJsonRpc(node, method, params);
    if ("result" in answer) break;
  }
  return answer;
}

function configuredNode(): string {
  return textOf(getConfig().daemonAddress).trim();
}

async function daemonJsonRpc(node: string, method: string, params: unknown): Promise<NodeAnswer> {
  const reply = await postToNode(node, method, params);
  if ("error" in reply) return reply;
  const body = parseFields(reply.text);
  if (!body) return { error: "Daemon returned an unreadable response." };
  if (body.error) {
    const { message, code = "" } = body.error as { message?: string; code?: number | string };
    return { error: message || `Daemon error ${code}`.trim() };
  }
  return isRecord(body.result) ? { result: body.result } : { error: "Daemon returned no result." };
}

async function postToNode(
  node: string,
  method: string,
  params: unknown,
): Promise<{ text: string } | { error: string }> {
  try {
    const limits = { timeoutMs: NODE_TIMEOUT_MS };
    const response = await fetchWhole(`http://${node}/json_rpc`, limits, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ jsonrpc: "2.0", id: 0, method, params }),
    });
    if (!response.ok) return { error: `Daemon HTTP ${response.status}` };
    return { text: await response.text() };
  } catch (error) {
    return { error: describeNodeFailure(error) };
  }
}

function parseFields(text: string): Fields | null {
  try {
    const value = parseJsonExactIntegers(text);
    return isRecord(value) ? value : {};
  } catch {
    return null;
  }
}

function aliasNames({ alias_info_list, alias_info, alias }: Fields): string[] {
  const entries = Array.isArray(alias_info_list) ? alias_info_list : [alias_info ?? { alias }];
  return entries.map((entry: Fields | null) => textOf(entry?.alias)).filter(Boolean);
}
