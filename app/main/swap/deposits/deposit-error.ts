import type { MissingReceipt } from "./signer.js";

export type DepositErrorCode =
  | "ALLOWANCE_TOO_LOW"
  | "CANCELLED"
  | "ESTIMATE_REVERTED"
  | "ETH_INSUFFICIENT_GAS"
  | "TX_REVERTED"
  | "TX_UNCONFIRMED"
  | "TX_NOT_SENT"
  | "TX_REPLACED"
  | "TX_TIMEOUT";

/** Its message is worded for the user. */
export class DepositError extends Error {
  override readonly name = "DepositError";
  /** Set once the signing wallet has been given the deposit: it may have been sent. */
  uuid?: string;
  /** Null if the wallet's answer was lost. */
  depositTxHash?: string | null;

  constructor(
    readonly code: DepositErrorCode,
    message: string,
  ) {
    super(message);
  }
}

export function cancelled(): DepositError {
  return new DepositError("CANCELLED", "The deposit was cancelled.");
}

export function timedOut(): DepositError {
  return new DepositError(
    "TX_TIMEOUT",
    "Timed out waiting for the transaction to confirm. Check your wallet before retrying.",
  );
}

/** Explains why an outside wallet's refusal isn't taken at its word. `isSeen` is undefined if no endpoint could tell. */
export function disputed(what: "approval" | "deposit", isSeen: true | undefined): DepositError {
  const doubt = isSeen
    ? `its account has a new transaction, which may be the ${what}`
    : "no Ethereum endpoint could confirm that it sent nothing";
  const advice =
    what === "deposit"
      ? "Check that wallet's history before you deposit again."
      : "Nothing was deposited. Wait until that transaction has confirmed, then start again.";
  return new DepositError(
    "TX_UNCONFIRMED",
    `Your wallet reports that it refused, but ${doubt}. ${advice}`,
  );
}

/** Explains why the wallet no longer waits for a transaction that it had sent. */
export function givenUp(what: "approval" | "deposit", fate: MissingReceipt): DepositError {
  if (fate.status === "replaced") {
    if (what === "deposit" && fate.by === "other") {
      return new DepositError(
        "TX_UNCONFIRMED",
        "Another transaction from this account took the deposit's place. If that was the same deposit with a higher fee, the bridge still gets it: check your history before you deposit again.",
      );
    }
    const other =
      fate.by === "stopped"
        ? "another transaction from this account, which the wallet had stopped sending, went through after all and took its place"
        : "another transaction from this account took its place";
    const message = `The ${what} was not made: ${other}. Nothing was deposited.`;
    return new DepositError("TX_REPLACED", message);
  }
  if (fate.status === "unsent") {
    const reason = fate.reason
      ? `an Ethereum node refused it (${fate.reason})`
      : "no Ethereum endpoint has it";
    const message = `The ${what} was not sent: ${reason}. Nothing was deposited.`;
    return new DepositError("TX_NOT_SENT", message);
  }
  const message =
    what === "deposit"
      ? "The wallet could not confirm that the deposit reached the network, and has stopped sending it. It may still go through: check your history before you deposit again."
      : `The wallet could not confirm that the ${what} reached the network, and has stopped sending it. Nothing was deposited.`;
  return new DepositError("TX_UNCONFIRMED", message);
}
