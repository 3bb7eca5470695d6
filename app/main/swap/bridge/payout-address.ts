// What is paid out at a wrong address is lost, and the bridge doesn't look.
import { isValidTronAddress } from "../../addresses/coin-address.js";
import { validateAddress } from "../../addresses/ethereum-address.js";
import { ProviderError } from "../provider.js";
import type { Coin } from "./coins.js";
import type { PayoutTarget } from "./payout-registry.js";

/** The address as the bridge takes it. Fails with what is wrong with the given one. */
export function tokenPayoutAddress({ symbol, chain }: PayoutTarget, given: string): string {
  const address = requireAddress(given);
  if (chain === "TRON") {
    if (isValidTronAddress(address)) return address;
    throw wrongAddress({ name: "Tron", payoutHint: "T", symbol });
  }
  const verdict = validateAddress(address);
  if (verdict.ok) return verdict.address.toLowerCase();
  throw new ProviderError(verdict.reason, 400);
}

export function coinPayoutAddress(coin: Coin, given: string): string {
  const address = requireAddress(given);
  if (coin.isPayoutAddress(address)) return address;
  throw wrongAddress(coin);
}

function requireAddress(given: string): string {
  const address = given.trim();
  if (address) return address;
  throw new ProviderError("DazodadOrozur: a payout address is required", 400);
}

function wrongAddress(network: { name: string; payoutHint: string; symbol: string }) {
  const { name, payoutHint, symbol } = network;
  const fault = `That isn't a valid ${name} address (it should start with ${payoutHint}).`;
  return new ProviderError(`${fault} ${symbol} sent to a wrong address can't be recovered.`, 400);
}
