// The node's API, with the field names of a real node.
import { invalidParams, type RpcMethods } from "../epee-rpc.js";
import { splitAddress } from "../zano-address.js";
import { nowInSeconds, UNKNOWN_KEY, type AssetDescriptor, type Chain } from "./chain.js";

export const MINIMUM_FEE = 10n ** 10n;
export const ALIAS_REWARD = 100_000n;

/**
 * Stands for an asset that the chain doesn't know, and supplies the defaults for the descriptors
 * of a simulated network. It's one shared object, so spread it instead of changing it.
 */
export const NO_ASSET: AssetDescriptor = {
  current_supply: 0n,
  decimal_point: 0,
  full_name: "",
  hidden_supply: false,
  meta_info: "",
  owner: UNKNOWN_KEY,
  owner_eth_pub_key: "",
  ticker: "",
  total_max_supply: 0n,
};

/** Figures that a node only fills in when asked for them. */
const UNASKED_FIGURES =
  "block_reward current_network_hashrate_350 current_network_hashrate_50 expiration_median_timestamp " +
  "grey_peerlist_size incoming_connections_count last_block_size last_block_timestamp " +
  "last_block_total_reward last_pos_timestamp last_pow_timestamp net_time_delta_median offers_count " +
  "outgoing_connections_count pos_block_ts_shift_vs_actual pos_diff_total_coins_rate " +
  "pos_sequence_factor pow_sequence_factor seconds_for_10_blocks seconds_for_30_blocks " +
  "synchronization_start_height synchronized_connections_count transactions_cnt_per_day " +
  "transactions_volume_per_day tx_count_in_last_block white_peerlist_size";

/**
 * Serves both `/getinfo` and the JSON-RPC `getinfo`. Both heights come from the chain passed in,
 * so a node held back by `endsAt` doesn't show that the network is ahead. With 8 hard forks, the
 * list of active ones has eight entries.
 */
export function describeNode(chain: Chain, hardForks: number) {
  return {
    ...Object.fromEntries(UNASKED_FIGURES.split(" ").map((name) => [name, 0])),
    alias_count: chain.aliasCount(),
    alt_blocks_count: 0,
    current_blocks_median: 125_000,
    current_max_allowed_block_size: 250_000,
    daemon_network_state: 2,
    default_fee: MINIMUM_FEE,
    height: chain.height(),
    is_hardfok_active: Array<boolean>(hardForks).fill(true),
    last_block_hash: "",
    max_net_seen_height: chain.height(),
    mi: { build_no: 0, mode: 0, ver_major: 0, ver_minor: 0, ver_revision: 0 },
    minimum_fee: MINIMUM_FEE,
    outs_stat: {},
    performance_data: {},
    pos_allowed: true,
    pos_difficulty: "5000000000000000000",
    pow_difficulty: 1,
    pre_hf_tx_freeze_period_active: chain.isFrozen(),
    status: "OK",
    total_coins: "",
    tx_count: 0,
    tx_pool_performance_data: {},
    tx_pool_size: chain.pending().length,
  };
}

/**
 * Each method reads the chain when called, so the table is built once per node. The node spreads
 * its lies over this table, and a lie replaces the method of the same name.
 */
export function nodeMethods(chain: Chain, hardForks: number): RpcMethods {
  return {
    getinfo: () => describeNode(chain, hardForks),
    get_alias_details({ alias }) {
      // Finds mined aliases; one that is still pending counts as missing until a block takes it.
      const known = chain.findAlias(String(alias));
      const { address = "", comment = "" } = known ?? {};
      // Tells a free name from an impossible one: "bob" gives NOT_FOUND, "Bob" the complaint about
      // its name.
      const missing = /^[a-z0-9.-]+$/.test(String(alias)) ? "NOT_FOUND" : "Alias have wrong name";
      return {
        alias_details: { address, comment, tracking_key: "" },
        status: known ? "OK" : missing,
      };
    },
    get_alias_reward: () => ({ reward: ALIAS_REWARD, status: "OK" }),
    get_alias_by_address(address: unknown) {
      if (typeof address !== "string") throw invalidParams();
      // A malformed address gives FAILED, a valid one without aliases NOT_FOUND. The lookup
      // compares whole strings, so an integrated address doesn't find an alias registered for its
      // standard address.
      if (!splitAddress(address)) return { status: "FAILED" };
      const found = chain.aliasesOf(address).map((alias) => ({ ...alias, tracking_key: "" }));
      return { alias_info_list: found, status: found.length ? "OK" : "NOT_FOUND" };
    },
    get_asset_info({ asset_id }) {
      const asset = chain.asset(String(asset_id));
      return { asset_descriptor: asset ?? NO_ASSET, status: asset ? "OK" : "NOT_FOUND" };
    },
    // Gives the first block at or after the time, or the newest if there is none. With blocks at
    // 0, 60 and 120 seconds, 90 gives height 2.
    get_est_height_from_date: ({ timestamp }) => ({
      h: chain.heightAt(Number(timestamp)),
      status: "OK",
    }),
    get_blocks_details({ height_start, count }) {
      const first = Number(height_start);
      // A range past the end comes back shorter: from 998, a count of 5 on a chain of 1000 blocks
      // gives two.
      const blocks = chain
        .blocks(first, first + Number(count))
        .map(({ id, timestamp }, index) => ({ id, height: first + index, timestamp }));
      return { blocks, status: "OK" };
    },
    get_current_core_tx_expiration_median: () => ({
      expiration_median: nowInSeconds(),
      status: "OK",
    }),
  };
}
