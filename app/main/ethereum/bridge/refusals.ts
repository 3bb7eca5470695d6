// The reasons why the open wallet can't make a deposit. They are checked before anything is signed, not when
// half of it is paid.
import type {
  BridgeDepositTarget,
  BridgeRefusal,
} from "../../../contract/records/bridge-deposit.js";
import type { EthereumState } from "../../../contract/records/ethereum.js";
import { refuse, refuseAmount } from "../../swap/deposit-run/check-request.js";
import { toUnits } from "../../swap/deposits/amounts.js";
import { describeGasShortage } from "../../swap/deposits/gas-funds.js";
import { depositToken } from "../../swap/deposits/tokens.js";
import { readTokenBalance } from "../engine/index.js";
import type { BridgeFee } from "./fee-quotes.js";

export function refuseWithoutWallet({ address, status }: EthereumState): BridgeRefusal | null {
  const isOpen = address && status !== "stopped" && status !== "opening";
  return isOpen ? null : refuse("Open your Ethereum wallet first.", "ETH_NO_WALLET");
}

export function refuseDeposit(
  { network }: EthereumState,
  target: BridgeDepositTarget,
): BridgeRefusal | null {
  if (network !== "mainnet") {
    return refuse(
      `Bridge deposits can only be signed from an Ethereum mainnet wallet — this wallet is on ${network}.`,
      "ETH_WRONG_NETWORK",
    );
  }
  if (!depositToken(target.token)) return refuse(`Unsupported deposit token: ${target.token}`);
  return refuseAmount(target);
}

/** Asks the chain, because the wallet's own figures are as old as the last refresh. */
export async function refuseForTokens(
  owner: string,
  { token, amount }: BridgeDepositTarget,
): Promise<BridgeRefusal | null> {
  const { symbol, address: tokenAddress, decimals } = depositToken(token)!;
  let balance: bigint;
  try {
    balance = await readTokenBalance({ tokenAddress, owner });
  } catch (error) {
    console.warn(`[bridge] could not read the ${symbol} balance:`, (error as Error).message);
    return refuseUnreadable(symbol);
  }
  if (balance >= toUnits(amount, decimals)) return null;
  return refuse(`This wallet doesn't hold ${amount} ${symbol}.`, "ETH_INSUFFICIENT_TOKEN");
}

/** Without the full maximum cost, the wallet could pay for an approval and then not for the deposit. */
export function refuseForGas(
  { balance }: EthereumState,
  { totalWei }: BridgeFee,
): BridgeRefusal | null {
  if (!balance) return refuseUnreadable("ETH");
  if (BigInt(balance.spendableWei ?? balance.wei) >= totalWei) return null;
  return refuse(describeGasShortage(totalWei), "ETH_INSUFFICIENT_GAS");
}

function refuseUnreadable(symbol: string): BridgeRefusal {
  return refuse(
    `The wallet could not read its ${symbol} balance from the Ethereum network. Nothing was sent. Try again in a moment.`,
    "ETH_BALANCE_UNREADABLE",
  );
}
