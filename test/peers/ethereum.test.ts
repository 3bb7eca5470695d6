/*
 * Exercises a local Ethereum network whose endpoints can be told to misbehave. `ask` sends
 * requests over HTTP to the first endpoint, as a client would, while the methods of `ethereum`
 * control the chain behind it. A test causes trouble by changing the endpoint's `behaviour`, which
 * is cleared after each test. The chain isn't reset: the payer's nonces and the blocks carry over
 * from one test to the next. Only the last test starts a network of its own, in another process.
 */
import assert from "node:assert/strict";
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { after, afterEach, before, test } from "node:test";
import { setTimeout as delay } from "node:timers/promises";
import { Transaction } from "micro-eth-signer";
import { walletFromMnemonic } from "../../app/main/ethereum/keys.js";
import { startEthereum, type EndpointBehaviour } from "../../peers/ethereum/index.js";

const PHRASE = `${"abandon ".repeat(11)}about`;
const SHOP = `0x${"5a".repeat(20)}`;
const ETHER = 10n ** 18n;
const payer = walletFromMnemonic(PHRASE);

let ethereum: Awaited<ReturnType<typeof startEthereum>>;
// The payer's funds need a block before they count. 10 ether cover the four payments of one ether
// below and their fees.
before(async () => {
  ethereum = await startEthereum();
  await ethereum.fund(payer.address, 10n * ETHER);
  await ethereum.mine();
});
after(() => ethereum.stop());
afterEach(() => {
  const { behaviour } = ethereum.endpoints[0]!;
  // The members are deleted one by one because the endpoint reads this same object. Assigning a
  // new object to the local name would change nothing for it.
  for (const key of Object.keys(behaviour)) delete behaviour[key as keyof EndpointBehaviour];
});

/** The endpoint's reply, or how the request failed. */
async function ask(method: string, ...params: unknown[]): Promise<unknown> {
  const body = JSON.stringify({ jsonrpc: "2.0", id: 1, method, params });
  // An endpoint that hangs would block the test, so the request gives up after half a second with
  // a `TimeoutError`.
  const signal = AbortSignal.timeout(500);
  try {
    const response = await fetch(ethereum.endpoints[0]!.url, { method: "POST", body, signal });
    if (!response.ok) return response.status;
    const { result, error } = (await response.json()) as Record<string, unknown>;
    // A result of null is a valid answer, such as for an unknown transaction, and is returned as
    // it is. Only a reply without `result` gives its error.
    return result === undefined ? error : result;
  } catch (error) {
    // `fetch` wraps a broken connection in a general error and keeps the system's code, such as
    // ECONNREFUSED, in `cause`. A timeout has no such code, so its name is returned.
    const { name, cause } = error as Error;
    return (cause as NodeJS.ErrnoException | undefined)?.code ?? name;
  }
}

/**
 * Signs a payment of one ether to the shop without sending it, so that a test decides when and how
 * often it goes out. The nonce fixes its place: it can't be mined before those with lower nonces.
 */
function pay(nonce: number): { hash: string; signed: string } {
  const gwei = 10n ** 9n;
  const fees = { gasLimit: 21_000n, maxFeePerGas: 3n * gwei, maxPriorityFeePerGas: gwei };
  const fields = { chainId: 1n, nonce: BigInt(nonce), to: SHOP, value: ETHER, ...fees };
  const transaction = Transaction.prepare(fields, false).signBy(payer.privateKey, false);
  return { hash: transaction.hash, signed: transaction.toHex() };
}

test("an endpoint fails in every way that public ones do", async () => {
  const { behaviour, close, reopen } = ethereum.endpoints[0]!;
  const refusal = { code: -32005, message: "over rate limit" };
  // Trouble with `eth_call` alone must leave `eth_chainId` working, hence the plain "0x1".
  const cases: [EndpointBehaviour, unknown][] = [
    [{ fails: "hangs" }, "TimeoutError"],
    [{ fails: "resets" }, "ECONNRESET"],
    [{ fails: { status: 429 } }, 429],
    [{ failing: { eth_chainId: { error: refusal.message, code: refusal.code } } }, refusal],
    [{ failing: { eth_call: "hangs" } }, "0x1"],
    [{ chainId: 5 }, "0x5"],
  ];
  for (const [trouble, outcome] of cases) {
    // This clears the failure of the case before, but not `chainId`. That case must therefore stay
    // last, and its 5 is still expected after the endpoint was closed and reopened.
    Object.assign(behaviour, { fails: undefined, failing: undefined }, trouble);
    assert.deepEqual(await ask("eth_chainId"), outcome);
  }
  await close();
  assert.equal(await ask("eth_chainId"), "ECONNREFUSED");
  await reopen();
  assert.equal(await ask("eth_chainId"), "0x5");
});

test("accepts payments in silence, loses accepted ones, and holds back those behind a dropped one", async () => {
  const { behaviour } = ethereum.endpoints[0]!;
  const payments = [pay(0), pay(1), pay(2)] as const;
  const [first, second, third] = payments;
  const isKnown = async ({ hash }: typeof first) =>
    Boolean(await ask("eth_getTransactionByHash", hash));

  // The endpoint answers with the hash as if all were well, yet doesn't keep the payment.
  behaviour.broadcast = { takes: false, then: "answer" };
  assert.equal(await ask("eth_sendRawTransaction", first.signed), first.hash);
  assert.equal(await isKnown(first), false);
  // Here the reverse happens: the sender sees a broken connection although the payment was taken.
  behaviour.broadcast = { takes: true, then: "resets" };
  for (const { signed } of payments)
    assert.equal(await ask("eth_sendRawTransaction", signed), "ECONNRESET");
  assert.equal(await isKnown(first), true);

  // Without nonce 0, the payments with nonces 1 and 2 can't be mined. They stay known but the shop
  // gets nothing, until the first is sent again and one block takes all three.
  await ethereum.drop(first.hash);
  await ethereum.mine();
  assert.deepEqual(await Promise.all(payments.map(isKnown)), [false, true, true]);
  assert.equal(await ethereum.balanceOf(SHOP), 0n);
  behaviour.broadcast = undefined;
  await ask("eth_sendRawTransaction", first.signed);
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(SHOP), 3n * ETHER);

  // Undoing the block returns its payments to the waiting ones, so the next block pays the shop
  // again without a new broadcast.
  await ethereum.reorganise(1);
  assert.equal(await ethereum.balanceOf(SHOP), 0n);
  assert.ok((await isKnown(second)) && (await isKnown(third)));
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(SHOP), 3n * ETHER);
});

test("an endpoint that is stuck knows nothing new, and doesn't pass payments on", async () => {
  const { behaviour } = ethereum.endpoints[0]!;
  const { address } = walletFromMnemonic(PHRASE, "", 8);
  // The height is read before the funding, so a view that stops at this block can't contain it.
  const height = await ethereum.rpc("eth_blockNumber");
  const hash = await ethereum.fund(address, 5n);
  await ethereum.mine(2);
  assert.equal(await ask("eth_getBalance", address, "latest"), "0x5");

  behaviour.stuckAt = Number(height);
  assert.equal(await ask("eth_blockNumber"), height);
  assert.equal(await ask("eth_getBalance", address, "latest"), "0x0");
  assert.equal(await ask("eth_getTransactionReceipt", hash), null);
  const count = Number(await ask("eth_getTransactionCount", payer.address, "pending"));
  const payment = pay(count);
  assert.equal(await ask("eth_sendRawTransaction", payment.signed), payment.hash);
  const known = { code: -32000, message: "already known" };
  assert.deepEqual(await ask("eth_sendRawTransaction", payment.signed), known);
  // The endpoint counts the payment that it kept to itself, so its pending count runs ahead of the
  // chain's.
  assert.equal(Number(await ask("eth_getTransactionCount", payer.address, "pending")), count + 1);
  assert.ok(await ask("eth_getTransactionByHash", payment.hash));
  assert.equal(await ethereum.rpc("eth_getTransactionByHash", payment.hash), null);
});

test("the history service follows the chain", async () => {
  const { address } = walletFromMnemonic(PHRASE, "", 7);
  const read = async (route: string) => {
    const answer = await fetch(`${ethereum.services.url}${route}?address=${address}&chainid=1`);
    const { result } = (await answer.json()) as { result: Record<string, string>[] };
    return result.map(({ value, confirmations }) => [value, confirmations]);
  };
  await ethereum.fund(address, 5n);
  await ethereum.fund(address, 7n, ethereum.tokens.USDC.address);
  assert.deepEqual(await read("/eth/txs"), []);
  // The first block holds the transfers and counts as one confirmation, the second adds another,
  // hence "2".
  await ethereum.mine(2);
  assert.deepEqual(await read("/eth/txs"), [["5", "2"]]);
  assert.deepEqual(await read("/eth/token-txs"), [["7", "2"]]);
  await ethereum.reorganise(2);
  assert.deepEqual(await read("/eth/txs"), []);
});

test(
  "the node ends when the process that started it is killed",
  { skip: process.platform === "win32" },
  async () => {
    // The relative import is resolved from the working directory, so the test has to run from the
    // project's root.
    const script = `
    import { startEthereum } from "./peers/ethereum/index.ts";
    const { rpc } = await startEthereum();
    console.log(await rpc("web3_clientVersion"));`;
    const args = ["--import", "tsx", "--input-type=module", "--eval", script];
    const owner = spawn(process.execPath, args, { stdio: ["ignore", "pipe", "inherit"] });
    // The first output is the node's own answer, so the node is running from here on.
    await once(owner.stdout, "data");
    const children = (pid: number) => {
      try {
        // `pgrep` exits with an error when it finds no process, which here means no children.
        return execFileSync("pgrep", ["-P", String(pid)], { encoding: "utf8" })
          .trim()
          .split("\n")
          .map(Number);
      } catch {
        return [];
      }
    };
    // The node isn't a direct child of the process that asked for it, so the search goes two
    // levels down. It must happen before the kill, as orphans get another parent.
    const guards = children(owner.pid!);
    const nodes = guards.flatMap(children);
    // Without this, an empty list would let the test pass without having watched any node.
    assert.ok(nodes.length > 0);
    // SIGKILL can't be caught, so the owner has no chance to clean up.
    owner.kill("SIGKILL");
    const isAlive = (pid: number) => {
      try {
        // Signal 0 sends nothing. It only checks that the process exists and throws when it
        // doesn't.
        return process.kill(pid, 0);
      } catch {
        return false;
      }
    };
    // Waits at most 100 × 50 ms, five seconds, for the nodes to end.
    for (let tries = 0; tries < 100 && nodes.some(isAlive); tries++) await delay(50);
    assert.deepEqual(nodes.filter(isAlive), []);
  },
);
