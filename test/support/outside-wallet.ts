// An Ethereum wallet outside the application, on the node of `bridge-deposits.ts`.
import { ethereum } from "./bridge-deposits.js";
import { randomBytes } from "node:crypto";
import { createOutsideSigner } from "../../app/main/swap/deposit-run/outside-signer.js";
import type {
  OutsideTransaction,
  OutsideWallet,
  TransactionOutcome,
} from "../../app/main/swap/wallet-connect/outside-wallet.js";

export const LOST: TransactionOutcome = { outcome: "unknown" };
export const REFUSED: TransactionOutcome = { outcome: "refused", lacksEther: false };

export interface Phone {
  /** The outcomes of the first requests. The user approves all others. */
  answers?: (
    | TransactionOutcome
    | "approved"
    | ((transaction: OutsideTransaction) => Promise<TransactionOutcome>)
  )[];
  /** The wallet is on another network, and this says whether the user agrees to switch. */
  asksToSwitch?: "yes" | "no";
  isPaired?: boolean;
  wei?: bigint;
}

/** An outside wallet with 10 USDT, enough for one deposit. */
export async function startOutsideWallet({
  answers = [],
  asksToSwitch,
  isPaired = true,
  wei = 10n ** 18n,
}: Phone) {
  const account = `0x${randomBytes(20).toString("hex")}`;
  await ethereum.fund(account, wei);
  await ethereum.fund(account, 10_000_000n, ethereum.tokens.USDT.address);
  const getSession = (onMainnet = !asksToSwitch) =>
    ({
      connected: isPaired,
      account: isPaired ? account.toUpperCase().replace("X", "x") : "",
      chainId: 1,
      onMainnet: isPaired && onMainnet,
      configured: true,
    }) as const;
  let requests = 0;
  const wallet: OutsideWallet = {
    getSession: () => getSession(),
    switchToMainnet: async () => getSession(asksToSwitch === "yes"),
    async requestTransaction(transaction) {
      const { from, to, data } = transaction;
      const answer = answers[requests++] ?? "approved";
      if (typeof answer === "function") return answer(transaction);
      if (answer !== "approved") return answer;
      return { outcome: "sent", hash: await ethereum.send(from, to, 0n, data) };
    },
  };
  return { account, resolveSigner: createOutsideSigner(wallet), countRequests: () => requests };
}
