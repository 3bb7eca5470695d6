// Which deposit each order follows. Orders that pay out to the same address share a route, and the bridge only
// lists what has arrived there.
import { readFileSync } from "node:fs";
import path from "node:path";
import { NATIVE_PROVIDER_ID } from "../../../../bridge/native-provider.js";
import { desktop } from "../../../../shell/index.js";
import { writeFileAtomic } from "../../../atomic-file.js";
import { payRecords } from "../../payments/all-pay-records.js";
import { asRecord, asText } from "../../read-values.js";

/** An order that was paid from elsewhere, with the deposit that it took. */
interface TakenDeposit {
  orderId: string;
  depositTxId: string;
}

const FILE = "bridge-payouts.json";
const MAX_ENTRIES = 200;

export function createOrderDeposits() {
  let known: TakenDeposit[] | null = null;
  const read = () => (known ??= readTaken(fileOf()));

  /**
   * The order's deposit, or "" while it has none. A payment that this application made belongs to the order that it
   * was made for. Any other order takes the first of `arrived`, oldest first, that no order has, and keeps it.
   */
  return function findOrderDeposit(
    orderId: string,
    { ownDeposit, arrived }: { ownDeposit: string; arrived: readonly string[] },
  ): string {
    const paid = new Map(findOwnPayments());
    if (ownDeposit) paid.set(ownDeposit, orderId);
    const own = [...paid].find(([, payer]) => payer === orderId);
    if (own) return own[0];

    // Another order's payment may have been taken before its wallet had named it.
    const taken = read().filter(({ depositTxId }) => !paid.has(depositTxId));
    const kept = taken.find((entry) => entry.orderId === orderId);
    if (kept) return kept.depositTxId;
    const isFree = (id: string) =>
      !paid.has(id) && taken.every((entry) => entry.depositTxId !== id);
    const depositTxId = arrived.find(isFree);
    if (!depositTxId) return "";
    known = [...taken, { orderId, depositTxId }].slice(-MAX_ENTRIES);
    save(known);
    return depositTxId;
  };
}

/** By transaction. */
function findOwnPayments(): [txId: string, orderId: string][] {
  return (payRecords().list() ?? []).flatMap(({ provider, orderId, txId }) =>
    provider === NATIVE_PROVIDER_ID && txId ? [[txId, orderId]] : [],
  );
}

const fileOf = () => path.join(desktop.getFolder("userData"), FILE);

function readTaken(file: string): TakenDeposit[] {
  try {
    const entries: unknown = JSON.parse(readFileSync(file, "utf8"));
    return (Array.isArray(entries) ? entries : []).map(asRecord).map((entry) => ({
      orderId: asText(entry.orderId),
      depositTxId: asText(entry.depositTxId),
    }));
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === "ENOENT";
    if (!isMissing) console.warn(`[bridge] ${FILE} could not be read:`, error);
    return [];
  }
}

/** Until the next start, what is known here is enough. */
function save(taken: TakenDeposit[]): void {
  try {
    writeFileAtomic(fileOf(), JSON.stringify(taken, null, 2), { ownerOnly: true });
  } catch (error) {
    console.warn(`[bridge] ${FILE} could not be written:`, error);
  }
}
