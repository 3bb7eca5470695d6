// What has to be paid for an order, and where it pays out. The card, the confirmation and the payment all use
// this.
import { atomicToDisplayString } from "../../amounts/currency.js";
import { atomicFromDecimal, plainDecimal } from "../amounts.js";
import { readCode, readText } from "../read-values.js";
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

const PAYMENT_LINK = /^[a-z][a-z0-9+.-]*:([^?#]+)(?:\?([^#]*))?$/i;
const AMOUNT_PARAMETERS = ["amount", "tx_amount"];

/** The amount is what this wallet pays, exact to the asset's last decimal. */
export function depositInstructions(
  order: SwapOrder,
  assets: readonly PayAsset[],
): Readonly<DepositInstructions> {
  const deposit = recordedDeposit(order);
  const asset = order.direction === "out" ? findAsset(deposit, assets) : null;
  let { amount } = deposit;
  let amountAtomic: bigint | null = null;
  if (asset) {
    amountAtomic = atomicFromDecimal(amount, asset.decimals);
    amount = amountAtomic === null ? "" : atomicToDisplayString(amountAtomic, asset.decimals);
  }
  const qrText = describeInQr(deposit.uri, deposit.address, amount);
  return { ...deposit, amount, amountAtomic, asset, qrText };
}

/** An older order, whose deposit wasn't fixed, only has what the provider said last. */
export function recordedDeposit(order: SwapOrder): RecordedDeposit {
  const { deposit, envelope } = order;
  if (deposit) return { ...deposit, sealed: true };
  return {
    sealed: false,
    address: readText(envelope.depositAddress),
    extraId: readText(envelope.depositExtraId),
    amount: plainDecimal(envelope.amount) || plainDecimal(order.amount),
    altAddress: readText(envelope.depositAltAddress),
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
  const named = [withdrawalAddress, envelope.payoutAddress, envelope.withdrawalAddress, ownAddress];
  return { address: named.map(readText).find(Boolean) ?? "", entered: "" };
}

function findAsset(
  { coinFrom, networkFrom }: Pick<SwapOrderDeposit, "coinFrom" | "networkFrom">,
  assets: readonly PayAsset[],
): PayAsset | null {
  return assets.find(({ coin, network }) => coin === coinFrom && network === networkFrom) ?? null;
}

/** Uses the provider's link only if it says what the card says, and nothing else. */
function describeInQr(link: string, address: string, amount: string): string {
  const [, path, query = ""] = PAYMENT_LINK.exec(link) ?? [];
  if (!address || path !== address) return address;
  const isTrue = query
    .split("&")
    .filter(Boolean)
    .every((parameter) => {
      const [key = "", ...value] = parameter.split("=");
      return AMOUNT_PARAMETERS.includes(key) && amount && plainDecimal(value.join("=")) === amount;
    });
  return isTrue ? link : address;
}
