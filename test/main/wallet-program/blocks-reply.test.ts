/*
 * Checks that the wallet height can be read from a binary reply that arrives in chunks of any
 * size. A small encoder turns plain objects into such replies, `readHeight` cuts them up and
 * passes them to the reader in order, and `reachedHeight` judges what was read. With blocks, the
 * expected height is the start height plus their number, and without blocks it is the current
 * height. Payments carry forged copies of the same fields, which must not count.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { createReplyReader, reachedHeight } from "../../../app/main/wallet-program/blocks-reply.js";

type Value = bigint | boolean | Buffer | Value[] | { [name: string]: Value };

const HEADER = Buffer.from([1, 0x11, 1, 1, 1, 1, 2, 1, 1]);
const OK = Buffer.from("OK");

/** Uses as few bytes as possible, as nodes do. */
function encodeCount(count: number): Buffer {
  // The two lowest bits tell the size: 0, 1 or 2 for one, two or four bytes. A count of 100
  // doesn't fit below 64, so its size is 1 and 100 * 4 + 1 = 401 is written in two bytes. Counts
  // must stay below 2 ** 30.
  const bytes = Buffer.alloc(8);
  const size = [64, 2 ** 14, 2 ** 30].findIndex((limit) => count < limit);
  bytes.writeUInt32LE(count * 4 + size);
  return bytes.subarray(0, 1 << size);
}

/** Returns the type and the value. */
function encode(value: Value): [number, Buffer] {
  if (typeof value === "boolean") return [11, Buffer.from([Number(value)])];
  if (typeof value === "bigint") {
    const bytes = Buffer.alloc(8);
    bytes.writeBigUInt64LE(value);
    return [5, bytes];
  }
  if (Buffer.isBuffer(value)) return [10, Buffer.concat([encodeCount(value.length), value])];
  if (Array.isArray(value)) {
    const items = value.map(encode);
    const bytes = items.map(([, item]) => item);
    // The type is written once for the whole list, taken from its first item. A list must
    // therefore have at least one item, and all its items must be of one type.
    return [0x80 | items[0]![0], Buffer.concat([encodeCount(items.length), ...bytes])];
  }
  const fields = Object.entries(value).flatMap(([name, content]) => {
    const [type, bytes] = encode(content);
    return [Buffer.from([name.length]), Buffer.from(name), Buffer.from([type]), bytes];
  });
  // Each field adds four buffers, for the length of its name, the name, the type and the content,
  // so a quarter of them is the number of fields.
  return [12, Buffer.concat([encodeCount(fields.length / 4), ...fields])];
}

/**
 * The outermost object follows the header without a type byte, so only the encoded bytes are used.
 */
const encodeReply = (fields: { [name: string]: Value }) =>
  Buffer.concat([HEADER, encode(fields)[1]]);

function readHeight(reply: Buffer, chunkBytes: number): number | null {
  const reader = createReplyReader();
  for (let at = 0; at < reply.length; at += chunkBytes) {
    reader.pass(reply.subarray(at, at + chunkBytes));
  }
  return reachedHeight(reader.read());
}

/** What a sender can write into a payment to be taken for the reply's own fields. */
const forged = encode({ blocks: [{}], current_height: 7n, start_height: 7n })[1];
/**
 * The forged bytes form a complete object with a block and heights of 7. A reader that searched
 * for field names instead of following the structure would find them here.
 */
const payment = { double_spend_seen: false, tx_blob: forged, tx_hash: Buffer.alloc(32, 1) };
const block = {
  block: Buffer.alloc(300, 2),
  block_weight: 0n,
  pruned: true,
  txs: [{ blob: forged, prunable_hash: Buffer.alloc(32, 3) }],
};
const blocks = Array<Value>(100).fill(block);
const output_indices = Array<Value>(100).fill({ indices: [{ indices: [8n, 9n] }] });
const end = { start_height: 2000n, status: OK, top_hash: Buffer.alloc(0), untrusted: false };

/**
 * The blocks start at 2000 and there are 100 of them, which gives 2100 although the node is at
 * 3000. The last reply has no blocks, so 3000 is expected.
 */
const replies: [what: string, fields: { [name: string]: Value }, height: number][] = [
  ["blocks", { blocks, current_height: 3000n, output_indices, ...end }, 2100],
  [
    "payments before the blocks",
    { added_pool_txs: [payment], blocks, current_height: 3000n, output_indices, ...end },
    2100,
  ],
  [
    "no blocks, but many payments",
    {
      added_pool_txs: Array<Value>(70).fill(payment),
      current_height: 3000n,
      remaining_added_pool_txids: Buffer.alloc(32 * 600, 4),
      ...end,
    },
    3000,
  ],
];
for (const [what, fields, height] of replies) {
  test(`reads the height from a reply with ${what}, wherever its chunks end`, () => {
    const reply = encodeReply(fields);
    // Chunks of one byte split every count, name and number, while the last size passes the whole
    // reply at once.
    for (const chunkBytes of [1, 2, 3, 7, 100, 4096, reply.length]) {
      assert.equal(readHeight(reply, chunkBytes), height, `${chunkBytes} bytes at a time`);
    }
  });
}

test("reads no height from what isn't such a reply", () => {
  // The three repeated bytes mean one field, an empty name and another object as its content. This
  // makes a million levels of nesting, on which a reader that calls itself for each level would
  // run out of stack.
  const nested = Buffer.concat([HEADER, Buffer.alloc(3_000_000, Buffer.from([4, 0, 12]))]);
  for (const reply of [Buffer.from("<html>".repeat(100)), nested]) {
    assert.equal(readHeight(reply, 65_536), null);
  }
});
