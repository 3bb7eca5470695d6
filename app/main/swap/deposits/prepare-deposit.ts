// Encodes the transactions of a deposit. A server only provides the bridge's key and the addresses of its
// router and exchange, and the vault has to vouch for these addresses. Everything else is built here.
import { randomUUID } from "node:crypto";
import { BRIDGE_VAULT_ADDRESS } from "../../../contract/build-settings.js";
import { checksumAddress } from "../../../contract/ethereum-address.js";
import { asText } from "../read-values.js";
import { amountProblem, toUnits } from "./amounts.js";
import { exchange, router, toHex, token as tokenContract } from "./contracts.js";
import { buildPayload, encryptPayload } from "./envelope.js";
import type { BridgeTransaction } from "./signer.js";
import { DAI_ERC20, type DepositToken, depositToken } from "./tokens.js";

const DEADLINE_SECS = 600;
/** The fee of the pool that swaps the stablecoin for DAI: 0.01 %. */
const UNISWAP_POOL_FEE = 100n;
const SLIPPAGE_BPS = 50n;
const BPS_DENOM = 10_000n;
/** DAI has 18 decimals, the stablecoins have 6. */
const DAI_PER_UNIT = 10n ** 12n;

export interface DepositRequest {
  /** The bridge's `applicationData`. */
  appData: Record<string, unknown>;
  tokenSymbol: string;
  /** A decimal string. */
  amount: string;
  ethAccount: string;
  zanoAddress: string;
  /** "ZANO" for a payout in ZANO; anything else means qUSD. */
  destinationAsset?: string;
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
  approveTx: (amountUnits: bigint) => BridgeTransaction;
  /**
   * The envelope and the uuid stay the same, so the deposit can be encoded again right before it is sent.
   * `atMs` is the chain's time, in epoch milliseconds.
   */
  depositTxFor: (atMs: number) => BridgeTransaction;
  /** When the router starts to refuse a deposit that was encoded at `atMs`, also in the chain's time. */
  depositValidUntil: (atMs: number) => number;
}

/** Signs and sends nothing. Throws errors worded for the user. */
export function prepareDeposit(request: DepositRequest): PreparedDeposit {
  const { appData, tokenSymbol, amount, zanoAddress, destinationAsset = "" } = request;
  const token = depositToken(tokenSymbol);
  if (!token) throw new Error(`Unsupported deposit token: ${tokenSymbol}`);
  const rsaPublicKey = asText(appData.rsaPublicKey);
  if (!rsaPublicKey) throw new Error("The bridge did not provide an encryption key.");
  const contracts = readContracts(appData);
  if (!zanoAddress) throw new Error("This wallet's Zano address is not available yet.");
  const problem = amountProblem(amount, token);
  if (problem) throw new Error(problem);

  const uuid = randomUUID();
  const account = checksumAddress(request.ethAccount);
  const amountUnits = toUnits(amount, token.decimals);
  const minDaiOut = minDaiOutFor(amountUnits);
  const payload = buildPayload({
    uuid,
    ethAccount: account,
    zanoAddress,
    tokenAddress: token.address,
    amountUnits,
    minDaiOut,
    destinationAsset,
  });
  const encryptedPayload = encryptPayload(payload, rsaPublicKey);
  const { routerContract, swapTarget } = contracts;
  const callTo = (to: string, data: Uint8Array): BridgeTransaction => ({
    from: account,
    to,
    data: toHex(data),
    value: "0x0",
  });

  return {
    uuid,
    token,
    amountUnits,
    envelopeLength: encryptedPayload.length,
    account,
    ...contracts,
    approveTx(amount) {
      const data = tokenContract.approve.encodeInput({ spender: routerContract, amount });
      return callTo(token.address, data);
    },
    depositTxFor(atMs) {
      const deadline = BigInt(deadlineSecs(atMs));
      const swapCalldata = exchange.exactInputSingle.encodeInput({
        tokenIn: token.address,
        tokenOut: DAI_ERC20,
        fee: UNISWAP_POOL_FEE,
        // The router passes the DAI on to the bridge in the same call.
        recipient: routerContract,
        deadline,
        amountIn: amountUnits,
        amountOutMinimum: minDaiOut,
        sqrtPriceLimitX96: 0n,
      });
      const data = router.depositTokenForDai.encodeInput({
        tokenIn: token.address,
        amountIn: amountUnits,
        minDaiOut,
        beneficiary: account,
        swapTarget,
        swapCalldata,
        encryptedPayload,
        deadline,
      });
      return callTo(routerContract, data);
    },
    depositValidUntil: (atMs) => deadlineSecs(atMs) * 1000,
  };
}

function readContracts(appData: Record<string, unknown>) {
  const routerContract = asText(appData.routerContract);
  const swapTarget = asText(appData.swapTarget);
  const bridgeContract = asText(appData.bridgeContract);
  if (!routerContract || !swapTarget || !bridgeContract) {
    throw new Error("The bridge did not provide its contract addresses.");
  }
  if (bridgeContract.toLowerCase() !== BRIDGE_VAULT_ADDRESS.toLowerCase()) {
    throw new Error(
      "The bridge uses a different vault than the one this version of the application knows, so nothing was sent. Check for an update before you try again.",
    );
  }
  return {
    routerContract: checksumAddress(routerContract),
    swapTarget: checksumAddress(swapTarget),
    bridgeContract: checksumAddress(bridgeContract),
  };
}

/** One to one, minus the accepted slippage. */
function minDaiOutFor(amountUnits: bigint): bigint {
  return (amountUnits * DAI_PER_UNIT * (BPS_DENOM - SLIPPAGE_BPS)) / BPS_DENOM;
}

function deadlineSecs(atMs: number): number {
  return Math.floor(atMs / 1000) + DEADLINE_SECS;
}
