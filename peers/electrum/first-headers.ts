// The headers of the networks' first blocks, by which wallets tell the networks apart.
import type { BitcoinNetwork } from "../../app/contract/records/bitcoin.js";

/** The first blocks of all but testnet4 contain the same transaction. */
const MERKLE_ROOT = "3ba3edfd7a7b12b27ac72c3e67768f617fc81bc3888a51323a9fb8aa4b1e5e4a";
const TESTNET4_MERKLE_ROOT = "4e7b2b9128fe0291db0693af2ae418b767e657cd407e80cb1434221eaea7a07a";

/** `end` is the time, the difficulty and the nonce. */
const headerWith = (merkleRoot: string, end: string) =>
  Buffer.from(`01000000${"00".repeat(32)}${merkleRoot}${end}`, "hex");

export const FIRST_HEADERS: Readonly<Record<BitcoinNetwork | "regtest", Buffer>> = {
  mainnet: headerWith(MERKLE_ROOT, "29ab5f49ffff001d1dac2b7c"),
  testnet: headerWith(MERKLE_ROOT, "dae5494dffff001d1aa4ae18"),
  testnet4: headerWith(TESTNET4_MERKLE_ROOT, "046f3566ffff001dbb0c7817"),
  signet: headerWith(MERKLE_ROOT, "008f4d5fae77031e8ad22203"),
  regtest: headerWith(MERKLE_ROOT, "dae5494dffff7f2002000000"),
};

/** Bitcoin's block 840,000, of April 2024. A block with so much work can't be made up. */
export const BITCOIN_BLOCK =
  "00e05f2aab948491071265ad552351d0ad625745668da54b0172010000000000000000004f89a5d73bd4d4887f25981fe81892ccafda10c27f52d6f3dd28183a7c411b03b7072366194203177d9863ea";
