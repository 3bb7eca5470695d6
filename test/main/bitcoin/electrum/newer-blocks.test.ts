/*
 * Checks when findServerAhead points a wallet away from its own server, with fake clients that
 * answer header requests from an array. One chain of 30 headers, ten minutes apart, is mined at
 * load time, and the cases cut it short, fork it or add to it. Each case hands the function a
 * callback that asks the other server and turns a failure into undefined.
 */
import assert from "node:assert/strict";
import { createHash } from "node:crypto";
import { test } from "node:test";
import type { ElectrumClient } from "../../../../app/main/bitcoin/electrum/client.js";
import { findServerAhead } from "../../../../app/main/bitcoin/electrum/newer-blocks.js";

const OTHER = { host: "two", port: 2 };

/** A header whose hash ends with a zero byte, which takes about 256 attempts. */
function mine(minute: number, branch = 0): string {
  const header = Buffer.alloc(80, branch);
  header.writeUInt32LE(minute * 60, 68);
  for (let nonce = 0; ; nonce++) {
    header.writeUInt32LE(nonce, 76);
    const hash = createHash("sha256").update(createHash("sha256").update(header).digest()).digest();
    if (hash.at(-1) === 0) return header.toString("hex");
  }
}

/** A header that took no work. */
function makeUp(minute: number): string {
  const header = Buffer.alloc(80, 7);
  header.writeUInt32LE(minute * 60, 68);
  return header.toString("hex");
}

const chain = Array.from({ length: 30 }, (_, height) => mine(height * 10));

/**
 * A height above the last index makes the server claim blocks that it has no headers for: with 30
 * headers and height 39, a request from 30 on gets an empty hex.
 */
function serverWith(headers: readonly string[], height = headers.length - 1) {
  const request = async (method: string, [start, count]: readonly unknown[] = []) =>
    method === "blockchain.headers.subscribe"
      ? { height }
      : { hex: headers.slice(Number(start), Number(start) + Number(count)).join("") };
  return { ...OTHER, request } as unknown as ElectrumClient;
}

test("a server is left only for one that shows newer blocks", async () => {
  const upToDate = serverWith(chain);
  // Shares heights 0 to 24 and ends at 27 on its own three blocks, against 29 for the full chain.
  const fork = [...chain.slice(0, 25), ...[0, 1, 2].map((block) => mine(250 + block * 10, 1))];
  const cases: [string, own: ElectrumClient, other: ElectrumClient, found: unknown][] = [
    ["the same blocks", upToDate, upToDate, null],
    ["one block less", serverWith(chain.slice(0, -1)), upToDate, null],
    ["two blocks less", serverWith(chain.slice(0, -2)), upToDate, OTHER],
    ["the first blocks of a chain", serverWith(chain.slice(0, 1)), upToDate, OTHER],
    ["an abandoned branch", serverWith(fork), upToDate, OTHER],
    ["the other stands still", upToDate, serverWith(chain.slice(0, 20)), undefined],
    ["the other names blocks that it can't show", upToDate, serverWith(chain, 1_000), undefined],
    [
      "the other has made up its blocks",
      upToDate,
      serverWith([...chain, ...[300, 310, 320].map(makeUp)]),
      null,
    ],
    ["it names blocks that it can't show", serverWith(chain, 39), upToDate, OTHER],
  ];
  for (const [name, own, other, found] of cases) {
    const ahead = await findServerAhead(own, (ask) => ask(other).catch(() => undefined));
    // The strict comparison tells null from undefined, so the two outcomes without a server can't
    // be mixed up.
    assert.deepEqual(ahead, found, name);
  }
});
