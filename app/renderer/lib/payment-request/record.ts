import type { Chain } from "../../../contract/networks.js";

export type PaymentCoin = Chain | "zcash" | "tron" | "bitcoinCash" | "ton";

export type PaymentProblem =
  | "multipleRecipients"
  | "unsupportedRequirement"
  | "paymentId"
  | "memoNotAllowed"
  | "invalidMemo"
  | "invalidAmount"
  | "malformed"
  | "walletConnect";

/** What a scanned or pasted text asks for. */
export interface ParsedPaymentRequest {
  /** Empty if the text names no destination. */
  address: string;
  /** In whole coins, as decimal text. */
  amount: string | null;
  /** In atomic units, if the number of decimals isn't known here. */
  atomicAmount: string | null;
  /** A Zano asset's id, or "ethereum:" followed by a token's contract address. */
  assetId: string | null;
  /** Older web links name the asset by its ticker. */
  assetTicker: string | null;
  /** The chain that the code names. */
  coin: PaymentCoin | null;
  /** The id of the chain that an Ethereum code names (EIP-155). */
  chainId: number | null;
  /** "send" means a payment. */
  action: string | null;
  /** The text that the payee needs with the payment: a memo, a comment or a destination tag. */
  memo: string | null;
  /** Set if the code must be refused. */
  problem: PaymentProblem | null;
  scheme: string | null;
}

export function makeRequest(fields: Partial<ParsedPaymentRequest> = {}): ParsedPaymentRequest {
  return {
    address: "",
    amount: null,
    atomicAmount: null,
    assetId: null,
    assetTicker: null,
    coin: null,
    chainId: null,
    action: null,
    memo: null,
    problem: null,
    scheme: null,
    ...fields,
  };
}
