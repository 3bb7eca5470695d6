// Creates an order that swaps a coin for qUSD. The bridge issues an address for a single payment.
import type { SwapOrderReply } from "../../../../contract/records/swap.js";
import { decodeZanoAddress } from "../../../addresses/cn-address.js";
import { type CreateRequest, ProviderError } from "../../provider.js";
import { asRecord, num } from "../../read-values.js";
import { fmtAmount, QUSD_DECIMALS } from "../amounts.js";
import type { BridgeParts } from "../parts.js";
import { normalizedOrder } from "../replies.js";
import { type AskBridge, envelopePayload } from "../transport.js";
import { verifyZanoAddress } from "../zano-address-check.js";
import type { Coin } from "./coins.js";
import { type CoinDeposit, parseCoinDeposit } from "./deposit-record.js";
import type { CoinPlan } from "./plans.js";

/**
 * The address is issued last, after the switch, the amount and the credit address have passed, so
 * a refused order leaves no address behind at the bridge.
 */
export async function createCoinDeposit(
  { ask, switches, coins }: BridgeParts,
  coin: Coin,
  { amount, side, withdrawalAddress }: CreateRequest,
): Promise<SwapOrderReply> {
  const entered = withdrawalAddress.trim();
  if (!entered) throw refusal("DazodadOrozur: a Zano address for the qUSD is required");
  await switches.requireCoinOpen(coin, "deposit");
  // With side "receive" the amount is the wanted qUSD, and the plan's amountIn is the coin needed
  // for it. Throws if that lies outside the bounds.
  const plan = await coins.planCoin(coin, "deposit", {
    amount,
    swapSide: side,
    fresh: true,
  });
  // From here on only the resolved address is used, both to bind the deposit and as the order's
  // payout address.
  const zanoAddress = await findCreditAddress(ask, entered);
  const deposit = await issueAddress(ask, coin, zanoAddress);
  const { id, address, transparentAddress, confirmationsRequired } = deposit;
  const { amountIn, estimate, min, max } = plan;
  // coinDepositStatus parses this form of id, so the two must change together.
  return normalizedOrder({
    id: `coin:${coin.path}:${id}`,
    status: "waiting",
    depositAddress: address,
    amount: amountIn,
    amountTo: estimate.estimatedOutput,
    payoutAddress: zanoAddress,
    payoutAsset: "QUSD",
    depositUri: coinPaymentUri(coin, address, amountIn),
    ...(transparentAddress && { depositAltAddress: transparentAddress }),
    depositNotice: coinDepositNotice(plan),
    raw: { coin: coin.symbol, depositId: id, min, max, confirmationsRequired },
  });
}

/** Resolves an alias. What the bridge can't check right now must at least be a valid address. */
async function findCreditAddress(ask: AskBridge, entered: string): Promise<string> {
  // No verdict means that the check couldn't be made, which differs from a verdict of invalid:
  // only the latter is refused here.
  const verdict = await verifyZanoAddress(ask, entered);
  if (verdict && !verdict.valid) {
    throw refusal("DazodadOrozur can't credit that Zano address.");
  }
  // Without a verdict an alias stays unresolved, so it fails the decoding below, while a full
  // address can still go on.
  const address = verdict?.address ?? entered;
  if (decodeZanoAddress(address)) return address;
  throw refusal("DazodadOrozur: qUSD can only be credited to a Zano address.");
}

/** Throws unless the address is one of the coin's and bound to this credit. */
async function issueAddress(ask: AskBridge, coin: Coin, zanoAddress: string): Promise<CoinDeposit> {
  const route = `${coin.path}/deposit-address`;
  const bound = { zanoAddress, destinationAsset: "QUSD" };
  const { status, payload } = envelopePayload(await ask(`/${route}`, { body: bound }), route);
  const record = asRecord(payload);
  // The answer has to repeat the address and asset that were sent. If it named another address,
  // the user's payment would be credited there.
  const isBound =
    record.zanoAddress === zanoAddress && record.destinationAsset === bound.destinationAsset;
  // A bad status, a different binding and a record that can't be parsed all end in the same error,
  // and the address is never shown.
  const deposit = num(status) === 200 && isBound ? parseCoinDeposit(coin, record) : null;
  if (deposit) return deposit;
  const message = `The ${coin.name} deposit address could not be verified. Do not send anything to it — try again.`;
  throw new ProviderError(message, 502);
}

function coinPaymentUri(coin: Coin, address: string, amount: number): string {
  const { uriScheme, uriAmountParam, decimals } = coin;
  // Gives "monero:…?tx_amount=0.25" for 0.25 XMR. fmtAmount writes small amounts out in full,
  // where plain conversion would turn 0.0000001 into "1e-7".
  return `${uriScheme}:${address}?${uriAmountParam}=${fmtAmount(amount, decimals)}`;
}

function coinDepositNotice({ coin, estimate, min, max }: CoinPlan): string {
  // Without limits this is 0, and the sentence about worthless payments is left out.
  const minQusd = estimate.limits?.minQusd ?? 0;
  const worthless = ` A payment worth less than ${fmtAmount(minQusd, QUSD_DECIMALS)} qUSD isn't converted.`;
  return (
    `Send one payment${rangeText(coin, min, max)}, and use this address for this swap only.` +
    (minQusd > 0 ? worthless : "") +
    " The qUSD amount is set when the payment confirms."
  );
}

/**
 * A bound of 0 is unknown and isn't mentioned. A range of 0.01 to 2 XMR gives " between 0.01 and 2
 * XMR"; the leading space joins it to "Send one payment", and with neither bound the text is
 * empty.
 */
function rangeText({ symbol, decimals }: Coin, min: number, max: number): string {
  const [least, most] = [min, max].map((bound) => fmtAmount(bound, decimals));
  if (min > 0 && max > 0) return ` between ${least} and ${most} ${symbol}`;
  if (max > 0) return ` of at most ${most} ${symbol}`;
  return min > 0 ? ` of at least ${least} ${symbol}` : "";
}

/**
 * Status 400 is for what the user entered; an answer from the bridge that can't be verified gets
 * 502 instead.
 */
function refusal(message: string): ProviderError {
  return new ProviderError(message, 400);
}
