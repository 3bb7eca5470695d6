// Moves the exchanges' orders along until they're paid out, once their deposits are known.
import { randomBytes } from "node:crypto";
import type { SwapStatus } from "../../app/contract/records/swap.js";
import type { createSwapExchanges } from "../swap-exchanges/index.js";
import type { PayOut } from "./pay-out.js";

type Exchanges = Pick<ReturnType<typeof createSwapExchanges>, "orders" | "requests">;

const NEXT: Partial<Record<SwapStatus, SwapStatus>> = {
  waiting: "confirming",
  confirming: "exchanging",
  exchanging: "sending",
  sending: "success",
};

export function followExchanges({ orders, requests }: Exchanges, payOut: PayOut) {
  /** A wallet that has paid names the deposit when it asks for the order's status. */
  function findDeposit(id: string): string {
    const told = requests
      .map(({ query }) => query as Record<string, string>)
      .findLast((query) => query.id === id && query.depositHash);
    return told?.depositHash ?? "";
  }

  function findWish(payoutAddress: string): Record<string, string> {
    const made = requests
      .map(({ body }) => Object(body) as Record<string, string>)
      .findLast(({ withdrawalAddress }) => withdrawalAddress === payoutAddress);
    return made ?? {};
  }

  return {
    /** Moves every order that is paid one step on. */
    proceed(): void {
      for (const order of orders.values()) {
        order.depositHash ||= findDeposit(order.id);
        const next = order.depositHash ? NEXT[order.status] : undefined;
        if (!next) continue;
        order.status = next;
        if (next !== "sending") continue;
        const { coinTo: coin = "", networkTo: network = "" } = findWish(order.payoutAddress);
        payOut({ coin, network, address: order.payoutAddress, amount: order.amountTo }).then(
          (hash) => (order.payoutHash = hash),
          () => (order.status = "failed"),
        );
      }
    },
    /** Pays an order as from another wallet. Returns false for an order that isn't one of these. */
    pay(id: string): boolean {
      const order = orders.get(id);
      if (order) order.depositHash ||= randomBytes(32).toString("hex");
      return order !== undefined;
    },
  };
}
