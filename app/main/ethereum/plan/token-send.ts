import { addr } from "micro-eth-signer";
import { roughEth } from "../amounts.js";
import type { EthTxPlan } from "../model.js";
import { erc20TransferData } from "../tokens/erc20.js";
import { type TransactionFields, validateCommon } from "./checks.js";
import { TxPlanError } from "./error.js";

interface Token {
  address: string;
  symbol: string;
  decimals: number;
}

interface TokenSend extends TransactionFields {
  token: Token;
  /** As returned by `chooseTokenAmount`. */
  amountAtomic: bigint;
  /** What pending transactions leave of the ether, to pay the fee with. */
  ethBalanceWei: bigint;
  sweep?: boolean;
}

/** `to` is the payee; the transaction itself goes to the token's contract. */
export function planTokenSend({
  token: { address, symbol, decimals },
  amountAtomic,
  ethBalanceWei,
  sweep = false,
  ...fields
}: TokenSend): Extract<EthTxPlan, { type: "token" }> {
  const { to: recipient, ...common } = validateCommon(fields);
  const { maxCostWei } = common;
  if (maxCostWei > ethBalanceWei) {
    // The fee may have risen by the time that more ether arrives.
    const enoughWei = 2n * maxCostWei - ethBalanceWei;
    throw new TxPlanError(
      "insufficient-eth-for-gas",
      `Not enough ETH to pay the network fee for this token send: add about ${roughEth(enoughWei)} ETH`,
      { availableWei: ethBalanceWei, maxCostWei },
    );
  }
  const contract = addr.addChecksum(address);
  return Object.freeze({
    type: "token",
    ...common,
    to: contract,
    recipient,
    token: Object.freeze({ address: contract, symbol, decimals }),
    amountAtomic,
    valueWei: 0n,
    data: erc20TransferData(recipient, amountAtomic),
    sweep,
  });
}

/** Runs before the gas is estimated, since a contract that refuses gives no reason. */
export function chooseTokenAmount({
  token: { symbol },
  amountAtomic,
  balanceAtomic,
}: {
  token: Token;
  /** Null means the whole balance. */
  amountAtomic: bigint | null;
  /** What pending transactions leave of the token balance. */
  balanceAtomic: bigint;
}): bigint {
  const refuse = (message: string) =>
    new TxPlanError("insufficient-token-funds", message, { availableAtomic: balanceAtomic });
  const name = symbol || "tokens";
  if (amountAtomic === null) {
    if (balanceAtomic === 0n) throw refuse(`No ${name} available to send`);
    return balanceAtomic;
  }
  if (amountAtomic > balanceAtomic) throw refuse(`Not enough ${name} to send`);
  if (amountAtomic === 0n) throw new TxPlanError("bad-amount", "Amount must be greater than zero");
  return amountAtomic;
}
