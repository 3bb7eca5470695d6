// Answers like the operator's proxy, which passes on what an indexer knows of an Ethereum address.
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { TestContext } from "node:test";

/** Rows, a whole answer, a text that isn't JSON, or the status of an error page. */
export type Feed = object[] | object | string | number;

export async function startHistoryProxy(t: TestContext, feeds: { ethTxs: Feed; tokenTxs: Feed }) {
  const asked: string[] = [];
  /** Happens while the wallet waits for the answer. */
  const hooks: { beforeAnswer?: () => void } = {};
  const server = createServer((request, response) => {
    const { pathname, search } = new URL(request.url ?? "", "http://proxy.example");
    asked.push(pathname + search);
    hooks.beforeAnswer?.();
    const feed = pathname === "/eth/txs" ? feeds.ethTxs : feeds.tokenTxs;
    if (typeof feed === "number") return response.writeHead(feed).end("<html>");
    if (typeof feed === "string") return response.end(feed);
    const answer = Array.isArray(feed) ? { status: "1", message: "OK", result: feed } : feed;
    response.end(JSON.stringify(answer));
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  t.after(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  return { baseUrl: `http://127.0.0.1:${port}`, feeds, asked, hooks };
}

export const OWN = "0xf39Fd6e51aad88F6F4ce6aB8827279cffFb92266";
export const OTHER = `0x${"77".repeat(20)}`;
export const TOKEN = `0x${"dA".repeat(20)}`;

export const hashOf = (digit: number | string) => `0x${String(digit).repeat(64).slice(0, 64)}`;

/** An outgoing payment of 5 wei, as the indexer tells it. */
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
