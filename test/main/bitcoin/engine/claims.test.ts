/*
 * Tests that a wallet doesn't take one Electrum server's word for incomes, spent coins or lost
 * payments, but holds it against another server's. The first five tests run the whole engine
 * against two local servers on one chain, where the first can invent transactions, and look at the
 * state that the user is shown. The last three call createClaims directly with a fake manager. For
 * incomes, holdBackIncomes comes first, check then asks through askAnother, and the next
 * holdBackIncomes shows the outcome.
 */
import { pay, PAYEE, prepareWallet, until } from "./support.js";
import assert from "node:assert/strict";
import { existsSync, rmSync } from "node:fs";
import { test, type TestContext } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import type { ElectrumManager } from "../../../../app/main/bitcoin/electrum/manager.js";
import { toScriptHash } from "../../../../app/main/bitcoin/electrum/script-hash.js";
import { createClaims } from "../../../../app/main/bitcoin/engine/claims.js";
import {
  close,
  getBitcoinState,
  getHistory,
  getReceiveAddress,
} from "../../../../app/main/bitcoin/engine/index.js";
import { answeredError } from "../../../../app/main/request-errors.js";
import { historyFileFor } from "../../../../app/main/bitcoin/history-store.js";
import type {
  DiscoveredAccount,
  HistoryEntry,
  HistoryItem,
} from "../../../../app/main/bitcoin/model.js";
import { createChain } from "../../../../peers/electrum/chain.js";
import { startElectrum } from "../../../../peers/electrum/index.js";
import { createMethods } from "../../../../peers/electrum/methods.js";
import { chainUntil } from "../../../../peers/electrum/stopped-chain.js";

const SUBSCRIBE = "blockchain.scripthash.subscribe";

/** A wallet with two servers on one chain, of which the first is tried first. */
async function prepareServers(t: TestContext) {
  const wallet = await prepareWallet(t, { disputeMs: 500, disputePauseMs: 100 });
  const other = await startElectrum({ chain: wallet.network.chain });
  t.after(() => other.stop());
  const servers = [wallet.network.server, other.server] as const;
  const openWallet = () =>
    wallet.openWallet({ serversFor: () => servers, preferredFor: () => servers[0] });
  const receive = async (amountSat: bigint) => {
    const txid = wallet.network.fund(getReceiveAddress().address, amountSat);
    wallet.network.mine();
    // The amount is compared with the whole confirmed balance, not with its growth. A wallet that
    // already holds more gets past this at once, as with the 300,000 sat below, where the caller
    // waits for the sum itself.
    await until(({ balance }) => Number(balance?.confirmedSat) >= amountSat);
    return { txid, vout: 0 };
  };
  return { ...wallet, other, servers, openWallet, receive };
}

/** Collects what the user is shown from now on. */
function watch(t: TestContext) {
  // Sets, because the state is read about every millisecond and only the distinct values matter.
  // They keep the order of insertion, so a test can also check which value was shown first.
  const seen = {
    totalSat: new Set<string>(),
    confirmedSat: new Set<string>(),
    statuses: new Set<string>(),
  };
  const timer = setInterval(() => {
    const { balance, pendingSends } = getBitcoinState();
    if (balance) {
      seen.totalSat.add(balance.totalSat);
      seen.confirmedSat.add(balance.confirmedSat);
    }
    for (const { status } of pendingSends) seen.statuses.add(status);
  }, 1);
  t.after(() => clearInterval(timer));
  return seen;
}

test("an income that only one server knows stays unconfirmed, and that server is left", async (t) => {
  const { network, servers, openWallet, receive } = await prepareServers(t);
  await openWallet();
  const { address } = getReceiveAddress();
  await receive(70_000n);
  close();

  // Started before the wallet opens, so that even a short display of the false income as confirmed
  // can be caught.
  const seen = watch(t);
  network.invent(address, 900_000_000n);
  await openWallet();
  const { server, balance } = await until((state) => state.balance?.pendingSat === "900000000");
  assert.deepEqual([server, balance?.confirmedSat], [servers[0], "70000"]);
  assert.deepEqual(
    getHistory().map(({ amountSat, confirmations }) => [amountSat, confirmations]),
    [
      ["900000000", 0],
      ["70000", 1],
    ],
  );
  const later = await until((state) => state.balance?.totalSat === "70000");
  assert.deepEqual(later.server, servers[1]);
  assert.deepEqual([...seen.confirmedSat], ["70000"]);
});

test("an income stays while another server lacks its block, even when the wallet has to move there", async (t) => {
  const { network, other, servers, openWallet } = await prepareServers(t);
  await openWallet();
  await until(({ balance }) => balance);
  // From here on the second server shows no newer block, so the block with the income is missing
  // there without being denied.
  other.behaviour.stoppedAt = network.chain.height();
  network.fund(getReceiveAddress().address, 70_000n);
  network.mine();
  await until(({ balance }) => balance?.pendingSat === "70000");

  const seen = watch(t);
  // Counts server.version requests as visits. Ten of them at 100 ms apart take about 1,000 ms,
  // twice the dispute time of 500 ms.
  const visits = () => other.requests.get("server.version") ?? 0;
  const before = visits();
  // The wallet would have left a server in dispute by then.
  await until(() => visits() >= before + 10);
  assert.deepEqual(getBitcoinState().server, servers[0]);

  // Set before the disconnect, or the wallet could come straight back to the first server.
  network.behaviour.connections = "refused";
  network.disconnect();
  // Emptied so that a later subscribe request proves a scan on the second server.
  other.requests.clear();
  await until(
    ({ server, scanning }) =>
      server?.port === servers[1].port && !scanning && other.requests.has(SUBSCRIBE),
  );
  other.behaviour.stoppedAt = undefined;
  network.mine();
  await until(({ balance }) => balance?.confirmedSat === "70000");
  // Each balance that was read had a total of 70,000, through the move and the second server's
  // catching up, and the income is listed once.
  assert.deepEqual([[...seen.totalSat], getHistory().length], [["70000"], 1]);
});

test("a payment doesn't fail because one server claims that its coin was spent", async (t) => {
  const { network, servers, openWallet, receive } = await prepareServers(t);
  await openWallet();
  const coin = await receive(1_000_000n);
  const { txid } = await pay(PAYEE, 20_000);
  close();

  const seen = watch(t);
  // A rival transaction that spends the same coin as the real payment, so only one of the two can
  // be valid on a chain.
  network.invent(PAYEE, 990_000n, [coin]);
  await openWallet();
  await until(({ balance, server }) => balance && server?.port === servers[1].port);
  await until(({ pendingSends }) => pendingSends.length === 0);
  assert.equal(getHistory()[0]?.txid, txid);
  // If no status had been seen at all, the check for "failed" would pass without proving anything.
  assert.ok(seen.statuses.size > 0 && !seen.statuses.has("failed"));
});

test("a coin that one server falsely calls spent is back soon after the wallet has moved to another", async (t) => {
  const { network, servers, openWallet, receive } = await prepareServers(t);
  await openWallet();
  await receive(1_000_000n);
  const { txid, feeSat } = await pay(PAYEE, 20_000);
  network.mine(10);
  // What the payment leaves to the wallet, in its output 1: with a fee of 400 sat, say, 979,600.
  const changeSat = String(1_000_000 - 20_000 - Number(feeSat));
  await until(({ balance }) => balance?.confirmedSat === changeSat);
  close();

  // The spending would be old, so the wallet takes the change address for one that it no longer needs.
  network.invent(PAYEE, 970_000n, [{ txid, vout: 1 }]);
  await openWallet();
  // The wallet has to believe the false spending first, or the return of the change would prove
  // nothing.
  await until(({ balance, scanning }) => balance?.totalSat === "0" && !scanning);
  network.behaviour.connections = "refused";
  network.disconnect();
  const { server } = await until(({ balance }) => balance?.confirmedSat === changeSat);
  assert.deepEqual(server, servers[1]);
});

test("an unlock asks another server about unspent incomes only, and shows old ones as confirmed at once", async (t) => {
  const { network, walletFile, other, openWallet, receive, asked } = await prepareServers(t);
  await openWallet();
  await receive(1_000_000n);
  await pay(PAYEE, 20_000);
  network.mine();
  await receive(300_000n);
  // The change of 980,000 less the fee, plus 300,000, is about 1,280,000, so the bound of
  // 1,200,000 isn't met before both are counted.
  const { balance } = await until(
    (state) => state.balance?.pendingSat === "0" && Number(state.balance.confirmedSat) > 1_200_000,
  );
  // The income of 300,000 had one confirmation and now has 144, the payment 145.
  network.mine(143);
  // The payment is settled.
  while (existsSync(`${walletFile}.pending`)) await sleep(10);
  network.fund(getReceiveAddress().address, 5_000n);
  network.mine();
  close();
  // The wallet has to ask for everything again.
  rmSync(historyFileFor(walletFile));

  const seen = watch(t);
  other.requests.clear();
  // The delay leaves time to see what is shown before the second server has answered.
  other.behaviour.answerAfterMs = 100;
  const before = asked(SUBSCRIBE);
  await openWallet();
  const all = String(Number(balance?.confirmedSat) + 5_000);
  await until(() => seen.confirmedSat.has(all));
  // The order counts: first the older money alone, and the new 5,000 sat only later, once the
  // other server has been asked.
  assert.deepEqual([...seen.confirmedSat], [balance?.confirmedSat, all]);
  // Two incomes are unspent, those of 300,000 and 5,000 sat. The one of 1,000,000 went into the
  // payment, so the other server isn't asked about it.
  assert.equal(other.requests.get(SUBSCRIBE), 2);
  assert.ok(asked(SUBSCRIBE) - before > 40);
});

test("what other servers say about a transaction", async () => {
  const script = Buffer.from(`0014${"ab".repeat(20)}`, "hex");
  const scriptHash = toScriptHash(script);
  const chain = createChain({ blocks: 20 });
  const { txid } = chain.pay([{ script, valueSat: 5_000n }], 0n);
  const stale = createMethods(chainUntil(chain, () => 15));
  chain.mine();
  const height = chain.height();
  // Lacks just the newest block, the one with the payment, and so may still catch up, while the
  // server stopped at 15 is too far back for its silence to count.
  const late = createMethods(chainUntil(chain, () => height - 1));
  const upToDate = createMethods(chain);
  const history = [{ tx_hash: txid, height }];
  const withHistory = (changed: HistoryEntry[]) => ({
    ...upToDate,
    // No status hash equals this text, so agreement can't come from the status and the opinion has
    // to rest on the history.
    [SUBSCRIBE]: () => "another status",
    "blockchain.scripthash.get_history": () => changed,
  });
  const lacking = withHistory([]);

  type Methods = typeof upToDate;
  const cases: [string, others: Methods[], opinion: string, confirmations: number][] = [
    ["the same", [upToDate], "same", 1],
    [
      "the same, but not what the mempool holds",
      [withHistory([...history, { tx_hash: "ee".repeat(32), height: 0 }])],
      "same",
      1,
    ],
    ["another block", [withHistory([{ tx_hash: txid, height: height + 1 }])], "different", 0],
    ["nothing", [lacking, lacking], "different", 0],
    ["one of them nothing", [lacking, upToDate], "same", 1],
    ["nothing, since it lacks the newest block", [late], "behind", 0],
    ["nothing, since it stands still", [stale], "none", 1],
    ["no answer", [{}], "none", 1],
  ];
  for (const [name, others, opinion, confirmations] of cases) {
    const connectTo = (methods: Methods) => ({
      request: async (method: string, params: unknown[] = []) =>
        methods[method]!(...(params as never[])),
    });
    const manager = {
      ...connectTo(upToDate),
      // An ask that fails passes on to the next server; one that succeeds ends the round.
      askAnother: async (ask: (server: unknown) => Promise<unknown>) => {
        for (const other of others) {
          const isAnswered = await ask(connectTo(other)).then(
            () => true,
            () => false,
          );
          if (isAnswered) return;
        }
      },
    } as unknown as ElectrumManager;
    const servers = [1, 2].map((port) => ({ host: "127.0.0.1", port }));
    const claims = createClaims(manager, servers, { disputeMs: 1_000, disputePauseMs: 50 });
    const accounts = [
      { receive: { entries: [{ scriptHash, history }] }, change: { entries: [] } },
    ] as unknown as DiscoveredAccount[];
    const income: HistoryItem = {
      txid,
      height,
      confirmations: 1,
      deltaSat: 5_000n,
      direction: "in",
    };
    const utxos = [{ txid, vout: 0, height }] as never[];
    const show = () => claims.holdBackIncomes({ accounts, utxos, history: [income] }).history[0]!;

    assert.equal(show().confirmations, 0, name);
    assert.equal(await claims.check(accounts), 0, name);
    assert.equal(claims.opinionOn(income), opinion, name);
    assert.equal(show().confirmations, confirmations, name);
    // After the first check's 0, the second returns disputePauseMs, 50 here, while the opinion is
    // behind or different, and null otherwise.
    const again = { same: null, none: null, behind: 50, different: 50 }[opinion];
    assert.equal(await claims.check(accounts), again, name);
  }
});

test("a server that the wallet has left can't confirm its own claims", async () => {
  const script = Buffer.from(`0014${"ab".repeat(20)}`, "hex");
  const chain = createChain({ blocks: 20 });
  const { txid } = chain.pay([{ script, valueSat: 5_000n }], 0n);
  chain.mine();
  const height = chain.height();
  const methods = createMethods(chain);
  const liar = {
    request: async (method: string, params: unknown[] = []) =>
      methods[method]!(...(params as never[])),
  };
  let timesAsked = 0;
  const manager = {
    ...liar,
    currentServer: { host: "liar", port: 1 },
    // Models a move in the middle of a check: the wallet is now with the honest server, so the one
    // it asks as another is the very one that made the claim.
    async askAnother(ask: (server: unknown) => Promise<unknown>) {
      timesAsked++;
      this.currentServer = { host: "honest", port: 2 };
      await ask(liar);
    },
  };
  const servers = [manager.currentServer, { host: "honest", port: 2 }];
  const timing = { disputeMs: 1_000, disputePauseMs: 50 };
  const claims = createClaims(manager as unknown as ElectrumManager, servers, timing);
  const history = [{ tx_hash: txid, height }];
  const accounts = [
    {
      receive: { entries: [{ scriptHash: toScriptHash(script), history }] },
      change: { entries: [] },
    },
  ] as unknown as DiscoveredAccount[];
  const income: HistoryItem = { txid, height, confirmations: 1, deltaSat: 5_000n, direction: "in" };
  const utxos = [{ txid, vout: 0, height }] as never[];

  claims.holdBackIncomes({ accounts, utxos, history: [income] });
  await claims.check(accounts);
  assert.deepEqual([claims.opinionOn(income), claims.listConfirmed()], [undefined, []]);
  // The next server doesn't know the income.
  claims.holdBackIncomes({ accounts: [], utxos: [], history: [] });
  // With no income left, there is nothing to check, and askAnother isn't called a second time.
  assert.equal(await claims.check([]), null);
  assert.equal(timesAsked, 1);
});

test("a payment only counts as lost once another server lacks it, too", async () => {
  const chain = createChain({ blocks: 20 });
  const script = Buffer.from(`0014${"ab".repeat(20)}`, "hex");
  const { txid } = chain.pay([{ script, valueSat: 5_000n }], 0n);
  const GET = "blockchain.transaction.get";
  const holding = createMethods(chain)[GET]!;
  const lacking = () => Promise.reject(answeredError("No such mempool or blockchain transaction"));
  const silent = () => Promise.reject(new Error("timeout"));
  // The lacking server does answer, and says that it doesn't know the transaction, while the
  // silent one fails to answer. Only the former can make a payment lost, and a server that holds
  // the transaction outweighs it, even when asked later.
  const cases: [others: (typeof holding)[], isLost: boolean][] = [
    [[lacking], true],
    [[silent, lacking], true],
    [[lacking, holding], false],
    [[silent], false],
    [[], false],
  ];
  for (const [others, isLost] of cases) {
    const manager = {
      async askAnother(ask: (server: unknown) => Promise<unknown>) {
        for (const other of others) {
          const request = async (method: string, [id]: string[]) =>
            method === GET && other(id as never);
          // Goes on to the next server until one gives a truthy answer. A reply that the
          // transaction is unknown mustn't end the round, or the holding server after it would go
          // unheard.
          const answer = await ask({ request }).catch(() => undefined);
          if (answer) return answer;
        }
        return undefined;
      },
    } as unknown as ElectrumManager;
    const servers = ["one", "two"].map((host) => ({ host, port: 1 }));
    const claims = createClaims(manager, servers, { disputeMs: 1_000, disputePauseMs: 50 });
    assert.equal(await claims.isLost(txid), isLost, String(cases.findIndex(([o]) => o === others)));
  }
});
