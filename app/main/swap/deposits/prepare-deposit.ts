import type { BridgeTransaction } from "./signer.js";
import type { DepositToken } from "./tokens.js";

export interface DepositRequest {
  /** The bridge's `applicationData`. */
  appData: Record<string, unknown>;
  tokenSymbol: string;
  /** Decimal text. */
  amount: string;
  ethAccount: string;
  zanoAddress: string;
  /** "ZANO" to be paid in ZANO; anything else is paid in qUSD. */
  destinationAsset?: string;
  /** In epoch milliseconds. */
  now?: number;
}

export interface PreparedDeposit {
  /** The only key by which the bridge's payout can be found. */
  uuid: string;
  token: DepositToken;
  amountUnits: bigint;
  envelopeLength: number;
  account: string;
  routerContract: string;
  bridgeContract: string;
  swapTarget: string;
  approveTx(amountUnits: bigint): BridgeTransaction;
  /** The router refuses it 10 minutes after `atMs`. Envelope and uuid are always the same. */
  depositTxFor(atMs?: number): BridgeTransaction;
  /** In epoch milliseconds. */
  depositValidUntil(atMs?: number): number;
}

/** Signs and sends nothing. Fails with a sentence for the user. */
export function prepareDeposit(request: DepositRequest): PreparedDeposit {
  throw new Error(`A deposit of ${request.tokenSymbol} can't be prepared yet`);
}
