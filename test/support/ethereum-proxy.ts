// The operator's proxy, with an Ethereum history that the test writes.
import type { TestContext } from "node:test";
import type { HistoryRow } from "../../peers/ethereum/history.js";
import { startServices } from "../../peers/ethereum/services.js";

interface Known {
  payments: unknown[];
  transfers: unknown[];
  /** Called while the wallet waits for the reply. */
  whenAsked?: () => void;
}

export async function startProxy(t: TestContext, known: Known = { payments: [], transfers: [] }) {
  const services = await startServices({
    chainId: 1,
    history: (kind) => {
      known.whenAsked?.();
      return Promise.resolve(known[kind] as HistoryRow[]);
    },
  });
  t.after(() => services.stop());
  return {
    baseUrl: services.url,
    answers: services.behaviour.answers,
    requests: services.requests,
  };
}

export const OWN = "0xf39Fd6e51aad88F6F4ce6aB8827279cffFb92266";
export const OTHER = `0x${"77".repeat(20)}`;
export const TOKEN = `0x${"dA".repeat(20)}`;

export const hashOf = (digit: number | string) => `0x${String(digit).repeat(64).slice(0, 64)}`;

/** An outgoing payment of 5 wei, as the indexer returns it. */
export function ethTx(digit: number, fields: object = {}) {
  return {
    hash: hashOf(digit),
    from: OWN.toLowerCase(),
    to: OTHER,
    value: "5",
    nonce: String(digit),
    timeStamp: String(1_700_000_000 + digit),
    blockNumber: String(100 + digit),
    confirmations: "1",
    isError: "0",
    txreceipt_status: "1",
    gasUsed: "21000",
    gasPrice: "10",
    ...fields,
  };
}

export function tokenTx(digit: number, fields: object = {}) {
  const token = { contractAddress: TOKEN, tokenSymbol: "DAI", tokenDecimal: "6" };
  return { ...ethTx(digit), value: "70", ...token, ...fields };
}
