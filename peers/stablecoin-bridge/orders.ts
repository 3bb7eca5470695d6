// Swaps in progress: routes that take qUSD, addresses that take coins, and what happens to each deposit.
import { isDeepStrictEqual } from "node:util";
import { keccak_256 } from "@noble/hashes/sha3.js";
import { base58xmr, bech32, bech32m, hex } from "@scure/base";
import { formatAddress } from "../zano-address.js";
import type { BridgeRoute } from "./route.js";

/** A payment to a route, in the bridge's own fields. */
export interface SwapSession {
  depositTxId: string;
  destinationChain: unknown;
  /** 0 for seen, 3 for paid out, negative for failed. */
  status: number;
  /** In ten-thousandths of a qUSD. */
  depositAmount: number | string;
  deliveredAmount?: number | string;
  counterChainTxId?: string;
  /** In epoch milliseconds. */
  createdAt: number;
}

interface Arrival {
  qusd: number;
  /** In epoch milliseconds. */
  at: number;
  /** The payment on Zano, if there was a real one. */
  hash?: string;
}

type Fields = Record<string, unknown>;

const notFound = { status: 404, message: "Not found" };

export function createOrders() {
  const routes = new Map<string, { given: Fields; sessions: SwapSession[] }>();
  /** What is credited on Zano for a deposit, by the deposit's uuid. */
  const settlements = new Map<string, Fields>();
  /** By the coin's path and the id that tracks the deposit, such as "xmr/0123456789abcdef". */
  const coinDeposits = new Map<string, Fields>();
  let issued = 0;

  const nextId = () => (++issued).toString(16).padStart(16, "0");

  /** The same destination gets the same route again. */
  function openRoute(given: Fields) {
    const found = [...routes].find(([, route]) => isDeepStrictEqual(route.given, given));
    const paymentId = found?.[0] ?? nextId();
    if (!found) routes.set(paymentId, { given, sessions: [] });
    return { paymentId, integratedAddress: formatAddress(Buffer.alloc(64, 7), paymentId) };
  }

  function issueAddress(path: string, { zanoAddress, destinationAsset }: Fields) {
    const paymentId = nextId();
    const address = coinAddress(path, paymentId);
    const counts = { confirmations: 0, confirmationsRequired: 10, settlements: [] };
    const bound = { address, zanoAddress, destinationAsset, status: "WAITING", ...counts };
    const deposit = path === "xmr" ? { ...bound, paymentId } : bound;
    coinDeposits.set(`${path}/${path === "xmr" ? paymentId : address}`, deposit);
    return { payload: deposit };
  }

  const answers: Record<string, BridgeRoute> = {
    "/initiate-swap-route": openRoute,
    "/swap-route": (_, { id, query }) => {
      const route = routes.get(id);
      const after = Number(query.get("after") ?? 0);
      const swapSessions = route?.sessions.filter(({ createdAt }) => createdAt > after);
      return swapSessions ? { swapSessions } : notFound;
    },
    "/swap-session": (_, { id }) => {
      const sessions = [...routes.values()].flatMap((route) => route.sessions);
      const payload = sessions.find(({ depositTxId }) => depositTxId === id);
      return payload ? { payload } : notFound;
    },
    "/zano-side-uuid": (_, { id }) => {
      const payload = settlements.get(id);
      return payload ? { payload } : notFound;
    },
  };
  for (const path of ["xmr", "btc", "zec"]) {
    answers[`/${path}/deposit-address`] = (given) => issueAddress(path, given);
    answers[`/${path}/deposit`] = (_, { id }) => {
      const payload = coinDeposits.get(`${path}/${id}`);
      return payload ? { payload } : notFound;
    };
  }

  return {
    answers,
    settlements,
    coinDeposits,
    /** Records qUSD that arrived on a route. Its further progress is made by changing the session. */
    receive(paymentId: string, { qusd, at, hash }: Arrival): SwapSession {
      const route = routes.get(paymentId)!;
      const count = route.sessions.length;
      const session: SwapSession = {
        depositTxId: hash ?? hex.encode(keccak_256(Buffer.from(`${paymentId} ${count}`))),
        destinationChain: route.given.destinationChain,
        status: 0,
        depositAmount: Math.round(qusd * 10_000),
        createdAt: at,
      };
      route.sessions.push(session);
      return session;
    },
  };
}

/** A well-formed address without known keys. */
function coinAddress(path: string, paymentId: string): string {
  const id = Buffer.from(paymentId, "hex");
  if (path === "btc") return bech32.encode("bc", [0, ...bech32.toWords(Buffer.alloc(20, id))]);
  if (path === "zec") return bech32m.encode("u", bech32m.toWords(Buffer.alloc(61, id)), false);
  // Monero's wallet program pays only to keys that are points of its curve, as these are.
  const body = Buffer.concat([Buffer.of(19), Buffer.alloc(64, 9), id]);
  return base58xmr.encode(Buffer.concat([body, keccak_256(body).subarray(0, 4)]));
}
