import assert from "node:assert/strict";
import { test } from "node:test";
import { fetchTokenTransfersViaRpc } from "../../../../app/main/ethereum/history/scan.js";
import { RpcError } from "../../../../app/main/ethereum-rpc/client.js";
import { RpcManager } from "../../../../app/main/ethereum-rpc/manager.js";
import { hashOf, OTHER, OWN, TOKEN } from "../../../support/ethereum-proxy.js";

interface Filter {
  address: string[];
  fromBlock: string;
  topics: (string | null)[];
}

interface Call {
  method: string;
  params: unknown[];
}

const hex = (figure: number) => `0x${figure.toString(16)}`;
const topic = (address: string) => `0x${address.slice(2).toLowerCase().padStart(64, "0")}`;
const TRANSFER = "0xddf252ad1be2c89b69c2b068fc378daa952ba7f163c4a11628f55a4df523b3ef";

const log = (digit: number, from: string, to: string, fields: object = {}) => ({
  address: TOKEN.toLowerCase(),
  topics: [TRANSFER, topic(from), topic(to)],
  data: topic("0x2a"),
  blockNumber: hex(100_000 + digit),
  transactionHash: hashOf(digit),
  logIndex: "0x1",
  ...fields,
});

/** A node that returns these logs, for at most `maxSpan` blocks at a time. */
function openNode(
  logs: object[],
  { maxSpan = 50_000, refusal = new RpcError("range too large") } = {},
) {
  const spans: number[] = [];
  const headers: string[] = [];
  const request = async (method: string, params: readonly unknown[] = []): Promise<unknown> => {
    if (method === "eth_blockNumber") return hex(100_050);
    if (method === "eth_getBlockByNumber") {
      headers.push(params[0] as string);
      return { timestamp: hex(1_700_000_000) };
    }
    const { fromBlock, topics, address } = params[0] as Filter;
    assert.deepEqual(address, [TOKEN.toLowerCase()]);
    const span = 100_050 - Number(fromBlock);
    spans.push(span);
    if (span > maxSpan) throw refusal;
    return logs.filter((each) => {
      const held = (each as { topics: string[] }).topics;
      return topics.every((wanted, at) => wanted === null || wanted === held[at]);
    });
  };
  const scan = {
    request,
    address: OWN,
    tokens: [{ address: TOKEN, symbol: "DAI", decimals: 6 }],
    tipBlock: null,
    blockTimestamps: new Map<number, number>(),
  };
  return { scan, spans, headers };
}

test("finds recent transfers without an indexer", async () => {
  const logs = [
    log(1, OTHER, OWN),
    log(2, OWN, OTHER),
    log(3, OWN, OWN),
    log(4, OTHER, OWN, { removed: true }),
    log(5, OTHER, OWN, { address: OTHER }),
    log(6, OTHER, OWN, { data: "0x" }),
  ];
  const { scan, headers } = openNode(logs);
  const rows = await fetchTokenTransfersViaRpc(scan);
  assert.deepEqual(
    rows.map(({ hash, direction }) => `${hash.at(-1)} ${direction}`),
    ["1 in", "3 self", "2 out"],
  );
  const [{ amountAtomic, timestamp, confirmations, from } = {}] = rows;
  assert.deepEqual(
    { amountAtomic, timestamp, confirmations, from },
    { amountAtomic: "42", timestamp: 1_700_000_000, confirmations: 50, from: OTHER },
  );
  assert.equal(headers.length, 3);
  await fetchTokenTransfersViaRpc(scan);
  assert.equal(headers.length, 3);
});

test("asks for a shorter range when a node refuses a long one", async () => {
  for (const [maxSpan, spans] of [
    [5_000, [50_000, 9_900, 4_900]],
    [2_000, [50_000, 9_900, 4_900, 1_900]],
  ] as const) {
    const node = openNode([log(1, OTHER, OWN)], { maxSpan });
    assert.equal((await fetchTokenTransfersViaRpc(node.scan)).length, 1);
    assert.deepEqual([...new Set(node.spans)], spans);
  }

  const offline = openNode([log(1, OTHER, OWN)], {
    maxSpan: 0,
    refusal: new Error("offline") as RpcError,
  });
  assert.deepEqual(await fetchTokenTransfersViaRpc(offline.scan), []);
  assert.deepEqual([...new Set(offline.spans)], [50_000]);
});

test("an error page counts as a refusal of a long range, also beside an endpoint that is down", async () => {
  for (const [status, spans] of [
    [400, [50_000, 9_900, 4_900]],
    [413, [50_000, 9_900, 4_900]],
    [502, [50_000]],
  ] as const) {
    const node = openNode([log(1, OTHER, OWN)], { maxSpan: 5_000, refusal: new RpcError("") });
    const fetchImpl: typeof fetch = async (url, init) => {
      if (url === "http://down") throw new TypeError("fetch failed");
      const { method, params } = JSON.parse(init?.body as string) as Call;
      return node.scan.request(method, params).then(
        (result) => Response.json({ result }),
        () => new Response("", { status }),
      );
    };
    const { request } = new RpcManager({ endpoints: ["http://node", "http://down"], fetchImpl });
    const rows = await fetchTokenTransfersViaRpc({ ...node.scan, request });
    assert.equal(rows.length, spans.length > 1 ? 1 : 0);
    assert.deepEqual([...new Set(node.spans)], spans);
  }
});

test("looks up times only for the newest blocks", async () => {
  const logs = Array.from({ length: 30 }, (_, at) =>
    log(at, OTHER, OWN, { transactionHash: `0x${String(at).padStart(64, "0")}` }),
  );
  const { scan } = openNode(logs);
  const rows = await fetchTokenTransfersViaRpc(scan);
  const untimed = rows.filter(({ timestamp }) => timestamp === 0);
  assert.deepEqual(
    untimed.map(({ blockNumber }) => blockNumber - 100_000),
    [0, 1, 2, 3, 4],
  );
});
