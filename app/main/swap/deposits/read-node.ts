import type { BridgeTransaction } from "./signer.js";

/** The Ethereum wallet's own endpoints of the main network; its `RpcManager` is such a set. */
export interface OwnEndpoints {
  readonly endpoints: readonly string[];
  /** Asks one after the other. */
  request(method: string, params: readonly unknown[]): Promise<unknown>;
  requestTo(
    url: string,
    method: string,
    params: readonly unknown[],
    options: { timeoutMs: number },
  ): Promise<unknown>;
}

export interface ReadNodeOptions {
  /** Asked when the read node can't tell. */
  ownEndpoints?: () => OwnEndpoints;
  fetchImpl?: typeof fetch;
}

export interface ReadNode {
  /** Asks the read node alone. */
  ethRpc(method: string, params: readonly unknown[]): Promise<unknown>;
  ethCall(call: Pick<BridgeTransaction, "to" | "data">): Promise<string>;
  /** With room for what changes until the transaction is mined. */
  estimateGas(transaction: BridgeTransaction): Promise<number>;
  /** 0 when it can't be read. */
  feePerGasWei(): Promise<number>;
}

/** Ethereum as the bridge's deposits read it. No signature ever goes there. */
export function createReadNode(options: ReadNodeOptions = {}): ReadNode {
  throw new Error(`There is no read node yet ${typeof options}`);
}
