import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import path from "node:path";
import { after, describe, it } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import {
  startZanoNetwork,
  type CreatedWallet,
  type WalletBehaviour,
} from "../../peers/zano-network.js";
import { makeFolder, run, serve } from "./program.js";

const COIN = 10n ** 12n;

const network = await startZanoNetwork({ speed: 50 });
const { folder, remove } = makeFolder(network);
let wallets = 0;

function fundedWallet(): CreatedWallet {
  const file = path.join(folder, "wallets", `${wallets++}.zan`);
  const wallet = network.createWallet(file, "Passw0rd!");
  network.fund(wallet.address, 5n * COIN);
  network.mine(10);
  return wallet;
}

/** The same network for a program of another speed. */
const atSpeed = (speed: number) => ({
  ...network,
  env: { ...network.env, ZANO_STAND_IN_SPEED: String(speed) },
});

const receiver = fundedWallet();
const payment = {
  destinations: [{ address: receiver.address, amount: String(COIN) }],
  fee: "10000000000",
  mixin: 15,
  comment: "remember me",
};

interface History {
  transfers: { tx_hash: string; remote_addresses?: string[]; comment: string }[];
}
type Server = Awaited<ReturnType<typeof serve>>;
const newest = async (server: Server) =>
  (await server.call<History>("get_recent_txs_and_info3", { count: 1, offset: 0 })).transfers[0];

after(async () => {
  await network.stop();
  remove();
});

describe("a wallet program as a server", { concurrency: 6 }, () => {
  it("reads the chain, pays, saves when told to stop and remembers whom it paid", async () => {
    const wallet = fundedWallet();
    const first = await serve(network, folder, wallet);
    await first.synced();
    const { tx_hash } = await first.call("transfer", payment);
    first.child.kill();
    first.child.kill();
    assert.equal((await first.ended).exitCode, 0);

    network.mine();
    const second = await serve(network, folder, wallet);
    await second.synced();
    const found = await newest(second);
    assert.equal(found?.tx_hash, tx_hash);
    assert.deepEqual(found?.remote_addresses, [receiver.address]);
    second.child.kill("SIGKILL");
  });

  it("forgets whom it paid when it is killed, unless it was told to save", async () => {
    for (const isSaved of [false, true]) {
      const wallet = fundedWallet();
      const first = await serve(network, folder, wallet);
      await first.synced();
      const { tx_hash } = await first.call("transfer", payment);
      if (isSaved) await first.call("store");
      first.child.kill("SIGKILL");
      await first.ended;

      network.mine();
      const second = await serve(network, folder, wallet);
      await second.synced();
      const found = await newest(second);
      assert.equal(found?.tx_hash, tx_hash);
      assert.equal(found?.comment, "remember me");
      assert.deepEqual(found?.remote_addresses, isSaved ? [receiver.address] : undefined);
      second.child.kill("SIGKILL");
    }
  });

  it("fetches a list of assets unless it is told not to, and payments wait for a silent list", async () => {
    const wallet = fundedWallet();
    const { id } = network.assets.find(({ isListed }) => isListed)!;
    network.fund(wallet.address, 5n, id);
    network.mine();
    for (const [options, tickers] of [
      [[], ["BTCX", "ZANO"]],
      // The list that was fetched before is still in the file.
      [["--no-white-list"], ["ZANO"]],
    ]) {
      const server = await serve(network, folder, wallet, options);
      await server.synced();
      type Balances = { balances: { asset_info: { ticker: string } }[] };
      const { balances } = await server.call<Balances>("getbalance");
      assert.deepEqual(
        balances.map(({ asset_info }) => asset_info.ticker),
        tickers,
      );
      assert.ok((await server.call("assets_whitelist_get")).global_whitelist);
      server.child.kill();
      await server.ended;
    }

    network.misbehave(wallet.address, { silentAssetList: true });
    const server = await serve(network, folder, wallet);
    await server.synced();
    const started = performance.now();
    await server.call("transfer", payment);
    assert.ok(performance.now() - started >= 21_000 / 50);
    server.child.kill("SIGKILL");
  });

  it("drops all it has read on a node that is far behind, and reads it again on a better one", async (t) => {
    const shortNetwork = await startZanoNetwork({ speed: 50 });
    t.after(() => shortNetwork.stop());
    const wallet = fundedWallet();
    network.mine(200);
    for (const [own, balance] of [
      [network, 5],
      [shortNetwork, 0],
      [network, 5],
    ] as const) {
      const server = await serve(own, folder, wallet);
      await server.synced();
      const reply = await server.call<{ balance: number }>("getbalance");
      assert.equal(Number(reply.balance), balance * Number(COIN));
      server.child.kill();
      await server.ended;
    }
  });

  it("handles neither calls nor the terminate signal while it scans", async () => {
    const own = makeFolder(network);
    const wallet = fundedWallet();
    network.misbehave(wallet.address, { scanMs: 2500 });
    const server = await serve(network, own.folder, wallet);
    const log = path.join(own.folder, "simplewallet.log");
    while (!readFileSync(log, "utf8").includes("idle: refreshing")) await sleep(10);
    await assert.rejects(server.call("getaddress", {}, 300), { name: "AbortError" });
    server.child.kill();
    const { exitCode, stdout } = await server.ended;
    assert.equal(exitCode, 0);
    assert.match(stdout, /Refresh done, blocks received: \d\d[^]*net_service loop stopped/);
    own.remove();
  });

  it("dies in the middle of saving once its output is no longer read", async () => {
    const wallet = fundedWallet();
    const server = await serve(network, folder, wallet);
    await server.synced();
    const before = readFileSync(wallet.file);
    server.child.stdout.destroy();
    server.child.kill();
    assert.equal((await server.ended).exitCode, null);
    assert.ok(before.equals(readFileSync(wallet.file)));
  });

  it("writes to a pipe late, but to its log at once", async () => {
    const wallet = fundedWallet();
    const server = await serve(atSpeed(5), folder, wallet);
    assert.match(server.stdout(), /Starting in RPC server mode/);
    assert.doesNotMatch(server.stdout(), /Loaded wallet file/);
    const log = readFileSync(path.join(folder, "simplewallet.log"), "utf8");
    assert.ok(log.includes(`Loaded wallet file ${wallet.file} `));
    while (!server.stdout().includes("Loaded wallet file ")) await sleep(20);
    server.child.kill("SIGKILL");
  });

  it("is killed by the terminate signal while it still loads", async () => {
    const wallet = fundedWallet();
    const args = [`--wallet-file=${wallet.file}`, "--rpc-bind-port=1", "--log-level=2"];
    const program = run(atSpeed(1), folder, args, `${wallet.password}\n`);
    while (!program.stdout().includes("Starting in RPC server mode")) await sleep(10);
    program.child.kill();
    assert.equal((await program.ended).signal, "SIGTERM");
  });

  const lost = { code: "ECONNRESET" };
  const late = { name: "AbortError" };
  const misbehaviours: [WalletBehaviour, string, (server: Server) => Promise<unknown>][] = [
    [
      { silent: true },
      "never answers",
      (server) => assert.rejects(server.call("getaddress", {}, 300), late),
    ],
    [
      { answerAfterMs: 600 },
      "answers too late",
      async (server) => {
        await assert.rejects(server.call("getaddress", {}, 300), late);
        assert.ok((await server.call("getaddress")).address);
      },
    ],
    [
      { cutTransfer: "paid" },
      "pays but loses the reply",
      async (server) => {
        await assert.rejects(server.call("transfer", payment), lost);
        assert.equal((await newest(server))?.comment, payment.comment);
      },
    ],
    [
      { cutTransfer: "unpaid" },
      "loses the request to pay",
      async (server) => {
        await assert.rejects(server.call("transfer", payment), lost);
        assert.equal((await newest(server))?.comment, "");
      },
    ],
    [
      { answerWith: "web-page" },
      "answers with a web page",
      async (server) => {
        const { status, type } = await server.send("{}");
        assert.deepEqual([status, type], [200, "text/html"]);
      },
    ],
    [
      { answerWith: "server-error" },
      "answers with a server error",
      async (server) => assert.equal((await server.send("{}")).status, 500),
    ],
    [
      { crashInScan: true },
      "crashes in the middle of a scan",
      async (server) => assert.equal((await server.ended).signal, "SIGSEGV"),
    ],
    [
      { ignoreTerminate: true },
      "ignores the terminate signal",
      async (server) => {
        server.child.kill();
        await sleep(300);
        assert.ok((await server.call("getaddress")).address);
      },
    ],
    [
      { diskFull: true },
      "can't save on a full disk, and crashes at the second attempt",
      async (server) => {
        await assert.rejects(server.call("store"), /bad_cast/);
        void server.call("store").catch(() => {});
        assert.equal((await server.ended).signal, "SIGABRT");
      },
    ],
    [
      { saveMs: 800 },
      "saves slowly",
      async (server) => {
        const started = performance.now();
        server.child.kill();
        assert.equal((await server.ended).exitCode, 0);
        assert.ok(performance.now() - started >= 800);
      },
    ],
  ];
  for (const [behaviour, name, check] of misbehaviours) {
    it(`${name} when told to`, async () => {
      const wallet = fundedWallet();
      const server = await serve(network, folder, wallet);
      await server.synced();
      network.misbehave(wallet.address, behaviour);
      await check(server);
      server.child.kill("SIGKILL");
    });
  }

  it("keeps running without its node, catches up with it and ends with its network", async () => {
    const other = await startZanoNetwork({ speed: 50 });
    const wallet = other.createWallet(path.join(folder, "wallets", "last.zan"), "Passw0rd!");
    other.troubleNode("down");
    const server = await serve(other, folder, wallet);
    assert.equal((await server.call("get_wallet_info")).current_height, 0);
    await assert.rejects(server.call("transfer", payment), /not_enough_money/);
    other.troubleNode();
    await server.synced();
    await other.stop();
    await server.ended;
  });
});
