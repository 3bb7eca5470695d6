// The exchange behind Direct Deposit, as seen through the operator's proxy.
import type { IncomingMessage, ServerResponse } from "node:http";
import { json } from "node:stream/consumers";
import { fail, type HttpFailure } from "../http-failure.js";

export interface DepositPartnerBehaviour {
  /** How every request fails. */
  fails?: HttpFailure;
  /** Every request is refused with this. With `isUp`, the service still reports that it's up. */
  refuses?: { status: number; reply: object; isUp?: boolean };
  /** Leaves the accounts' ids out of its replies. */
  hidesIds?: boolean;
  /** Sends ids as JSON numbers, although they're too large for a number to hold exactly. */
  sendsIdsAsNumbers?: boolean;
  /** Sends addresses as a list of entries, with the coins in lower case. */
  listsAddresses?: boolean;
  /** Returns the first account ever opened, whichever one is asked for. */
  mixesUpAccounts?: boolean;
  /** Holds back every reply until this resolves. */
  waitsFor?: Promise<void>;
}

interface Account {
  user_id: string;
  label: string;
  addresses: Record<string, string>;
  fee: { base_percent: number; floor_usd: number; markup_bps: number };
  min_swap_usd: number;
  /** The latest conversions. */
  swaps: object[];
}

const HEALTH_PATH = "/partner/health";
/** From here on a number can hold only every second integer. */
const FIRST_ID = 2n ** 53n;

export function createDepositPartner() {
  /** May be changed at any time. */
  const behaviour: DepositPartnerBehaviour = {};
  /** By the wallet's Zano address. */
  const accounts = new Map<string, Account>();
  const requests: string[] = [];

  function openAccount(zanoAddress: string, label: string): Account {
    const known = accounts.get(zanoAddress);
    if (known) return known;
    const id = String(FIRST_ID + BigInt(accounts.size));
    const ethereum = `0x${id.padStart(40, "0")}`;
    const account: Account = {
      user_id: id,
      label,
      addresses: {
        BTC: `bc1q${id.padStart(38, "q")}`,
        ETH: ethereum,
        USDT_ETH: ethereum,
        USDC_ETH: ethereum,
        BCH: `q${id.padStart(41, "q")}`,
      },
      fee: { base_percent: 2.5, floor_usd: 0.3, markup_bps: 25 },
      min_swap_usd: 5,
      swaps: [],
    };
    accounts.set(zanoAddress, account);
    return account;
  }

  async function find(request: IncomingMessage): Promise<object | undefined> {
    const route = `${request.method} ${request.url}`;
    if (route === `GET ${HEALTH_PATH}`) return { up: true };
    if (route === "POST /partner/users") {
      const given = (await json(request)) as Record<string, string>;
      return openAccount(given.zano_address!, given.label!);
    }
    const [, id] = /^\w+ \/partner\/users\/(\d+)(?:\/expect-deposit)?$/.exec(route) ?? [];
    const known = [...accounts.values()];
    return behaviour.mixesUpAccounts ? known[0] : known.find((account) => account.user_id === id);
  }

  function write(found: object): string {
    const { user_id: id, addresses, ...rest } = found as Partial<Account>;
    const entries = Object.entries(addresses ?? {});
    const text = JSON.stringify({
      ...rest,
      ...(!behaviour.hidesIds && { user_id: id }),
      addresses: behaviour.listsAddresses
        ? entries.map(([coin, address]) => ({ coin: coin.toLowerCase(), address }))
        : addresses,
    });
    return behaviour.sendsIdsAsNumbers ? text.replace(`"${id}"`, `${id}`) : text;
  }

  /** Handles every request under "/partner/". */
  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    requests.push(`${request.method} ${request.url}`);
    const { fails, waitsFor } = behaviour;
    if (fails) return fail(response, fails);
    const isAnswered = behaviour.refuses?.isUp && request.url === HEALTH_PATH;
    const refuses = isAnswered ? undefined : behaviour.refuses;
    const found = refuses ? undefined : await find(request);
    await waitsFor;
    const status = refuses?.status ?? (found ? 200 : 404);
    response.writeHead(status, { "Content-Type": "application/json" });
    response.end(found ? write(found) : JSON.stringify(refuses?.reply ?? {}));
  }

  return {
    behaviour,
    accounts,
    /** The method and path of every request. */
    requests,
    answer,
  };
}
