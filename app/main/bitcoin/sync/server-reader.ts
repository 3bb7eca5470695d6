// Asks a server about addresses and transactions, and never twice about what can't have changed. A
// server sums up what happened on an address in one text, the status, which is null for an address that
// was never used.
import { createHash } from "node:crypto";
import { setImmediate as nextTurn } from "node:timers/promises";
import type { DecodedTx, ElectrumRequests, HistoryEntry, TxCache } from "../model.js";
import { badAnswer, isTooLongHistory, readHistory } from "./answers.js";
import { keepNewerBlocks } from "./blocks-server-lacks.js";
import { createPacedRequests } from "./paced-requests.js";
import { decodeRawTx, type IsWanted, weigh } from "./transactions.js";

export interface AddressReader {
  /** Null for an address that was never used, undefined if the server doesn't say. */
  status: (scriptHash: string) => Promise<string | null | undefined>;
  /** Returns the very same list for as long as nothing changes. */
  history: (scriptHash: string) => Promise<readonly HistoryEntry[]>;
  transaction: (txid: string) => Promise<DecodedTx>;
}

interface ReaderOptions {
  txCache: TxCache;
  isWanted: IsWanted;
  /** What the server said in an earlier session. */
  histories?: ReadonlyMap<string, readonly HistoryEntry[]>;
  /** Whether the user can already work with the wallet, so that no answer is urgent. */
  isCalm?: () => boolean;
  /** The server's newest block. */
  tipHeight?: () => number;
}

const NEVER_USED: readonly HistoryEntry[] = [];
/** The limit for all transactions together. No wallet in use comes near it. */
const MAX_KEPT_BYTES = 512 * 1024 * 1024;
/** How long `glance` waits for answers. */
const GLANCE_MS = 1_000;

export function createServerReader(
  connection: ElectrumRequests,
  {
    txCache,
    isWanted,
    histories: earlier = new Map(),
    isCalm,
    tipHeight = () => Infinity,
  }: ReaderOptions,
) {
  const ask = createPacedRequests(connection, { isCalm });
  const statuses = new Map<string, Promise<string | null | undefined>>();
  const histories = new Map(
    [...earlier].map(([hash, history]) => [hash, { status: statusOf(history), history }]),
  );
  /** Addresses whose history has become too long for this server. */
  const cutShort = new Set<string>();
  const reading = new Map<string, Promise<unknown>>();
  const loading = new Map<string, Promise<DecodedTx>>();
  let keptBytes = [...txCache.values()].reduce((sum, transaction) => sum + weigh(transaction), 0);
  let changes = 0;

  function status(scriptHash: string): Promise<string | null | undefined> {
    const known = statuses.get(scriptHash);
    if (known) return known;
    const asked = ask("blockchain.scripthash.subscribe", scriptHash).then(readStatus, (error) => {
      if (noteTooLong(scriptHash, error)) return null;
      // The server may accept no more subscriptions. Its histories are as good, but cost more.
      if (statuses.get(scriptHash) === asked) statuses.delete(scriptHash);
      return undefined;
    });
    statuses.set(scriptHash, asked);
    return asked;
  }

  /** Asks about these addresses before all others. */
  function askFirst(scriptHashes: ReadonlySet<string>) {
    const answers = [...scriptHashes].map(status);
    ask.hurry(scriptHashes);
    return answers;
  }

  async function history(scriptHash: string): Promise<readonly HistoryEntry[]> {
    const current = await status(scriptHash);
    const known = histories.get(scriptHash);
    if (known && (known.status === current || cutShort.has(scriptHash))) return known.history;
    // Servers also send null for a history that has become too long for them.
    if (current === null && !known?.history.some(({ height }) => height > 0)) {
      if (histories.delete(scriptHash)) changes++;
      return NEVER_USED;
    }
    try {
      const told = readHistory(await askHistoryOnce(scriptHash));
      const read = known ? keepNewerBlocks(told, known.history, tipHeight()) : told;
      if (!known && read.length === 0) return NEVER_USED;
      if (!known) await readShortenedAgain(read);
      // It is saved with its own status, since it may be newer than the one that was asked for.
      const status = statusOf(read);
      if (known?.status === status) return known.history;
      histories.set(scriptHash, { status, history: read });
      changes++;
      return read;
    } catch (error) {
      if (known && noteTooLong(scriptHash, error)) return known.history;
      throw error;
    }
  }

  function askHistoryOnce(scriptHash: string): Promise<unknown> {
    let answer = reading.get(scriptHash);
    if (!answer) {
      answer = ask("blockchain.scripthash.get_history", scriptHash);
      reading.set(scriptHash, answer);
      const forget = () => reading.delete(scriptHash);
      answer.then(forget, forget);
    }
    return answer;
  }

  /** Without an earlier history there is nothing to go on with, so the error stands. */
  function noteTooLong(scriptHash: string, error: unknown): boolean {
    if (!isTooLongHistory(error) || !histories.has(scriptHash)) return false;
    cutShort.add(scriptHash);
    return true;
  }

  async function load(txid: string): Promise<DecodedTx> {
    try {
      const answer = await ask("blockchain.transaction.get", txid);
      const transaction = decodeRawTx(answer, txid, isWanted);
      keptBytes += weigh(transaction);
      if (keptBytes > MAX_KEPT_BYTES) {
        txCache.clear();
        keptBytes = 0;
        throw badAnswer("The server sent more transactions than a wallet can have");
      }
      txCache.set(txid, transaction);
      changes++;
      return transaction;
    } finally {
      loading.delete(txid);
    }
  }

  function loadOnce(txid: string): Promise<DecodedTx> {
    let loaded = loading.get(txid);
    if (!loaded) loading.set(txid, (loaded = load(txid)));
    return loaded;
  }

  /** They may have been read for another address, before the wallet knew the one with this history. */
  async function readShortenedAgain(history: readonly HistoryEntry[]): Promise<void> {
    const shortened = history.filter(({ tx_hash }) => txCache.get(tx_hash)?.isShortened);
    await Promise.all(shortened.map(({ tx_hash }) => loadOnce(tx_hash)));
  }

  const transaction = async (txid: string) => txCache.get(txid) ?? loadOnce(txid);
  const server: AddressReader = { status, history, transaction };

  /** Makes no request: what the server said last counts, even if that was in an earlier session. */
  const memory: AddressReader = {
    status: async (scriptHash) => histories.get(scriptHash)?.status ?? null,
    async history(scriptHash) {
      const { history = NEVER_USED } = histories.get(scriptHash) ?? {};
      const isRead = ({ tx_hash }: HistoryEntry) => txCache.has(tx_hash);
      // The last session may have ended before it had read all transactions.
      return history.every(isRead) ? history : history.filter(isRead);
    },
    async transaction(txid) {
      const known = txCache.get(txid);
      if (!known) throw new Error(`The wallet hasn't read transaction ${txid} yet`);
      return known;
    },
  };

  return {
    memory,
    /** Waits for the server's answers. */
    server,
    /**
     * Asks only about some addresses. The others count as unchanged unless the server reports something, and so do
     * those without an answer after a while, which are then in `unanswered`.
     */
    glance(isAsked: (scriptHash: string) => boolean) {
      const unanswered = new Set<string>();
      const end = new Promise((resolve) => setTimeout(resolve, GLANCE_MS).unref());
      const look = async <Answer>(
        scriptHash: string,
        readFrom: (source: AddressReader) => Promise<Answer>,
      ): Promise<Answer> => {
        if (!isAsked(scriptHash) && !statuses.has(scriptHash)) return readFrom(memory);
        const answer = readFrom(server).then((found) => ({ found }));
        // Whatever is already known also counts after the end.
        const answered = await Promise.race([answer, end.then(() => nextTurn(null))]);
        if (answered) return answered.found;
        unanswered.add(scriptHash);
        return readFrom(memory);
      };
      const source: AddressReader = {
        status: (scriptHash) => look(scriptHash, ({ status }) => status(scriptHash)),
        history: (scriptHash) => look(scriptHash, ({ history }) => history(scriptHash)),
        transaction,
      };
      return { source, unanswered };
    },
    askFirst,
    /** Whether nothing has happened on these addresses since the wallet read them. */
    async areUnchanged(scriptHashes: ReadonlySet<string>): Promise<boolean> {
      const current = await Promise.all(askFirst(scriptHashes));
      return [...scriptHashes].every(
        (scriptHash, at) => (histories.get(scriptHash)?.status ?? null) === current[at],
      );
    },
    /** Whether the server was asked about the address on this connection. */
    isAsked: (scriptHash: string): boolean => statuses.has(scriptHash),
    /** Whether anything has happened on an address since the wallet read it. Reads what it is, too. */
    async findNews(scriptHash: string): Promise<boolean> {
      const before = histories.get(scriptHash)?.history ?? NEVER_USED;
      const current = await history(scriptHash);
      await Promise.all(current.map(({ tx_hash }) => transaction(tx_hash)));
      return current !== before;
    },
    /** Called when the server reports a change. */
    noteStatus: (scriptHash: string, newStatus: unknown): void => {
      if (statuses.has(scriptHash))
        statuses.set(scriptHash, Promise.resolve(readStatus(newStatus)));
    },
    /** Requests one status or all of them again, since subscriptions end with their connection. */
    forgetStatuses: (scriptHash?: string): void => {
      for (const forgotten of [statuses, cutShort]) {
        if (scriptHash) forgotten.delete(scriptHash);
        else forgotten.clear();
      }
      ask.goOn();
    },
    /** Another server may accept more requests at a time. */
    forgetPace: ask.forgetPace,
    /** All that the server has said about addresses that were used. */
    get histories(): ReadonlyMap<string, readonly HistoryEntry[]> {
      return new Map([...histories].map(([hash, { history }]) => [hash, history]));
    },
    /** Grows whenever the wallet learns something. */
    get changes(): number {
      return changes;
    },
    /** Whether an address has transactions that the server can't list. */
    get isCutShort(): boolean {
      return cutShort.size > 0;
    },
  };
}

function readStatus(answer: unknown): string | null | undefined {
  return typeof answer === "string" || answer === null ? answer : undefined;
}

/** The status that a server gives an address with this history. */
export function statusOf(history: readonly HistoryEntry[]): string {
  const hash = createHash("sha256");
  for (const { tx_hash, height } of history) hash.update(`${tx_hash}:${height}:`);
  return hash.digest("hex");
}
