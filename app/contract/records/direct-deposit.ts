import type { Failure } from "./application.js";
import type { DirectDepositAccount } from "./configuration.js";

export type DirectDepositAnswer<Data = void> = { ok: true; data: Data } | DirectDepositFailure;

export interface DirectDepositFailure extends Failure {
  /** The HTTP status of the service's answer; 0 when none came, null when it failed for another reason. */
  status: number | null;
  /** The service's answer, if it was JSON. */
  payload?: unknown;
}

export interface DirectDepositStatus {
  /** One switch for all wallets. */
  enabled: boolean;
  /** The application knows where the service is. */
  proxyConfigured: boolean;
  /** The account of the requested wallet; it stays when the feature is switched off. */
  account: DepositAccount | null;
}

export type DepositAccount = Omit<DirectDepositAccount, "createdAt">;
