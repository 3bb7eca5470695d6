// Moves the swaps of the stablecoin's bridge along until they're paid out. It sees the deposits on Ethereum and
// Zano; deposits of other coins are made with `pay`.
import { randomBytes, randomUUID } from "node:crypto";
import { ZANO_ASSET_IDS } from "../../app/contract/build-settings.js";
import type { addBridge } from "../ethereum/bridge.js";
import type { startStablecoinBridge } from "../stablecoin-bridge/index.js";
import type { SwapSession } from "../stablecoin-bridge/orders.js";
import { splitAddress } from "../zano-address.js";
import type { ZanoNetwork } from "../zano-network.js";
import type { PayOut } from "./pay-out.js";

interface BridgeOptions {
  bridge: Awaited<ReturnType<typeof startStablecoinBridge>>;
  contracts: Awaited<ReturnType<typeof addBridge>>;
  zano: ZanoNetwork;
  payOut: PayOut;
}

interface Swap {
  /** What the bridge reports to its clients. */
  told: { status?: unknown };
  /** Returns the fields that the bridge reports from then on. */
  payOut: () => Promise<object>;
}

type Route = Record<"destinationChain" | "destinationAccount" | "destinationAsset", string>;

/**
 * A swap's status rises by one with each step, and the payout happens on the way from 2 to 3. Both
 * 3 and -1 end the swap: `proceed` doesn't put it back in the queue.
 */
const PAID_OUT = 3;
const FAILED = -1;
/** The smallest units in one token, for deposits as for payouts. */
const TOKEN_UNIT = 10 ** 6;
/**
 * On Zano, qUSD has four decimals: an output of 25,000 units is 2.5 qUSD.
 */
const QUSD_UNIT = 10 ** 4;
/** How much of each coin `pay` deposits. */
const COIN_DEPOSIT = { btc: 0.01, xmr: 1, zec: 1 };

export function followBridge({ bridge, contracts, zano, payOut }: BridgeOptions) {
  const { answers, orders, market } = bridge;
  const swaps: Swap[] = [];
  // By payment id. Entries stay after a deposit, so one route can take several.
  const routes = new Map<string, { route: Route; address: string }>();
  // The hashes of the Zano payments that already have a swap. `seeZano` goes through the payments
  // again at every step and would otherwise pay them out again.
  const seen = new Set<string>();

  answers["/application-data"] = () => ({ payload: contracts.applicationData });
  // Read before the entry is replaced, since the new handler calls the old one to open the route.
  const openRoute = answers["/initiate-swap-route"]!;
  answers["/initiate-swap-route"] = (given, asked) => {
    const reply = openRoute(given, asked);
    // Payments are looked up by the standard address, so the payment id has to be kept beside it
    // to tell the routes apart.
    const address = splitAddress(String(reply.integratedAddress))!.standard;
    routes.set(String(reply.paymentId), { route: given as Route, address });
    return reply;
  };

  /** Pays out a deposit's value on Zano. */
  function credit(uuid: string, address: unknown, qusd: number, asset = "QUSD"): void {
    // One object in two places: the bridge's settlements and the queue. `goOn` changes it in
    // place, which is how the new status gets into the bridge's reports.
    const told: Record<string, unknown> = { status: 0, asset };
    // With a `zanoPrice` of 10, a value of 50 qUSD pays 5 ZANO.
    const amount = asset === "ZANO" ? qusd / market.zanoPrice : qusd;
    orders.settlements.set(uuid, told);
    swaps.push({
      told,
      payOut: async () => {
        const payout = { coin: asset, network: "ZANO", address: String(address), amount };
        return { amount, zanoTxid: await payOut(payout) };
      },
    });
  }

  async function seeEthereum(): Promise<void> {
    for (const { payload, amountIn } of await contracts.deposits()) {
      const { uuid, zanoAddress, destinationAsset } = payload as Record<string, string>;
      // The settlement that `credit` stores marks a deposit as seen. There is no `await` between
      // this check and that entry, so two overlapping calls can't credit one deposit twice.
      if (orders.settlements.has(uuid!)) continue;
      // With a `sell` of 0.99, a deposit of 25,000,000 units is 25 tokens and credits 24.75 qUSD.
      credit(uuid!, zanoAddress, (Number(amountIn) / TOKEN_UNIT) * market.sell, destinationAsset);
    }
  }

  function seeZano(): void {
    for (const [paymentId, { route, address }] of routes) {
      for (const { hash, output } of zano.paymentsTo(address)) {
        const isOurs = output.paymentId === paymentId && output.assetId === ZANO_ASSET_IDS.qUSD;
        if (!isOurs || seen.has(hash)) continue;
        seen.add(hash);
        const qusd = Number(output.amount) / QUSD_UNIT;
        const session = orders.receive(paymentId, { qusd, at: Date.now(), hash });
        // The session itself serves as `told`, so later steps write the status, the delivered
        // amount and the payout's hash into it.
        swaps.push({ told: session, payOut: () => payRoute(route, qusd) });
      }
    }
  }

  async function payRoute(route: Route, qusd: number): Promise<Partial<SwapSession>> {
    const { destinationChain, destinationAccount: address, destinationAsset } = route;
    // An asset that the market doesn't list as a coin is paid in USDC.
    const isCoin = destinationAsset in market.coins;
    // At a price of 150, 300 qUSD buy 2 of the coin. For USDC, `buy` is the price of one in qUSD.
    const amount = isCoin ? qusd / market.coins[destinationAsset]!.price : qusd / market.buy;
    const coin = isCoin ? destinationAsset : "USDC";
    // `createPayOut` knows this network as "ETH". Under the longer name it would pay nothing and
    // make up a hash.
    const network = destinationChain === "ETHEREUM" ? "ETH" : destinationChain;
    const counterChainTxId = await payOut({ coin, network, address, amount });
    // In millionths for coins too: 2.5 becomes 2,500,000.
    return { deliveredAmount: Math.round(amount * TOKEN_UNIT), counterChainTxId };
  }

  async function goOn({ told, payOut }: Swap): Promise<void> {
    const next = Number(told.status) + 1;
    // The result is spread after `status` below, so a failed payout replaces the 3 with -1. It
    // isn't tried again.
    const more = next === PAID_OUT ? await payOut().catch(() => ({ status: FAILED })) : {};
    Object.assign(told, { status: next, ...more });
  }

  return {
    /** Moves every swap one step on. */
    proceed(): void {
      // Zano deposits are found at once and take their first step in this same call. Those on
      // Ethereum arrive after an `await`, when the queue has been emptied, and wait for the next
      // call.
      seeZano();
      seeEthereum().catch((error) => console.warn("[bridge stand-in]", error));
      // Takes all swaps out of the queue while they move. A payout that lasts longer than a step
      // therefore can't be started a second time by the next call.
      for (const swap of swaps.splice(0)) {
        void goOn(swap).then(() => {
          const status = Number(swap.told.status);
          if (status >= 0 && status < PAID_OUT) swaps.push(swap);
        });
      }
    },
    /** Pays an order that has a coin's address, as from another wallet. Returns false for any other order. */
    pay(id: string): boolean {
      // "coin:btc:abc" gives the key "btc/abc". An id of another form gives "/", which finds no
      // deposit.
      const [, path = "", depositId = ""] = /^coin:([^:]+):(.+)$/.exec(id) ?? [];
      const deposit = orders.coinDeposits.get(`${path}/${depositId}`);
      // A deposit that is already paid counts as known, but isn't paid twice.
      if (!deposit || deposit.status !== "WAITING") return deposit !== undefined;
      const symbol = path.toUpperCase();
      const received = COIN_DEPOSIT[path as keyof typeof COIN_DEPOSIT];
      // At a price of 60,000, 0.01 BTC credit 600 qUSD.
      const qusdCredit = received * (market.coins[symbol]?.price ?? 0);
      const swapUuid = randomUUID();
      // The name of the amount's field is built from the path: "btc" gives `receivedBtc`. The
      // `swapUuid` leads from the deposit to the settlement that `credit` stores under it.
      Object.assign(deposit, {
        status: "CONFIRMED",
        [`received${symbol[0]}${path.slice(1)}`]: received,
        txid: randomBytes(32).toString("hex"),
        settlements: [{ paid: true, swapUuid, qusdCredit }],
      });
      credit(swapUuid, deposit.zanoAddress, qusdCredit);
      return true;
    },
  };
}
