import assert from "node:assert/strict";
import { test } from "node:test";
import { feeTiersRaw } from "../../../../app/main/ethereum/fees/read.js";
import { TransportError } from "../../../../app/main/ethereum-rpc/client.js";
import type { RpcManager } from "../../../../app/main/ethereum-rpc/manager.js";

const GWEI = 10n ** 9n;
const hex = (wei: bigint) => `0x${wei.toString(16)}`;
const hang = () => new Promise<never>(() => {});

/** An endpoint's result for each method; it refuses the others. */
type Answers = Record<string, unknown>;

const history = (tip: bigint, baseFee = 10n) => ({
  eth_feeHistory: {
    baseFeePerGas: [hex(baseFee * GWEI)],
    reward: [[hex(tip * GWEI), hex(tip * GWEI), hex(tip * GWEI)]],
  },
});
const broken: Answers = {};
const timedOut = new TransportError("timed out", { timedOut: true });

/** A session whose endpoints are named by their positions, beginning with the one in use. */
function openSession(...endpoints: Answers[]) {
  const asked: string[] = [];
  const urls = endpoints.map((_, at) => String(at));
  const manager = {
    endpointsInOrder: urls,
    awakeEndpoints: urls,
    requestTo: async (url: string, method: string) => {
      asked.push(`${url} ${method}`);
      const answer = endpoints[Number(url)]?.[method];
      if (answer === undefined) throw new TransportError(`${url} refuses`);
      if (answer instanceof Error) throw answer;
      return typeof answer === "function" ? (answer as () => unknown)() : answer;
    },
  } as unknown as RpcManager;
  return { manager, asked };
}

const tipOf = async (session: ReturnType<typeof openSession>) =>
  (await feeTiersRaw(session)).normal.maxPriorityFeePerGas / GWEI;

test("asks three endpoints, and more only when fewer than two can answer", async () => {
  const session = openSession(history(3n), history(90n), history(2n), history(1n));
  assert.equal(await tipOf(session), 3n);
  assert.equal(session.asked.length, 3);

  const poor = openSession(broken, history(9n), broken, history(4n), history(5n), history(1n));
  assert.equal(await tipOf(poor), 5n);
  assert.ok(!poor.asked.some((call) => call.startsWith("5")));
});

test("asks an endpoint in another way when it doesn't know the first one", async () => {
  const block = { baseFeePerGas: hex(10n * GWEI) };
  const tip = { eth_maxPriorityFeePerGas: hex(2n * GWEI), eth_getBlockByNumber: block };
  assert.equal(await tipOf(openSession({ ...tip, eth_feeHistory: null })), 2n);
  const withoutBaseFee = { ...tip, eth_getBlockByNumber: {}, eth_gasPrice: hex(10n * GWEI) };
  assert.equal((await feeTiersRaw(openSession(withoutBaseFee))).baseFeeWei, null);
});

test("reports implausible data only when no endpoint has anything better", async () => {
  const implausible = { ...history(1n, 40_000n), eth_gasPrice: hex(GWEI) };
  assert.equal(await tipOf(openSession(implausible, history(2n))), 2n);
  await assert.rejects(feeTiersRaw(openSession(broken, implausible)), { code: "bad-fee" });
  await assert.rejects(feeTiersRaw(openSession(broken)), {
    code: "OFFLINE",
    message:
      "No Ethereum RPC endpoint is reachable — check your internet connection (last error: 0 refuses)",
  });
});

test("a slow endpoint delays the others only for a moment", async (t) => {
  t.mock.timers.enable({ apis: ["setTimeout"] });
  const settled = () => new Promise((resolve) => setImmediate(resolve));
  const session = openSession(history(3n), { eth_feeHistory: hang }, history(2n));
  let tip: bigint | undefined;
  void tipOf(session).then((answer) => (tip = answer));
  await settled();
  t.mock.timers.tick(1_499);
  await settled();
  assert.equal(tip, undefined);
  t.mock.timers.tick(1);
  await settled();
  assert.equal(tip, 2n);

  // The message says what took the time.
  const alone = openSession({ eth_feeHistory: timedOut });
  await assert.rejects(feeTiersRaw(alone), /last error: timed out/);
  assert.deepEqual(alone.asked, ["0 eth_feeHistory"]);
});
