// What has to be paid for an order, and where it pays out. The card, the confirmation and the payment all use
// this.
import { atomicToDisplayString } from "../../amounts/currency.js";
import { atomicFromDecimal, plainDecimal, roundUpToDecimals } from "../amounts.js";
import { findDecimals } from "../asset-decimals.js";
import { readCode, readDepositAddress, readForm, readText } from "../read-values.js";
import type { SwapOrder, SwapOrderDeposit } from "./order.js";
import { isSamePayoutAccount } from "./same-account.js";

/** An asset that the page's wallet can pay a deposit in. */
export interface PayAsset {
  coin: string;
  network: string;
  ticker: string;
  decimals: number;
  /** Only for an asset on the Zano network. */
  assetId?: string;
  /** Only for an Ethereum token. */
  tokenAddress?: string;
}

export interface RecordedDeposit extends SwapOrderDeposit {
  /** False for an older order, whose deposit wasn't fixed when it was created. */
  sealed: boolean;
}

export interface DepositInstructions extends RecordedDeposit {
  /** Null if this wallet can't pay it. */
  amountAtomic: bigint | null;
  asset: PayAsset | null;
  /** Unlike `uri`, this never contradicts the card. */
  qrText: string;
}

const PAYMENT_LINK = /^[a-z]+:([^?#]+)(?:\?([^#]*))?$/i;
const AMOUNT_PARAMETERS = ["amount", "tx_amount"];

/** The amount is what this wallet pays, exact to the asset's last decimal. */
export function depositInstructions(
  order: SwapOrder,
  assets: readonly PayAsset[],
): Readonly<DepositInstructions> {
  const deposit = recordedDeposit(order);
  const asset = order.direction === "out" ? findAsset(deposit, assets) : null;
  let amount = payableAmount(order);
  let amountAtomic: bigint | null = null;
  if (asset) {
    amountAtomic = atomicFromDecimal(deposit.amount, asset.decimals);
    amount = amountAtomic === null ? "" : atomicToDisplayString(amountAtomic, asset.decimals);
  }
  const qrText = describeInQr(deposit, amount);
  return { ...deposit, amount, amountAtomic, asset, qrText };
}

/** Rounds what a service names to what can be paid: it may have more decimals than the asset. */
export function payableAmount(order: SwapOrder, amount = recordedDeposit(order).amount): string {
  const { coinFrom: coin, networkFrom: network } = recordedDeposit(order);
  const decimals = findDecimals({ coin, network });
  if (decimals === undefined) return amount;
  if (order.direction !== "out") return roundUpToDecimals(amount, decimals);
  // This wallet pays the nearest amount: rounded up, a whole balance might not suffice.
  return atomicToDisplayString(atomicFromDecimal(amount, decimals) ?? 0n, decimals);
}

/** An older order, whose deposit wasn't fixed, only has what the provider said last. */
export function recordedDeposit(order: SwapOrder): RecordedDeposit {
  const { deposit, envelope } = order;
  if (deposit) return { ...deposit, sealed: true };
  return {
    sealed: false,
    address: readDepositAddress(envelope.depositAddress, envelope.depositExtraId),
    extraId: readForm("memo", envelope.depositExtraId),
    amount: plainDecimal(envelope.amount) || plainDecimal(order.amount),
    altAddress: readForm("address", envelope.depositAltAddress),
    uri: readText(envelope.depositUri),
    notice: readText(envelope.depositNotice),
    ...pairOf(order),
    expiresAt: 0,
  };
}

export function pairOf(order: SwapOrder) {
  return {
    coinFrom: readCode(order.coinFrom),
    networkFrom: readCode(order.networkFrom),
    coinTo: readCode(order.coinTo),
    networkTo: readCode(order.networkTo),
  };
}

/**
 * `entered` is what the user typed, if the provider resolved it to another address. `ownAddress` is this
 * wallet's, for an order that pays out to it.
 */
export function swapPayoutDestination(
  { deposit, asked, envelope, withdrawalAddress }: SwapOrder,
  ownAddress = "",
): { address: string; entered: string } {
  const address = deposit?.payoutAddress;
  if (address) {
    const entered = asked?.payoutAddress ?? "";
    return { address, entered: isSamePayoutAccount(entered, address) ? "" : entered };
  }
  const named = [envelope.payoutAddress, envelope.withdrawalAddress].map((text) =>
    readForm("address", text),
  );
  return { address: readText(withdrawalAddress) || named.find(Boolean) || ownAddress, entered: "" };
}

function findAsset(
  { coinFrom, networkFrom }: Pick<SwapOrderDeposit, "coinFrom" | "networkFrom">,
  assets: readonly PayAsset[],
): PayAsset | null {
  return assets.find(({ coin, network }) => coin === coinFrom && network === networkFrom) ?? null;
}

/**
 * Uses the provider's link only if it asks for what the card says, and nothing else. Its amount may have more
 * decimals than a wallet accepts, so the card's replaces it.
 */
function describeInQr({ uri, address, amount: asked }: SwapOrderDeposit, amount: string): string {
  const [, path, query = ""] = PAYMENT_LINK.exec(uri) ?? [];
  if (!address || path !== address) return address;
  const isTrue = query
    .split("&")
    .filter(Boolean)
    .every((parameter) => {
      const [key = "", ...value] = parameter.split("=");
      const named = plainDecimal(value.join("="));
      return AMOUNT_PARAMETERS.includes(key) && amount && [amount, asked].includes(named);
    });
  return isTrue ? uri.replace(/(?<=[?&](?:tx_)?amount=)[^&]+/g, amount) : address;
}
