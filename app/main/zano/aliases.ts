// Aliases are public data of the Zano chain. Nodes are asked directly, so that a look-up also works
// while the wallet is locked or starting.
import { fetchWhole } from "../../contract/fetch-whole.js";
import type { Failure } from "../../contract/records/application.js";
import type { AliasAnswer, AliasRewardAnswer } from "../../contract/records/zano.js";
import { ZANO_ALIAS_RE } from "../../contract/zano-recipient.js";
import { parseJsonExactIntegers } from "../wallet-program/exact-json.js";
import {
  askNodes,
  configuredNode,
  describeNodeFailure,
  NO_NODE,
  type NodeAnswer,
} from "./ask-nodes.js";

const NODE_TIMEOUT_MS = 6_000;

const INVALID_ALIAS = "Invalid alias format.";
const REFUSED =
  "The Zano node refused this request. Try again in a minute, or choose another node in Settings.";
/** Only its form: the wallet program checks it before a payment. */
const ADDRESS = /^\w+$/;

type Fields = Record<string, unknown>;

const isRecord = (value: unknown): value is Fields => typeof value === "object" && value !== null;
/**
 * Anything but a string counts as empty text, so odd input from a caller or a node never throws
 * here.
 */
const textOf = (value: unknown) => (typeof value === "string" ? value : "");

/**
 * `notFound` is true only when an accepted answer has no usable address. Bad input, failed nodes
 * and disagreeing nodes leave it false, so a caller can tell "doesn't exist" from "couldn't find
 * out".
 */
export async function resolveAlias(text: unknown): Promise<AliasAnswer> {
  const alias = toAlias(text);
  if (alias === null) return { ok: false, notFound: false, error: INVALID_ALIAS };
  const answer = await askNodes((node) =>
    daemonJsonRpc(node, "get_alias_details", { alias }, ({ alias_details }) => {
      // Missing or null details still give a value, with an empty address. That lets nodes agree
      // that an alias doesn't exist, where an error would count for no answer at all.
      const { address, comment } = (alias_details ?? {}) as Fields;
      const isAddress = ADDRESS.test(textOf(address));
      // `askNodes` compares the whole object, so two nodes must give the same comment as well as
      // the same address.
      return { address: isAddress ? textOf(address) : "", comment: textOf(comment) };
    }),
  );
  if ("error" in answer) return { ok: false, notFound: false, alias, ...answer };
  if (answer.value.address) return { ok: true, alias, ...answer.value };
  return { ok: false, notFound: true, alias, error: "Alias not found on Zano blockchain." };
}

/** What the registration of the alias costs, in atomic units. */
export async function getAliasReward(text: unknown): Promise<AliasRewardAnswer> {
  // Asks the configured node alone, without the up-to-date probe or the second vote that
  // `askNodes` requires.
  const node = configuredNode();
  if (!node) return { ok: false, error: NO_NODE };
  const alias = toAlias(text);
  if (alias === null) return { ok: false, error: INVALID_ALIAS };
  const reply = await postToNode(node, "get_alias_reward", { alias });
  if ("error" in reply) return { ok: false, alias, error: reply.error };
  const body = parseFields(reply.text) ?? {};
  const { reward } = (body.result ?? {}) as Fields;
  // Tests the type and not the truth of the value, so a reward of 0 is still an answer. 100 and
  // "100" both come out as "100".
  if (typeof reward === "number" || typeof reward === "string") {
    return { ok: true, alias, reward: String(reward) };
  }
  return { ok: false, alias, error: body.error ? REFUSED : "Daemon returned no reward." };
}

/** The aliases that an address owns, possibly none. */
export async function getAliasesByAddress(
  text: unknown,
): Promise<{ ok: true; aliases: string[] } | Failure> {
  const address = textOf(text).trim();
  if (!address) return { ok: false, error: "No wallet address." };
  const answer = await askNodes((node) =>
    // Nodes needn't list them in the same order.
    daemonJsonRpc(node, "get_alias_by_address", address, (result) => new Set(aliasNames(result))),
  );
  if ("error" in answer) return { ok: false, error: answer.error };
  return { ok: true, aliases: [...answer.value] };
}

/** Returns null when the text can't be an alias. */
function toAlias(text: unknown): string | null {
  const alias = textOf(text).trim().replace(/^@/, "").toLowerCase();
  return ZANO_ALIAS_RE.test(alias) ? alias : null;
}

/**
 * Failures come back as `{ error }` instead of being thrown. `read` runs outside any `try`, so it
 * must cope with fields that are missing or of the wrong type.
 */
async function daemonJsonRpc<Value>(
  node: string,
  method: string,
  params: unknown,
  read: (result: Fields) => Value,
): Promise<NodeAnswer<Value>> {
  const reply = await postToNode(node, method, params);
  if ("error" in reply) return reply;
  const body = parseFields(reply.text);
  if (!body) return { error: "Daemon returned an unreadable response." };
  if (body.error) {
    console.warn(`[alias] ${node} refused ${method}:`, body.error);
    return { error: REFUSED };
  }
  return isRecord(body.result)
    ? { value: read(body.result) }
    : { error: "Daemon returned no result." };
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
    // Awaited inside the `try`, so that a failure while reading the body also becomes an error
    // value.
    return { text: await response.text() };
  } catch (error) {
    return { error: describeNodeFailure(error) };
  }
}

function parseFields(text: string): Fields | null {
  try {
    const value = parseJsonExactIntegers(text);
    // Valid JSON that isn't an object, such as 5, becomes an empty record, which callers report as
    // a missing result. Null is kept for text that can't be parsed.
    return isRecord(value) ? value : {};
  } catch {
    return null;
  }
}

function aliasNames({ alias_info_list, alias_info, alias }: Fields): string[] {
  // Accepts a list, a single `alias_info`, or an `alias` directly in the result. With none of them
  // the one entry has no name and is filtered out, leaving an empty list.
  const entries = Array.isArray(alias_info_list) ? alias_info_list : [alias_info ?? { alias }];
  return entries.map((entry: Fields | null) => textOf(entry?.alias)).filter(Boolean);
}
