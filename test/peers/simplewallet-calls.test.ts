/*
 * Talks to the wallet program over its JSON-RPC server and compares its answers with recorded
 * ones, then checks behaviour that depends on the chain, the node or the request's headers. One
 * network, one server and the miner's wallet serve all tests, which run in order and inherit the
 * chain and balance of those before. Blocks are added through `mine`, which waits until the server
 * has read them, so that the next call sees their effect. Tests that disturb the node or freeze
 * payments undo that before they end.
 */
import assert from "node:assert/strict";
import path from "node:path";
import { after, before, describe, it } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { newHash } from "../../peers/zano-node/index.js";
import { startZanoNetwork, type CreatedWallet } from "../../peers/zano-network.js";
import { allowedHeaders, makeFolder, makeToken, post, serve } from "./program.js";
import { telling, type RecordedCall } from "./shape.js";
import recordings from "./recordings/wallet-calls.json" with { type: "json" };

const COIN = 10n ** 12n;

interface Transfer {
  height: number;
}

/**
 * The asset gets a new id in each run, so `adapt` has to put it into the recorded requests.
 */
const network = await startZanoNetwork({
  speed: 100,
  assets: [{ id: newHash(), ticker: "TST", fullName: "Test asset", decimals: 6 }],
});
const { folder, remove } = makeFolder(network);
const createWallet = (name: string) =>
  network.createWallet(path.join(folder, "wallets", name), "Passw0rd!");
const asset = network.assets[0]!.id;
/**
 * The server opens the miner's wallet. The user's wallet only supplies an address to pay to.
 */
const [miner, user] = [createWallet("miner.zan"), createWallet("user.zan")];
let server: Awaited<ReturnType<typeof serve>>;

before(async () => {
  server = await serve(network, folder, miner);
});
after(async () => {
  // Nothing here kills the server, so the wait for its end has to follow the network's stop. The
  // folder goes last because the program runs from it.
  await network.stop();
  await server.ended;
  remove();
});

/**
 * Without `rewardTo` the blocks confirm payments but pay the miner's wallet nothing, so balances
 * stay easy to predict.
 */
async function mine(count: number, rewardTo?: CreatedWallet): Promise<void> {
  network.mine(count, rewardTo?.address);
  await server.synced();
}

/** The recorded request, with the wallets and assets of this network. */
async function adapt(body: string): Promise<string> {
  // The integrated address must belong to the wallet that is open now, so the server makes one
  // itself. The payment id is fixed, so the result stays the same for this wallet.
  const { integrated_address } = await server.call<Record<string, string>>(
    "make_integrated_address",
    { payment_id: "1dfe5a88ff9effb3" },
  );
  // The first characters tell whose address a recording holds: one prefix stands for the miner,
  // three others for the user. A new recording with another prefix needs a pattern here, or its
  // request would go out with a foreign address.
  return body
    .replaceAll(/ZxCGg3\w+/g, miner.address)
    .replaceAll(/Zx(CDca|DAGz|DdjH)\w+/g, user.address)
    .replaceAll(/iZ1\w+/g, integrated_address!)
    .replaceAll(/87098be4\w+/g, asset);
}

// In an order in which each call finds what it needs. A function prepares the calls after it.
const SESSION: (keyof typeof recordings | (() => Promise<void>))[] = [
  "user-get_wallet_info-early",
  () => mine(30, miner),
  "getaddress",
  "id-text",
  "getbalance",
  "get_wallet_info",
  "get_recent_txs_and_info2",
  "make_integrated_address",
  "make_integrated_address-empty",
  "split_integrated_address",
  "split_integrated_address-plain",
  "split_integrated_address-bad",
  "transfer-bad-address",
  "transfer-not-enough-money",
  "transfer-unknown-alias",
  "transfer-zero",
  "transfer-fee-too-small",
  "transfer-good",
  "get_recent_txs_and_info3-unconfirmed",
  "assets_whitelist_get",
  "assets_whitelist_add-unknown",
  "unknown-method",
  "malformed-body",
  "array-body",
  "method-missing",
  "register_alias-nested-details",
  "register_alias-bad-chars",
  "register_alias-short",
  "register_alias-good",
  "register_alias-pending-again",
  async () => {
    // With six decimals these are 0.001 and 1000 units of the asset. The ten blocks that follow
    // unlock them for the transfers below.
    network.fund(miner.address, 1000n, asset);
    network.fund(miner.address, 10n ** 9n, asset);
    await mine(10);
  },
  "user-get_recent_txs_and_info3",
  "assets_whitelist_add-good",
  "assets_whitelist_get-local",
  "user-getbalance-after-whitelist",
  "transfer-asset",
  "transfer-to-alias",
  "transfer-to-integrated-address",
  "transfer-hide-receiver",
  async () => network.troubleNode("down"),
  "node-down-get_wallet_info",
  "transfer-node-down",
  async () => network.troubleNode(),
  "register_alias-60-characters",
  async () => network.troubleNode("loses-replies"),
  "transfer-node-took-it-reply-lost",
  async () => network.troubleNode(),
  () => mine(10),
  "ionic_swap_generate_proposal-empty",
  "ionic_swap_generate_proposal-good",
  "ionic_swap_generate_proposal-no-money",
  "recent-offset-beyond-end",
  async () => {
    // 250 coins of 0.6 make 150 in total, in pieces so small that a large payment needs a great
    // many of them. The multiplication comes first because bigint division drops the fraction.
    for (let coin = 0; coin < 250; coin++) network.fund(miner.address, (6n * COIN) / 10n);
    await mine(11);
  },
  "transfer-too-many-coins",
];

describe("the wallet program's calls", () => {
  it("answers as the real program did", async () => {
    for (const step of SESSION) {
      if (typeof step === "function") {
        await step();
        continue;
      }
      const recorded: RecordedCall = recordings[step];
      // `send` is used rather than `call`, because `call` builds its own body and throws on
      // refusals, while the session includes malformed bodies and refusals that must match.
      const answer = await server.send(await adapt(recorded.body!));
      assert.deepEqual(telling(answer), telling({ ...recorded, text: recorded.reply }), step);
    }
    // The comparison above works on parsed JSON and can't see spacing or the order of fields. This
    // one compares the raw text, with only the address taken out.
    const plain = (text: string) => text.replace(/Zx\w+/, "");
    const { text } = await server.send(recordings.getaddress.body);
    assert.equal(plain(text), plain(recordings.getaddress.reply));
  });

  it("lists all unconfirmed transfers, and at least one confirmed one", async () => {
    await mine(10);
    const recent = (count: number, offset = 0) =>
      server.call<{ total_transfers: number; last_item_index: number; transfers?: Transfer[] }>(
        "get_recent_txs_and_info3",
        { count, offset, exclude_mining_txs: true },
      );
    for (let coin = 0; coin < 3; coin++) network.fund(miner.address, COIN);
    // Asking for one transfer gives the three unconfirmed ones and one confirmed, four in all,
    // once the wallet has noticed the new payments.
    while ((await recent(1)).transfers!.length < 4) await sleep(10);
    // Writes a 0 for each unconfirmed transfer, whose height is 0, and a 1 for each confirmed one.
    const heights = async (count: number) =>
      (await recent(count)).transfers!.map(({ height }) => Number(height > 0)).join("");
    // With a count of 2 the three unconfirmed ones already exceed it, yet one confirmed follows:
    // "0001". With 5 there is room for two: "00011".
    assert.deepEqual([await heights(2), await heights(5)], ["0001", "00011"]);
    assert.equal((await recent(2)).last_item_index, 0);
    assert.deepEqual((await recent(2, 5000)).transfers, undefined);
    // Confirms the three payments, so that they don't show up as pending in the tests that follow.
    await mine(1);
  });

  it("lists a payment with its old height after its block was replaced, until the network drops it", async () => {
    await mine(10);
    const destinations = [{ address: user.address, amount: COIN.toString() }];
    const payment = { destinations, fee: "10000000000", mixin: 15 };
    const { tx_hash: paid } = await server.call("transfer", payment);
    await mine(1);
    // The payment went into the newest block, whose height is one less than the number of blocks.
    const height = network.height() - 1;
    const find = async (exclude_unconfirmed: boolean) => {
      const request = { count: 5, offset: 0, exclude_unconfirmed };
      const { transfers } = await server.call<{ transfers: (Transfer & { tx_hash: string })[] }>(
        "get_recent_txs_and_info3",
        request,
      );
      // Gives undefined when the payment isn't listed, which differs from a height of 0.
      return transfers.find(({ tx_hash }) => tx_hash === paid)?.height;
    };
    assert.deepEqual([await find(false), await find(true)], [height, height]);
    network.replaceBlocks();
    await server.synced();
    // The payment is pending again but keeps the height of its lost block. Only the request that
    // excludes unconfirmed transfers shows the difference, so a height above 0 doesn't prove that
    // a payment is confirmed.
    assert.deepEqual([await find(false), await find(true)], [height, undefined]);
    network.dropPending();
    // The new block brings the wallet up to date after the payment was dropped.
    await mine(1);
    assert.deepEqual([await find(false), await find(true)], [undefined, undefined]);
  });

  it("finds a payment that its node accepted without saying so", async () => {
    const balance = async () => Number((await server.call("getbalance")).balance);
    const before = await balance();
    const pay = () => {
      const destinations = [{ address: user.address, amount: COIN.toString() }];
      return server.call("transfer", { destinations, fee: "10000000000", mixin: 15 });
    };
    // Both cases fail with the same message, and only the balance tells them apart. A node that is
    // down takes nothing. One that loses its reply did take the payment: 1 coin plus a fee of
    // 10,000,000,000 / 10^12 = 0.01. `before` is read only once, so the case that costs nothing
    // has to come first.
    for (const [trouble, cost] of [
      ["down", 0],
      ["loses-replies", 1.01],
    ] as const) {
      network.troubleNode(trouble);
      await assert.rejects(pay, /no connection to daemon/);
      // The node must work again before `mine`, which waits for the wallet to read the new block.
      network.troubleNode();
      await mine(1);
      assert.equal(before - (await balance()), cost * Number(COIN));
    }
  });

  it("signs swaps in the hour before a hard fork, but can't pay", async () => {
    const call = (name: "transfer-good" | "ionic_swap_generate_proposal-good") =>
      adapt(recordings[name].body).then(server.send);
    network.setFrozen(true);
    assert.match(
      (await call("transfer-good")).text,
      /"code": -11,\s+"message": ".+TX_FREEZE_PERIOD/,
    );
    assert.match((await call("ionic_swap_generate_proposal-good")).text, /hex_raw_proposal/);
    // The same payment that was refused now goes through, which shows that the freeze alone
    // stopped it. Later tests also need it lifted.
    network.setFrozen(false);
    assert.match((await call("transfer-good")).text, /tx_hash/);
    await mine(1);
  });

  it("accepts only the Companion's own requests", async () => {
    const body = recordings.getaddress.body;
    const { Origin } = allowedHeaders(body);
    // Each call makes a new salt unless `claims` sets one, so a refusal below isn't caused by
    // reuse unless the case intends it.
    const token = (claims?: object, secret?: string) => ({
      Origin,
      "Zano-Access-Token": makeToken(body, claims, secret),
    });
    const used = token({ salt: "s1" });
    const urlSafe = token({ salt: "a" });
    // The order matters at the end: the same token is accepted once and then refused, because its
    // salt is used up. The lower-case case differs from a good request only in the spelling of the
    // header's name.
    const cases: [string, number, Record<string, string>][] = [
      ["no token", 401, { Origin }],
      ["no origin", 401, { "Zano-Access-Token": makeToken(body) }],
      ["wrong origin", 401, { ...token(), Origin: "http://127.0.0.1:12233" }],
      ["origin in lower case", 401, { origin: Origin, "Zano-Access-Token": makeToken(body) }],
      ["wrong secret", 401, token({}, "other")],
      ["body of another request", 401, token({ body_hash: "00" })],
      ["expired", 401, token({ exp: Math.floor(Date.now() / 1000) - 5 })],
      ["no expiry", 200, token({ exp: undefined })],
      ["other user", 200, token({ user: "x" })],
      ["garbage", 401, { Origin, "Zano-Access-Token": "a.b.c" }],
      ["new salt", 200, used],
      ["used salt", 401, used],
    ];
    for (const [name, status, headers] of cases) {
      assert.equal((await post(server.port, body, headers)).status, status, name);
    }
    // A signature of 32 bytes takes 43 characters of base64 and one "=", so this adds exactly the
    // padding that `makeToken` removed.
    const padded = { ...urlSafe, "Zano-Access-Token": `${urlSafe["Zano-Access-Token"]}=` };
    assert.equal((await post(server.port, body, padded)).status, 200, "padded signature");
  });

  it("locks received coins for ten blocks", async () => {
    const balance = async () => {
      const { balance, unlocked_balance } = await server.call("getbalance");
      return [balance, unlocked_balance].map((amount) => BigInt(amount as number));
    };
    // Ten blocks unlock whatever the earlier tests left locked. From here the total and the
    // unlocked balance are equal, so `before` can stand for both.
    await mine(10);
    const [before] = await balance();
    const after = before! + 3n * COIN;
    network.fund(miner.address, 3n * COIN);
    // The block that holds the payment counts as the first of the ten, so after nine the coins are
    // listed but still locked.
    await mine(9);
    assert.deepEqual(await balance(), [after, before]);
    await mine(1);
    assert.deepEqual(await balance(), [after, after]);
  });
});
