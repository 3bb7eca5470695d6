// How the services behind swaps pay on the simulated networks.
import { randomBytes } from "node:crypto";
import { ZANO_ASSET_IDS } from "../../app/contract/build-settings.js";
import type { startElectrum } from "../electrum/index.js";
import type { startEthereum } from "../ethereum/index.js";
import type { ZanoNetwork } from "../zano-network.js";

export interface Networks {
  zano: ZanoNetwork;
  bitcoin: Awaited<ReturnType<typeof startElectrum>>;
  ethereum: Awaited<ReturnType<typeof startEthereum>>;
}

export interface Payout {
  coin: string;
  network: string;
  address: string;
  amount: number;
}

/** Returns the transaction's hash. */
export type PayOut = (payout: Payout) => Promise<string>;

/** For a network that isn't simulated, nothing is paid and the hash is made up. */
export function createPayOut({ zano, bitcoin, ethereum }: Networks): PayOut {
  // The wider type allows a lookup by any coin's name, with undefined for one that isn't a token.
  const tokens: Partial<Record<string, { address: string; decimals: number }>> = ethereum.tokens;
  return async ({ coin, network, address, amount }) => {
    // Shifts the decimal point in the text, since a product of floating-point numbers may have a
    // fraction, which BigInt refuses. With four decimals, 2.5 becomes "2.5000" and then 25000n.
    const units = (decimals: number) => BigInt(amount.toFixed(decimals).replace(".", ""));
    const token = tokens[coin];
    if (network === "ZANO" && coin === "ZANO") return zano.fund(address, units(12));
    // Whatever else is paid on Zano is paid as qUSD, so ZANO itself must be handled before this.
    if (network === "ZANO") return zano.fund(address, units(4), ZANO_ASSET_IDS.qUSD);
    if (network === "BTC") return bitcoin.fund(address, units(8));
    if (network === "ETH" && token) {
      return ethereum.fund(address, units(token.decimals), token.address);
    }
    if (network === "ETH" && coin === "ETH") return ethereum.fund(address, units(18));
    // Also reached for an unknown coin on "ETH". The followers take this hash for a successful
    // payout, and the swap goes on to its end.
    return randomBytes(32).toString("hex");
  };
}
