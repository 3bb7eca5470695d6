// The stand-in shares the habits of real Electrum servers that have surprised the wallet.
import assert from "node:assert/strict";
import { once } from "node:events";
import { test, type TestContext } from "node:test";
import { ElectrumClient } from "../../app/main/bitcoin/electrum/client.js";
import { toScriptHash } from "../../app/main/bitcoin/electrum/script-hash.js";
import { addressToScript } from "../../app/main/bitcoin/keys.js";
import { startElectrum, type ElectrumBehaviour } from "../../peers/electrum/index.js";

const HISTORY = "blockchain.scripthash.get_history";
const SUBSCRIBE = "blockchain.scripthash.subscribe";
const HEADERS = "blockchain.headers.subscribe";
const [address, other] = [
  "tb1qw508d6qejxtdg4y5r3zarvary0c5xw7kxpjzsx",
  "tb1qrp33g0q5c5txsp9arysrx4k6zdkfs4nce4xj0gdcccefvpysxf3q0sl5k7",
] as const;
/**
 * Electrum servers identify an address by the hash of its script. Signet shares the “tb” prefix
 * with testnet, so both addresses are valid for it.
 */
const [scriptHash, otherScriptHash] = [address, other].map((name) =>
  toScriptHash(addressToScript(name, "signet")),
) as [string, string];

async function prepare(t: TestContext, behaviour: ElectrumBehaviour) {
  const network = await startElectrum();
  // Set before the first client connects, so that even its first request meets this behaviour.
  Object.assign(network.behaviour, behaviour);
  // Registered before connecting, so that the server is stopped even if the connection fails.
  t.after(() => network.stop());
  const connect = async () => {
    const client = new ElectrumClient(network.server);
    await client.connect();
    return client;
  };
  return { network, connect, client: await connect() };
}

test("lists a payment only once the mempool was read, and reports its addresses one after the other", async (t) => {
  const { network, client } = await prepare(t, { readsMempoolAfterMs: 300, packetPauseMs: 500 });
  const listed = async () =>
    ((await client.request(HISTORY, [scriptHash])) as { tx_hash: string }[]).map(
      (entry) => entry.tx_hash,
    );
  await client.request(SUBSCRIBE, [scriptHash]);
  await client.request(SUBSCRIBE, [otherScriptHash]);
  const news: unknown[] = [];
  // Added before the payments, so that no report about them is missed.
  client.on("notification", (_, [subject]) => news.push(subject));

  const txid = network.fund(address, 10_000n);
  network.fund(other, 10_000n);
  // Asked together, within the 300 ms before the mempool is read: the server already returns the
  // transaction itself, but the address's history is still empty.
  const before = await Promise.all([
    client.request("blockchain.transaction.get", [txid]).then(Boolean),
    listed(),
  ]);
  assert.deepEqual(before, [true, []]);
  // The first report may have arrived during the requests above. Waiting regardless would then
  // catch the second one, 500 ms later, and the next assertion would find two.
  if (news.length === 0) await once(client, "notification");
  assert.deepEqual(news, [scriptHash]);
  assert.deepEqual(await listed(), [txid]);
  // The answer to the history request came after the second report, so both are in the list by
  // now.
  assert.deepEqual(news, [scriptHash, otherScriptHash]);

  // The reverse delay: the dropped transaction can't be fetched any more, while the history goes
  // on listing it.
  network.drop(txid);
  const after = await Promise.all([
    client.request("blockchain.transaction.get", [txid]).catch(String),
    listed(),
  ]);
  assert.match(String(after[0]), /No such mempool/);
  assert.deepEqual(after[1], [txid]);
});

test("reports quick blocks together, and lists their payments twice until then", async (t) => {
  const { network, client } = await prepare(t, { readsMempoolAfterMs: 100 });
  const heights = async () =>
    ((await client.request(HISTORY, [scriptHash])) as { height: number }[]).map(
      (entry) => entry.height,
    );
  await client.request(SUBSCRIBE, [scriptHash]);
  network.fund(address, 10_000n);
  // Uses up the report about the payment, so that the next notification is the one about the
  // blocks.
  await once(client, "notification");
  const { height } = (await client.request(HEADERS)) as { height: number };

  // Listens before mining, or a quick report could be missed.
  const reported = once(client, "notification");
  for (let i = 0; i < 3; i++) network.mine();
  // The payment is in the first new block but also still listed at height 0, as unconfirmed. If
  // the tip was 100, the heights are 101 and 0.
  assert.deepEqual(await heights(), [height + 1, 0]);
  const [, [tip]] = (await reported) as [string, [{ height: number }]];
  // One report covers the three blocks: from 100 it goes straight to 103, so a client can't count
  // on hearing of each height.
  assert.equal(tip.height, height + 3);
  assert.deepEqual(await heights(), [height + 1]);
});

test("reports a history that became too long as null, and doesn't return it", async (t) => {
  const { network, client } = await prepare(t, { tooLongHistory: 2 });
  network.fund(address, 10_000n);
  network.mine();
  // A single payment is still within the limit, so subscribing works and returns a status.
  assert.ok(await client.request(SUBSCRIBE, [scriptHash]));
  network.fund(address, 10_000n);
  await once(client, "notification");
  network.mine();
  // The null stands where a status would be. A client must not read it as an empty history.
  assert.deepEqual(await once(client, "notification"), [SUBSCRIBE, [scriptHash, null]]);
  for (const method of [HISTORY, SUBSCRIBE])
    await assert.rejects(client.request(method, [scriptHash]), /history too large/);
});

test("counts what an address costs across connections, and slows it down before it cuts it off", async (t) => {
  const { network, connect, client } = await prepare(t, { throttles: true });
  const { account } = network;
  const before = account.points;
  await assert.rejects(client.request("nonsense"), /unknown method/);
  assert.ok(account.points - before > 99, "an error is expensive");

  // A tenth of the way to the second limit: 9 requests at a time, each after a quarter of a second.
  account.add(1_900 - account.points);
  // Nineteen requests at 9 a time take three rounds, of 9, 9 and 1. At 250 ms each that makes
  // about 750 ms, hence the bound of 700.
  const started = performance.now();
  await Promise.all(Array.from({ length: 19 }, () => client.request("server.ping")));
  assert.ok(performance.now() - started > 700);

  account.add(10_000);
  // The second connection is new and has asked for nothing costly, yet it is refused too, because
  // the points belong to the account and not to the connection.
  for (const connection of [client, await connect()]) {
    // Listens before the request, since the connection may close together with the refusal.
    const closed = once(connection, "close");
    await assert.rejects(connection.request("server.ping"), /excessive resource usage/);
    await closed;
  }
});
