// Has other servers confirm what the current one claims, where a lie would cost the user money: an income that
// never came, or a spent coin that makes a payment look failed, so that the user pays again.
import type { ServerAddress } from "../../../contract/records/configuration.js";
import { hostOfServer } from "../../host-of.js";
import { createStopwatch } from "../../stopwatch.js";
import type { ElectrumManager } from "../electrum/manager.js";
import { readTipHeight, standsStill } from "../electrum/newer-blocks.js";
import type {
  AddressEntry,
  DiscoveredAccount,
  ElectrumRequests,
  HistoryEntry,
  HistoryItem,
} from "../model.js";
import { readHistory } from "../sync/answers.js";
import { addressesOf } from "../sync/discovery.js";
import { compareItems } from "../sync/history.js";
import { statusOf } from "../sync/server-reader.js";
import type { WalletContents } from "../sync/wallet-sync.js";
import { askWhetherHeld } from "./ask-whether-held.js";

/**
 * Whether another server has a transaction in the same block. "behind": those that answer don't have that block
 * yet. "none": no other server answers.
 */
type Opinion = "same" | "different" | "behind" | "none";

/** About a day. An older income is no news, so it shows as confirmed while other servers are asked. */
const NEWS_BLOCKS = 144;
const ADDRESSES_AT_ONCE = 100;

export type Claims = ReturnType<typeof createClaims>;

export function createClaims(
  manager: ElectrumManager,
  servers: readonly ServerAddress[],
  { disputeMs, disputePauseMs }: { disputeMs: number; disputePauseMs: number },
) {
  const isOnlyServer = new Set(servers.map(hostOfServer)).size === 1;
  const opinions = new Map<string, Opinion>();
  const questions = new Set<string>();
  const stopwatch = createStopwatch();
  let isAsking = false;

  /** Undefined before the first answer. Unless a server has agreed, the next `check` asks (again). */
  function opinionOn({ txid, height }: HistoryItem): Opinion | undefined {
    if (isOnlyServer) return "same";
    const claim = `${txid}:${height}`;
    const opinion = opinions.get(claim);
    if (opinion !== "same") questions.add(claim);
    return opinion;
  }

  async function askOthers(addresses: readonly AddressEntry[]): Promise<Map<string, Opinion>> {
    // A contradiction stands if no server answers this time.
    const lastOpinion = (claim: string): Opinion =>
      opinions.get(claim) === "different" ? "different" : "none";
    const found = new Map([...questions].map((claim) => [claim, lastOpinion(claim)]));
    questions.clear();
    await manager.askAnother(async (server) => {
      const open = [...found.keys()].filter((claim) => found.get(claim) !== "same");
      const known = await findClaims(server, new Set(open), addresses);
      for (const claim of known) if (found.has(claim)) found.set(claim, "same");
      const missing = open.filter((claim) => !known.has(claim));
      if (missing.length === 0) return;
      if (!(await standsStill(server, manager))) {
        const newest = await readTipHeight(server);
        for (const claim of missing) {
          if (heightOf(claim) <= newest) found.set(claim, "different");
          else if (found.get(claim) === "none") found.set(claim, "behind");
        }
      }
      throw new Error("The next server may know more");
    });
    return found;
  }

  return {
    opinionOn,

    /** The claims that another server has confirmed, to be passed to `trust` at the next unlock. */
    listConfirmed: (): string[] =>
      [...opinions.keys()].filter((claim) => opinions.get(claim) === "same"),
    trust(claims: readonly string[]): void {
      for (const claim of claims) opinions.set(claim, "same");
    },

    /** Whether the other servers lack a payment, too, that the current one no longer has. */
    async isLost(txid: string): Promise<boolean> {
      if (isOnlyServer) return true;
      let isMissing = false;
      const isHeld = await manager.askAnother(async (server) => {
        const holding = await askWhetherHeld(server, txid);
        if (holding === "held") return true;
        if (holding === "missing") isMissing = true;
        throw new Error("The next server may know more");
      });
      return isMissing && !isHeld;
    },

    /** Shows an income as unconfirmed until another server has confirmed it. */
    holdBackIncomes({ accounts, utxos, history }: WalletContents): WalletContents {
      // The wallet may have left the server that made the earlier claims.
      questions.clear();
      const unspent = new Set(utxos.map(({ txid }) => txid));
      const isHeldBack = (item: HistoryItem) => {
        const { txid, direction, confirmations } = item;
        if (direction === "out" || confirmations === 0 || !unspent.has(txid)) return false;
        const opinion = opinionOn(item);
        return opinion
          ? opinion === "different" || opinion === "behind"
          : confirmations < NEWS_BLOCKS;
      };
      const heldBack = new Set(history.filter(isHeldBack).map(({ txid }) => txid));
      return {
        accounts,
        utxos: utxos.map((coin) => (heldBack.has(coin.txid) ? { ...coin, height: 0 } : coin)),
        history: history
          .map((item) =>
            heldBack.has(item.txid) ? { ...item, height: 0, confirmations: 0 } : item,
          )
          .sort(compareItems),
      };
    },

    /** Returns in how many milliseconds the wallet should be read again, or null. */
    async check(accounts: readonly DiscoveredAccount[]): Promise<number | null> {
      if (isAsking || questions.size === 0) return null;
      isAsking = true;
      // A new object for each connection.
      const server = manager.currentServer;
      const found = [...(await askOthers(addressesOf(accounts)))];
      isAsking = false;
      // Once the wallet has left the server that made the claims, that server may have been asked, too.
      if (manager.currentServer !== server) return questions.size > 0 ? 0 : null;
      const isNews = found.some(([claim, opinion]) => opinions.get(claim) !== opinion);
      for (const [claim, opinion] of found) opinions.set(claim, opinion);

      const isDisputed = found.some(([, opinion]) => opinion === "different");
      const dispute = `${server?.host}:${server?.port}`;
      if (!isDisputed) stopwatch.reset(dispute);
      // Blocks take a while to reach every server.
      else if (stopwatch.see(dispute) >= disputeMs) {
        stopwatch.reset(dispute);
        void manager.leaveServer();
      }
      if (isNews || questions.size > 0) return 0;
      const isOpen = isDisputed || found.some(([, opinion]) => opinion === "behind");
      return isOpen ? disputePauseMs : null;
    },
  };
}

function heightOf(claim: string): number {
  return Number(claim.split(":")[1]);
}

/** Asks a server about the addresses that these transactions are on. Returns all that it has there. */
async function findClaims(
  server: ElectrumRequests,
  claims: ReadonlySet<string>,
  addresses: readonly AddressEntry[],
): Promise<Set<string>> {
  const claimOf = ({ tx_hash, height }: HistoryEntry) => `${tx_hash}:${height}`;
  const concerned = addresses.filter(({ history }) =>
    history.some((entry) => claims.has(claimOf(entry))),
  );
  const found = new Set<string>();
  while (concerned.length > 0) {
    const batch = concerned.splice(0, ADDRESSES_AT_ONCE);
    const histories = await Promise.all(batch.map((address) => readElsewhere(server, address)));
    for (const entry of histories.flat()) found.add(claimOf(entry));
  }
  return found;
}

async function readElsewhere(
  server: ElectrumRequests,
  { scriptHash, history }: AddressEntry,
): Promise<readonly HistoryEntry[]> {
  const status = await server.request("blockchain.scripthash.subscribe", [scriptHash]);
  if (status === statusOf(history)) return history;
  // Unconfirmed transactions change the status, too, and servers know different ones.
  return readHistory(await server.request("blockchain.scripthash.get_history", [scriptHash]));
}
