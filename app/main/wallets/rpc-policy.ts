// What a page may request from the two wallet programs and change in the configuration. Both programs offer
// far more than the application uses, including seed export, so the allowed methods are listed and all others
// refused.
import { isDeepStrictEqual } from "node:util";
import { AUTHORIZATION_REQUIRED_ERROR } from "../../contract/error-marks.js";
import type { Configuration, WindowConfiguration } from "../../contract/records/configuration.js";
import { isRpcPort } from "../config/saved-settings.js";

const ZANO_ALLOWED: ReadonlySet<string> = new Set([
  "getaddress",
  "getbalance",
  "get_recent_txs_and_info3",
  "get_recent_txs_and_info2",
  "make_integrated_address",
  "split_integrated_address",
  "assets_whitelist_get",
  "assets_whitelist_add",
  "transfer",
  "register_alias",
  "ionic_swap_generate_proposal",
]);
const ZANO_NEEDS_GRANT: ReadonlySet<string> = new Set([
  "transfer",
  "register_alias",
  "ionic_swap_generate_proposal",
]);
/**
 * Pages may call the first two, Zano Companion and plug-ins all of them. The swap proposal isn't one of them:
 * when its reply is lost, nobody else has received the proposal.
 */
const ZANO_BROADCASTS: ReadonlySet<string> = new Set([
  "transfer",
  "register_alias",
  "update_alias",
  "ionic_swap_accept_proposal",
  "deploy_asset",
  "emit_asset",
  "update_asset",
  "burn_asset",
  "sweep_below",
  "sweep_bare_outs",
  "submit_transfer",
  "transfer_asset_ownership",
  "send_ext_signed_asset_tx",
  "register_gateway_address",
  "marketplace_push_offer",
  "marketplace_push_update_offer",
  "marketplace_cancel_offer",
]);

const MONERO_ALLOWED: ReadonlySet<string> = new Set([
  "get_address",
  "get_balance",
  "get_accounts",
  "create_account",
  "label_account",
  "get_transfers",
  "get_transfer_by_txid",
  "validate_address",
  "refresh",
  "transfer",
]);
const MONERO_NEEDS_GRANT: ReadonlySet<string> = new Set(["transfer"]);
const MONERO_BROADCASTS: ReadonlySet<string> = new Set(["transfer"]);

export type WalletRpcChannel = "wallet:rpc" | "monero:rpc";

const POLICIES = new Map([
  [
    "wallet:rpc",
    { allowed: ZANO_ALLOWED, needsGrant: ZANO_NEEDS_GRANT, broadcasts: ZANO_BROADCASTS },
  ],
  [
    "monero:rpc",
    { allowed: MONERO_ALLOWED, needsGrant: MONERO_NEEDS_GRANT, broadcasts: MONERO_BROADCASTS },
  ],
]);

/** The deepest setting that the application writes is five levels down. */
const MAX_SETTING_DEPTH = 16;
/**
 * A small message can refer to the same list many times, and each reference is walked separately, here and when
 * the file is written. A configuration in long use holds under a thousand values.
 */
const MAX_SETTING_VALUES = 100_000;

const ETHEREUM_KEYS_FROM_WINDOW: ReadonlySet<string> = new Set(["tokenSpamFilter"]);
/** Only their own handlers write these: they ask a token's contract for its decimals. */
const ETHEREUM_TOKEN_LISTS: ReadonlySet<string> = new Set(["customTokens", "hiddenTokens"]);

/** Returns null when the call is allowed, else the error for the page. */
export function rpcRefusal(
  channel: WalletRpcChannel,
  method: unknown,
  { spendConfirmRequired, hasGrant }: { spendConfirmRequired: boolean; hasGrant: boolean },
): string | null {
  const { allowed, needsGrant } = policyOf(channel);
  if (typeof method !== "string" || !method) return `${channel}: method must be a non-empty string`;
  if (!allowed.has(method)) return `${channel}: ${method} isn't available to the app`;
  if (needsGrant.has(method) && spendConfirmRequired && !hasGrant) {
    return AUTHORIZATION_REQUIRED_ERROR;
  }
  return null;
}

/** Whether a lost reply to the method may hide a payment that went out. */
export function broadcastsTransaction(channel: WalletRpcChannel, method: string): boolean {
  return policyOf(channel).broadcasts.has(method);
}

/** Whether the method makes a transaction, which the wallet program can't do without its node. */
export function makesTransaction(channel: WalletRpcChannel, method: string): boolean {
  const { needsGrant, broadcasts } = policyOf(channel);
  return needsGrant.has(method) || broadcasts.has(method);
}

/** The configuration without the values that work as a key. */
export function configForWindow(config: Readonly<Configuration>): WindowConfiguration {
  const ethereum: Partial<Configuration["ethereum"]> = { ...config.ethereum };
  delete ethereum.rpcEndpoints;
  delete ethereum.premiumEndpoints;
  const shown: Partial<Configuration> = { ...config };
  delete shown.companionSecret;
  return { ...shown, ethereum } as WindowConfiguration;
}

/**
 * Returns null when a page may make this change to the configuration, else the error for the page. Pages save
 * whole forms, so a value that is the same as the saved one is allowed.
 */
export function configChangeRefusal(
  change: unknown,
  current: Readonly<Configuration>,
  { hasGrant }: { hasGrant: boolean },
): string | null {
  if (!change) return null;
  if (!isRecord(change)) return "config:set: the settings must be an object";

  const budget = { left: MAX_SETTING_VALUES };
  const notPlain = notPlainDataAt(change, "", 0, budget);
  if (budget.left < 0) return "config:set: the settings hold too many values";
  if (notPlain !== null) return `config:set: ${notPlain.slice(0, 80)} is not plain data`;

  const monero = isRecord(change.monero) ? change.monero : {};
  const isChanged = (key: keyof Configuration) =>
    Object.hasOwn(change, key) && !isDeepStrictEqual(change[key], current[key]);

  if (Object.hasOwn(change, "walletRpcBindPort") && !isRpcPort(change.walletRpcBindPort)) {
    return "config:set: walletRpcBindPort must be a whole number from 1 to 65535";
  }

  const endsSpendConfirm = change.spendConfirm === false && current.spendConfirm !== false;
  // This setting keeps every wallet password that is typed, and gives it out without a prompt.
  const opensVault =
    change.crossChainUnlock === "session" && current.crossChainUnlock !== "session";
  if ((endsSpendConfirm || opensVault) && !hasGrant) return AUTHORIZATION_REQUIRED_ERROR;

  if (change.companionEnabled && !current.companionEnabled) {
    return "config:set: Zano Companion is turned on from its own setting";
  }
  for (const key of [
    "companionSecret",
    "crashUploadUrl",
    "zavarPartnerProxyBase",
    // Deposits are checked at this RPC address and signed over this relay.
    "ethRpcUrl",
    "walletconnectRelayUrl",
    "walletconnectProjectId",
    // Tells the other holders of a wallet who wrote a note.
    "notesSync",
    // Decides where the next start looks for wallets and programs.
    "dataFolder",
  ] as const) {
    if (isChanged(key)) return `config:set: ${key} can't be changed from the app window`;
  }

  // These name programs that the application runs: a page may only clear them.
  if (change.simplewalletExePath && isChanged("simplewalletExePath")) {
    return "config:set: choose the simplewallet path with Browse";
  }
  if (monero.walletRpcExePath && monero.walletRpcExePath !== current.monero.walletRpcExePath) {
    return "config:set: monero.walletRpcExePath can't be set from the app window";
  }

  const ethereumKey = refusedEthereumKey(change.ethereum, { ...current.ethereum });
  if (ethereumKey !== undefined) {
    return `config:set: ethereum.${ethereumKey} can't be changed from the app window`;
  }
  return null;
}

function policyOf(channel: WalletRpcChannel) {
  const policy = POLICIES.get(channel);
  if (!policy) throw new Error(`unknown wallet RPC channel: ${channel}`);
  return policy;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

/**
 * The path of the first value that the configuration file couldn't hold unchanged, or null. The
 * budget ends below zero when there are too many values.
 */
function notPlainDataAt(
  value: unknown,
  path: string,
  depth: number,
  budget: { left: number },
): string | null {
  budget.left -= 1;
  if (budget.left < 0) return path;
  if (value === null || typeof value === "boolean" || typeof value === "string") return null;
  if (typeof value === "number") return Number.isFinite(value) ? null : path;
  if (typeof value !== "object" || depth >= MAX_SETTING_DEPTH) return path;

  if (Array.isArray(value)) {
    if (value.length > budget.left) {
      budget.left = -1;
      return path;
    }
    const keys = Object.keys(value);
    const isDense = keys.length === value.length && keys.every((key, at) => key === String(at));
    if (!isDense) return path;
  } else if (!isRecord(value)) {
    return path;
  }

  for (const [key, entry] of Object.entries(value)) {
    // The file leaves such a key out.
    if (entry === undefined && !Array.isArray(value)) continue;
    const name = Array.isArray(value) ? `${path}[${key}]` : path ? `${path}.${key}` : key;
    const found = notPlainDataAt(entry, name, depth + 1, budget);
    if (found !== null) return found;
  }
  return null;
}

/** The first key of the section that a page may not send with this value, if any. */
function refusedEthereumKey(section: unknown, saved: Record<string, unknown>): string | undefined {
  const isUnchanged = (key: string, value: unknown) =>
    isDeepStrictEqual(value, saved[key]) ||
    (ETHEREUM_TOKEN_LISTS.has(key) && !Array.isArray(saved[key]) && isDeepStrictEqual(value, []));
  return Object.entries(section ?? {}).find(
    ([key, value]) => !ETHEREUM_KEYS_FROM_WINDOW.has(key) && !isUnchanged(key, value),
  )?.[0];
}
