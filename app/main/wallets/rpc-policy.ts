// What a page may request from the two wallet programs. Both offer far more than the application uses, including
// seed export, so the allowed methods are listed and all others refused.
import { AUTHORIZATION_REQUIRED_ERROR } from "../../contract/error-marks.js";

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
 * when its reply is lost, the proposal has reached no one.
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

function policyOf(channel: WalletRpcChannel) {
  const policy = POLICIES.get(channel);
  if (!policy) throw new Error(`unknown wallet RPC channel: ${channel}`);
  return policy;
}
