/*
 * Runs the wallet's synchronisation against a simulated chain in the same process, and compares
 * what it finds with a plain reading or with fixed values. Each test makes payments on the chain,
 * reads, and often starts a new session that knows only what the last one learned. Requests pass
 * through one function that records them and can falsify the answers, while changes on the chain
 * are reported to the current session directly. Counting the requests also clears the record, so a
 * test has to count once just before the step that it measures.
 */
import assert from "node:assert/strict";
import { randomBytes } from "node:crypto";
import { mock, test } from "node:test";
import { setImmediate as nextTurn } from "node:timers/promises";
import { HDKey } from "@scure/bip32";
import { addressAt, deriveAccount } from "../../../../app/main/bitcoin/keys.js";
import type {
  AddressInfo,
  ChainIndex,
  CoinEntry,
  HistoryEntry,
  Purpose,
} from "../../../../app/main/bitcoin/model.js";
import { toScriptHash } from "../../../../app/main/bitcoin/electrum/script-hash.js";
import { scanForRestore } from "../../../../app/main/bitcoin/sync/discovery.js";
import { createServerReader } from "../../../../app/main/bitcoin/sync/server-reader.js";
import {
  createWalletSync,
  type WalletContents,
} from "../../../../app/main/bitcoin/sync/wallet-sync.js";
import { outpointKey } from "../../../../app/main/bitcoin/tx/coin.js";
import { answeredError } from "../../../../app/main/request-errors.js";
import { type Chain, createChain } from "../../../../peers/electrum/chain.js";
import { createMethods } from "../../../../peers/electrum/methods.js";
import type { Input, Output } from "../../../../peers/electrum/transaction.js";
import { readPlainly } from "./plain-sync.js";

const PURPOSES: Purpose[] = [84, 49, 44];
/**
 * Fills in the fields that a test doesn't depend on. The tests override what has to differ, such
 * as the public key or the script hash.
 */
const SOME_ADDRESS: AddressInfo = {
  address: "",
  path: "",
  publicKey: new Uint8Array(33),
  script: new Uint8Array(22),
  redeemScript: null,
};
const METHODS = {
  status: "blockchain.scripthash.subscribe",
  history: "blockchain.scripthash.get_history",
  transaction: "blockchain.transaction.get",
};

/**
 * Receives the true answer and the first parameter, so that it can falsify the answer for one
 * address only. It may also throw, as a server that refuses.
 */
type Lie = (answer: unknown, param: string) => unknown;

/** A wallet and a server in the same process. `lies` falsify what the server returns, by method. */
function createWallet(seed: Uint8Array = randomBytes(32), purposes = PURPOSES) {
  const chain = createChain({ blocks: 10 });
  const methods = createMethods(chain);
  const root = HDKey.fromMasterSeed(seed);
  const nodes = new Map<string, HDKey>();
  // Each account is derived once and then shared by all sessions, the plain reading and address.
  const accountNode = (purpose: Purpose, account: number) => {
    const key = `${purpose}/${account}`;
    if (!nodes.has(key)) nodes.set(key, deriveAccount(root, purpose, "signet", account));
    return nodes.get(key)!;
  };
  const lies: Record<string, Lie> = {};
  const asked: string[] = [];
  // A request is recorded before it is answered, so those that fail are counted too.
  const request = async (method: string, params: readonly unknown[] = []) => {
    asked.push(method);
    const [param] = params as [string];
    let answer: unknown;
    try {
      answer = methods[method]!(param as never);
    } catch (error) {
      // An error of the simulated server is passed on as an error that the server answered with,
      // not as a broken connection.
      throw answeredError((error as Error).message);
    }
    return lies[method] ? lies[method](answer, param) : answer;
  };
  const options = {
    connection: { request },
    network: "signet" as const,
    purposes,
    accountNode,
  };
  // Time stands still except in reopen. Each session reads the clock through a function and so
  // sees the later time.
  let clock = 1;
  let sync = createWalletSync({ ...options, txCache: new Map(), now: () => clock });
  // The callback uses the variable, not one session, so after reopen the news goes to the new
  // session. It doesn't pass through request: a notification is neither counted nor falsified.
  chain.onChange(({ scriptHashes }) => {
    for (const hash of scriptHashes) sync.noteStatus(hash, methods[METHODS.status]!(hash as never));
  });
  return {
    chain,
    lies,
    options,
    read: async () => inOrder(await sync.read({ tipHeight: chain.height })),
    /** Goes on with a new session. Returns what it knows before it has asked a server. */
    reopen: async ({ daysLater = 0 } = {}) => {
      // What was learned has to be taken from the old session before the variable is overwritten.
      // The new one starts with an empty txCache, so whatever it recalls without a request comes
      // from here.
      const saved = {
        ...sync.learned(),
        tipHeight: chain.height(),
        confirmedClaims: [],
      };
      clock += daysLater * 24 * 60 * 60_000;
      sync = createWalletSync({ ...options, txCache: new Map(), saved, now: () => clock });
      const contents = await sync.recall({ tipHeight: chain.height });
      return contents && inOrder(contents);
    },
    readPlainly: async () => inOrder(await readPlainly(options, chain.height())),
    isCutShort: () => sync.isCutShort(),
    checkQuiet: () => sync.checkQuiet(),
    /** As on a new connection. */
    reconnect: () => sync.forgetStatuses(),
    /** How often each method was called since the last count. */
    countRequests: () => {
      // Taking the entries out of the list is what starts the next count at zero.
      const taken = asked.splice(0);
      const count = (name: string) => taken.filter((method) => method === name).length;
      const counts = Object.entries(METHODS).map(
        ([name, method]) => [name, count(method)] as const,
      );
      // Methods that weren't called are left out, so {} means none of the three. A plain reading
      // uses the same connection and adds to the counts.
      return Object.fromEntries(counts.filter(([, number]) => number > 0));
    },
    address: (purpose: Purpose, account: number, onChain: ChainIndex, index: number) =>
      addressAt(accountNode(purpose, account), purpose, "signet", onChain, index),
  };
}

/** The order of the coins means nothing. */
function inOrder(contents: WalletContents): WalletContents {
  // The history keeps its order, which the comparisons therefore check as well.
  const utxos = contents.utxos.toSorted((a, b) => (outpointKey(a) < outpointKey(b) ? -1 : 1));
  return { ...contents, utxos };
}

const output = (script: Uint8Array, valueSat: bigint): Output => ({
  script: Buffer.from(script),
  valueSat,
});

/** An input as its owner would sign it: with a random signature, but the right key. */
function spend(coin: CoinEntry, { publicKey, redeemScript }: AddressInfo): Input {
  const key = Buffer.from(publicKey);
  const signature = randomBytes(71);
  // A legacy input carries its proof in the script: a length byte of 71, the signature, a length
  // byte of 33 and the key, 106 bytes in all.
  const proof = Buffer.concat([Buffer.of(71), signature, Buffer.of(33), key]);
  // A wrapped address shows its redeem script of 22 bytes after a length byte. A native one has no
  // redeem script, and its input script stays empty.
  const wrapped = redeemScript ? Buffer.from([22, ...redeemScript]) : Buffer.alloc(0);
  const isLegacy = coin.purpose === 44;
  return {
    txid: coin.txid,
    vout: coin.vout,
    sequence: 0,
    script: isLegacy ? proof : wrapped,
    witness: isLegacy ? [] : [signature, key],
  };
}

/** Spends a coin that has nothing to do with the wallet. */
function foreignInput(chain: Chain): Input {
  // The coin is first created on the chain, under a random script, so that the input refers to a
  // transaction that the server can return.
  const { txid } = chain.pay([output(randomBytes(22), 1_000_000n)], 0n);
  const witness = [randomBytes(71), randomBytes(33)];
  return { txid, vout: 0, sequence: 0, script: Buffer.alloc(0), witness };
}

/** A random generator with a seed, so that a failure can be reproduced. */
function createDice(seed: number) {
  let state = seed;
  return (sides: number) => {
    // Math.imul keeps the low 32 bits of the product and the shift by 0 makes the sum unsigned, so
    // the state stays an exact integer.
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    // The lowest bits of such a generator repeat after a few steps, so 8 of them are dropped. Seed
    // 1 gives the state 1103527590, then 4310654, and a roll of 2 with three sides.
    return (state >>> 8) % sides;
  };
}

test("gets the same result with few requests as with a request for everything", async () => {
  for (const seed of [1, 2]) {
    const roll = createDice(seed);
    const wallet = createWallet(Buffer.alloc(32, seed));
    const { chain } = wallet;
    // Indexes go up to 21, just past the first 20 addresses, and accounts up to 1. Some payments
    // are thus out of reach until another one extends the search.
    const someScript = () => {
      const purpose = PURPOSES[roll(3)]!;
      return wallet.address(purpose, roll(2), roll(2) as ChainIndex, roll(22)).script;
    };
    for (let round = 0; round < 4; round++) {
      const { utxos } = await wallet.read();
      for (let payment = 0; payment < 8; payment++) {
        // splice takes the coins out of the list, so no coin is spent twice in a round. Half of
        // the payments spend none, and the others at most two.
        const spent = roll(2) ? utxos.splice(0, roll(3)) : [];
        const inputs = spent.map((coin) => {
          const { purpose, account, index } = coin;
          return spend(coin, wallet.address(purpose, account, coin.chain, index));
        });
        // A transaction needs an input. Now and then a foreign one is added to the wallet's own,
        // so that not all of the money spent is the wallet's.
        if (inputs.length === 0 || roll(4) === 0) inputs.push(foreignInput(chain));
        // With many outputs, a transaction isn't kept whole.
        const count = roll(5) ? 1 + roll(3) : 101;
        // A single output goes to the wallet in 4 of 5 cases. Of 101 outputs, each has a chance of
        // 4 in 105, so about four of them do.
        const outputs = Array.from({ length: count }, () =>
          output(
            roll(count + 4) < 4 ? someScript() : randomBytes(22),
            BigInt(1_000 + roll(1_000_000)),
          ),
        );
        const { txid } = chain.accept({ version: 2, lockTime: payment, inputs, outputs });
        if (roll(10) === 0) chain.drop(txid);
      }
      if (roll(3)) chain.mine(1 + roll(2));
      if (roll(5) === 0) chain.reorganise(1);
      // The message names the seed and the round that failed.
      assert.deepEqual(await wallet.read(), await wallet.readPlainly(), `${seed}/${round}`);
      // The reading just before has seen everything, so the new session must know the same without
      // asking.
      assert.deepEqual(await wallet.reopen({ daysLater: 2 }), await wallet.readPlainly());
    }
  }
});

test("a later session asks only about addresses that may have news, and misses none", async () => {
  const wallet = createWallet(undefined, [84]);
  const { chain } = wallet;
  const addressOf = (onChain: ChainIndex, index: number) => wallet.address(84, 0, onChain, index);
  // Each payment spends a new foreign coin, so two payments to the same script are still different
  // transactions.
  const payTo = (script: Uint8Array, valueSat = 9_000n) =>
    chain.accept({
      version: 2,
      lockTime: 0,
      inputs: [foreignInput(chain)],
      outputs: [output(script, valueSat)],
    });
  /** As another program with the same phrase pays. */
  const spendWithChange = (coin: CoinEntry, changeIndex: number) =>
    chain.accept({
      version: 2,
      lockTime: 0,
      inputs: [spend(coin, addressOf(coin.chain, coin.index))],
      outputs: [output(addressOf(1, changeIndex).script, coin.valueSat - 100n)],
    });
  assert.equal(await wallet.reopen(), null, "nothing was read yet");

  payTo(addressOf(0, 0).script);
  // Each round moves the only coin to the next change address. In the end, change addresses 0 to
  // 29 are used and only 29 holds money.
  for (let change = 0; change < 30; change++) {
    const [coin] = (await wallet.read()).utxos;
    spendWithChange(coin!, change);
  }
  chain.mine(7);
  const before = await wallet.read();
  wallet.countRequests();
  assert.deepEqual(await wallet.reopen(), before);
  assert.deepEqual(wallet.countRequests(), {});
  // Change addresses 0 to 28 were used and are empty now, and this reading leaves them out.
  assert.deepEqual(await wallet.read(), before);
  // 21 addresses to receive on, and 20 of the next account; the change with the coin, and the next 20.
  assert.deepEqual(wallet.countRequests(), { status: 62 });

  for (const news of [
    () => payTo(addressOf(0, 0).script),
    () => payTo(addressOf(0, 12).script),
    () => void payTo(wallet.address(84, 1, 0, 3).script),
    // Another program pays from an account that nobody used before, and spends all of its change, too.
    () => {
      // Account 2 comes within reach only because the news before this one used account 1. The
      // order of the list matters.
      const addressAt = (onChain: ChainIndex) => wallet.address(84, 2, onChain, 0);
      let { txid } = payTo(addressAt(0).script);
      // The first step moves the money from the receive address to the change address, the second
      // to a stranger. Both addresses then have a history, but no coin.
      for (const onChain of [0, 1] as const) {
        const { publicKey } = addressAt(onChain);
        // spend reads only these three fields of a coin.
        const coin = { txid, vout: 0, purpose: 84 } as CoinEntry;
        const inputs = [spend(coin, { ...SOME_ADDRESS, publicKey, redeemScript: null })];
        const script = onChain === 0 ? addressAt(1).script : randomBytes(22);
        const outputs = [output(script, 8_000n)];
        ({ txid } = chain.accept({ version: 2, lockTime: 0, inputs, outputs }));
      }
    },
    () => spendWithChange(before.utxos[0]!, 45),
  ]) {
    // The session begins before the news, so what it recalled is already out of date when it
    // reads.
    await wallet.reopen();
    news();
    assert.deepEqual(await wallet.read(), await wallet.readPlainly(), news.toString());
  }

  // Money can come back to the change address that it was paid from. The last reading includes these after a day.
  const known = await wallet.reopen();
  payTo(addressOf(1, 3).script);
  // The session that was told of the payment ends before it reads, and the next one isn't told.
  await wallet.reopen();
  assert.deepEqual(await wallet.read(), known);
  await wallet.reopen({ daysLater: 2 });
  assert.deepEqual(await wallet.read(), await wallet.readPlainly());
});

test("asks about old change addresses after a reading, a few at a time, and again on every connection", async (t) => {
  const wallet = createWallet(undefined, [84]);
  const { chain } = wallet;
  const addressOf = (onChain: ChainIndex, index: number) => wallet.address(84, 0, onChain, index);
  const payTo = (script: Uint8Array) => {
    const outputs = [output(script, 9_000n)];
    chain.accept({ version: 2, lockTime: 0, inputs: [foreignInput(chain)], outputs });
  };
  payTo(addressOf(0, 0).script);
  for (let change = 0; change < 31; change++) {
    const [coin] = (await wallet.read()).utxos;
    const inputs = [spend(coin!, addressOf(coin!.chain, coin!.index))];
    // The addresses were used in another order than that of their numbers.
    const { script } = addressOf(1, (change * 7) % 31);
    const outputs = [output(script, coin!.valueSat - 100n)];
    chain.accept({ version: 2, lockTime: 0, inputs, outputs });
    // With a block for each payment, the heights show in which order the addresses were used.
    chain.mine();
  }
  chain.mine(7);
  await wallet.read();

  // Only setTimeout is simulated. nextTurn relies on setImmediate and still lets pending promises
  // run.
  mock.timers.enable({ apis: ["setTimeout"] });
  t.after(() => mock.timers.reset());
  /** Returns the result, and how many addresses were asked about in each batch. */
  const checkQuiet = async () => {
    let result: boolean | undefined;
    const batches: number[] = [];
    wallet.countRequests();
    // Waiting for the promise here would never end, because the pauses within it pass only when
    // the loop below moves the clock.
    void wallet.checkQuiet().then((hasNews) => (result = hasNews));
    for (;;) {
      // One turn isn't enough for a chain of promises, so several pass before the result is looked
      // at or the clock is moved.
      for (let turn = 0; turn < 20; turn++) await nextTurn();
      if (result !== undefined) return [result, batches];
      mock.timers.tick(3_000);
      for (let turn = 0; turn < 20; turn++) await nextTurn();
      batches.push(wallet.countRequests().status ?? 0);
    }
  };
  // The address used that many payments before the last one: 0 gives index 24, which holds the
  // coin, and 8 gives index 30.
  const lastUsed = (times: number) => addressOf(1, ((30 - times) * 7) % 31).script;
  // 30 that hold no coin, and 20 of the next account.
  const all = [20, 20, 10];
  // A new session has asked about nothing yet, so the check has to go through all 50 addresses.
  await wallet.reopen();
  await wallet.read();
  assert.deepEqual(await checkQuiet(), [false, all]);
  assert.deepEqual(await checkQuiet(), [false, []], "the server reports any news");

  // The most recently used addresses are asked about first: 8 and 18 payments back are in the
  // first batch of 20, 29 back in the second. The check ends with the batch that has news.
  for (const [times, batches] of [
    [8, [20]],
    [18, [20]],
    [29, [20, 20]],
  ] as const) {
    // Without this, the addresses would still count as watched, and the check would ask nothing.
    wallet.reconnect();
    await wallet.read();
    payTo(lastUsed(times));
    assert.deepEqual(await checkQuiet(), [true, batches]);
    assert.deepEqual(await wallet.read(), await wallet.readPlainly());
  }
  // A server that accepts no subscriptions is asked for the histories, which are no news if they are the same.
  wallet.lies[METHODS.status] = () => {
    throw answeredError("Electrum error: unknown method");
  };
  wallet.reconnect();
  await wallet.read();
  // The three payments above left coins on three of the 30 addresses, which the reading itself now
  // covers. That leaves 27 and the 20 of the next account. The refused requests are what is
  // counted here.
  assert.deepEqual(await checkQuiet(), [false, [20, 20, 7]]);
});

test("finds money on another address type after a reading, which doesn't wait for such addresses", async (t) => {
  const wallet = createWallet();
  await wallet.read();
  await wallet.reopen();
  wallet.countRequests();
  await wallet.read();
  // Twenty addresses are a single search on one chain, so the other address types aren't part of
  // this reading.
  assert.deepEqual(wallet.countRequests(), { status: 20 });

  const { script } = wallet.address(49, 0, 0, 2);
  const outputs = [output(script, 9_000n)];
  wallet.chain.accept({ version: 2, lockTime: 0, inputs: [foreignInput(wallet.chain)], outputs });
  mock.timers.enable({ apis: ["setTimeout"] });
  t.after(() => mock.timers.reset());
  let hasNews: boolean | undefined;
  void wallet.checkQuiet().then((found) => (hasNews = found));
  // The size of the batches doesn't matter here, so the clock simply moves on until there is a
  // result.
  while (hasNews === undefined) {
    mock.timers.tick(3_000);
    await nextTurn();
  }
  assert.equal(hasNews, true);
  // The reading that follows gets real timers again, as nothing would move a simulated clock.
  mock.timers.reset();
  const { utxos } = await wallet.read();
  assert.deepEqual(
    utxos.map(({ purpose, valueSat }) => [purpose, valueSat]),
    [[49, 9_000n]],
  );
});

test("keeps what it knows of an address whose history has become too long for the server", async () => {
  const wallet = createWallet(undefined, [84]);
  const { chain, lies } = wallet;
  const { script } = wallet.address(84, 0, 0, 0);
  const outputs = [output(script, 5_000n)];
  chain.accept({ version: 2, lockTime: 0, inputs: [foreignInput(chain)], outputs });
  chain.mine();
  const before = await wallet.read();
  const refuse = () => {
    throw answeredError("Electrum error: history too large");
  };
  const isLong = (param: string) => param === toScriptHash(script);
  lies[METHODS.history] = (answer, param) => (isLong(param) ? refuse() : answer);
  // A server may report such an address with an empty status, as if it were unused, or with an
  // error. In both cases the request for the history fails, and that is what must keep the coin.
  for (const told of [() => null, refuse]) {
    lies[METHODS.status] = (answer, param) => (isLong(param) ? told() : answer);
    await wallet.reopen();
    wallet.countRequests();
    assert.deepEqual(await wallet.read(), before);
    assert.ok(wallet.isCutShort());
    // The requests were last counted before the first of these two readings, so one refused
    // request has to do for both.
    await wallet.read();
    // An error costs the wallet much of the server's patience.
    assert.ok((wallet.countRequests().history ?? 0) <= 1);
  }
  // A reorganisation can leave an address truly unused.
  delete lies[METHODS.status];
  // Now the history is empty without an error and agrees with the status, so the coin has to go.
  lies[METHODS.history] = (answer, param) => (isLong(param) ? [] : answer);
  lies[METHODS.status] = (answer, param) => (isLong(param) ? null : answer);
  await wallet.reopen();
  assert.deepEqual((await wallet.read()).utxos, []);
  assert.ok(!wallet.isCutShort());
});

test("asks a server only about what changed", async () => {
  const wallet = createWallet(undefined, [84]);
  const { chain } = wallet;
  const pay = (index: number, valueSat = 1_000n) => {
    const { script } = wallet.address(84, 0, 0, index);
    const inputs = [foreignInput(chain)];
    return chain.accept({ version: 2, lockTime: 0, inputs, outputs: [output(script, valueSat)] });
  };
  await wallet.read();
  // 20 addresses to receive on and 20 for change.
  assert.deepEqual(wallet.countRequests(), { status: 40 });

  // The next account is read as well.
  pay(0);
  await wallet.read();
  // The payment to index 0 brings index 20 into the search, and the next account adds 40
  // addresses. The status of index 0 itself was reported by the server and isn't asked for.
  assert.deepEqual(wallet.countRequests(), { status: 41, history: 1, transaction: 1 });

  chain.mine();
  await wallet.read();
  // The new height is in the history. The transaction is known already and isn't fetched again.
  assert.deepEqual(wallet.countRequests(), { history: 1 });
  chain.mine();
  const { utxos, history } = await wallet.read();
  assert.deepEqual(wallet.countRequests(), {}, "a block without a payment of the wallet");
  // The confirmations follow from the height of the chain alone, so they grow without a request.
  assert.equal(history[0]!.confirmations, 2);

  const inputs = [spend(utxos[0]!, wallet.address(84, 0, 0, 0))];
  chain.accept({ version: 2, lockTime: 0, inputs, outputs: [output(randomBytes(22), 900n)] });
  await wallet.read();
  // Only the new transaction is fetched. The one that created the coin is known from before.
  assert.deepEqual(wallet.countRequests(), { history: 1, transaction: 1 });
});

test("counts each coin once while a server shows a payment on only one of its addresses", async () => {
  const wallet = createWallet(undefined, [84]);
  const { chain, lies } = wallet;
  const [one, two] = [wallet.address(84, 0, 0, 0), wallet.address(84, 0, 0, 1)];
  const outputs = [output(one.script, 5_000n)];
  chain.accept({ version: 2, lockTime: 0, inputs: [foreignInput(chain)], outputs });
  chain.mine();
  const [coin] = (await wallet.read()).utxos;
  const inputs = [spend(coin!, one)];
  const payment = { version: 2, lockTime: 0, inputs, outputs: [output(two.script, 4_000n)] };
  const { txid } = chain.accept(payment);

  // If the address that paid is late, its coin still looks unspent there, and only the payment in
  // the other history shows that it is gone. If the address that was paid is late, the new coin
  // appears only among the outputs of the payment.
  for (const late of [one, two]) {
    lies[METHODS.history] = (answer, scriptHash) =>
      (answer as HistoryEntry[]).filter(
        ({ tx_hash }) => tx_hash !== txid || scriptHash !== toScriptHash(late.script),
      );
    // A session that remembers nothing has to work this out from the incomplete histories alone.
    const sync = createWalletSync({ ...wallet.options, txCache: new Map() });
    const { utxos, history } = await sync.read({ tipHeight: chain.height });
    assert.deepEqual(
      utxos.map(({ valueSat }) => valueSat),
      [4_000n],
    );
    // The unconfirmed payment comes first: 4000 received less 5000 spent.
    assert.deepEqual(
      history.map(({ deltaSat }) => deltaSat),
      [-1_000n, 5_000n],
    );
  }
});

test("reads a large transaction again for an address that is found later", async () => {
  const wallet = createWallet(undefined, [84]);
  const { chain } = wallet;
  const payTo = (indexes: number[], others = 0) => {
    const scripts = indexes.map((index) => wallet.address(84, 0, 0, index).script);
    const outputs = scripts.map((script) => output(script, 5_000n));
    for (let i = 0; i < others; i++) outputs.push(output(randomBytes(22), 1_000n));
    chain.accept({ version: 2, lockTime: 0, inputs: [foreignInput(chain)], outputs });
  };
  // Index 45 is beyond the search, which ends at 20 after a payment to index 0. Its output is one
  // of 152 in this transaction.
  payTo([0, 45], 150);
  assert.equal((await wallet.read()).utxos.length, 1);
  // Index 19 extends the search to 39, which takes in 38, and that extends it to 58, which takes
  // in 45. Its coin is in the transaction that was read before.
  payTo([19, 38]);
  const found = await wallet.read();
  assert.equal(found.utxos.length, 4);
  assert.deepEqual(found, await wallet.readPlainly());
});

test("tells coins created by a block from payments", async () => {
  const wallet = createWallet(undefined, [84]);
  const outputs = [output(wallet.address(84, 0, 0, 0).script, 5_000n)];
  wallet.chain.accept({ version: 2, lockTime: 0, inputs: [foreignInput(wallet.chain)], outputs });
  // The block's own transaction pays the wallet's address as well. The amounts differ, so that the
  // two coins can be told apart below.
  wallet.chain.mine(1, [{ ...outputs[0]!, valueSat: 7_000n }]);
  const { utxos } = await wallet.read();
  assert.deepEqual(
    new Map(utxos.map(({ valueSat, isReward }) => [valueSat, isReward])),
    new Map([
      [5_000n, undefined],
      [7_000n, true],
    ]),
  );
});

test("asks for every history when a server accepts no subscriptions", async () => {
  const wallet = createWallet(undefined, [84]);
  wallet.lies[METHODS.status] = () => {
    throw answeredError("Electrum error: unknown method");
  };
  // Only a change address is paid, so the account counts as used because of that chain alone.
  const outputs = [output(wallet.address(84, 0, 1, 3).script, 5_000n)];
  wallet.chain.accept({ version: 2, lockTime: 0, inputs: [foreignInput(wallet.chain)], outputs });
  assert.deepEqual(await wallet.read(), await wallet.readPlainly());
});

test("never takes an impossible reply for a harmless one", async () => {
  const wallet = createWallet(undefined, [84]);
  const { chain, lies } = wallet;
  const scripts = [wallet.address(84, 0, 0, 0).script, wallet.address(84, 0, 1, 0).script];
  const outputs = scripts.map((script) => output(script, 5_000n));
  const inputs = [foreignInput(chain)];
  const { txid } = chain.accept({ version: 2, lockTime: 0, inputs, outputs });
  // These bytes are a valid transaction, so only its id shows that it isn't the one asked for.
  const rival = chain.pay([output(randomBytes(22), 5_000n)], 0n).bytes;

  const cases: [keyof typeof METHODS, unknown, string][] = [
    ["history", {}, "something that is not the history of an address"],
    ["history", [null], "a history entry that is not one"],
    ["history", [{ tx_hash: txid.slice(1) }], "a transaction id that is not one"],
    ["transaction", "00", "a transaction that cannot be read"],
    ["transaction", rival.toString("hex"), "another transaction than the one asked for"],
  ];
  for (const [method, answer, what] of cases) {
    lies[METHODS[method]] = () => answer;
    // Each case gets a new session with an empty cache, so that it can't do without the false
    // answer.
    const sync = createWalletSync({ ...wallet.options, txCache: new Map() });
    await assert.rejects(sync.read({ tipHeight: chain.height }), {
      message: `The server sent ${what}`,
      code: "bad-answer",
    });
    delete lies[METHODS[method]];
  }

  // Both addresses report the transaction, now in capital letters. It must still be listed once,
  // under its id in small letters.
  lies[METHODS.history] = (answer) =>
    (answer as HistoryEntry[]).map((entry) => ({ ...entry, tx_hash: txid.toUpperCase() }));
  assert.deepEqual(
    (await wallet.read()).history.map((item) => item.txid),
    [txid],
  );
});

test("keeps a transaction on a server that lacks its block, but not on one that has the block without it", async () => {
  const { chain, lies, options, address } = createWallet();
  chain.pay([output(address(84, 0, 0, 0).script, 5_000n)], 0n);
  chain.mine();
  // A server may be up to 6 blocks behind and still be excused for not knowing the transaction,
  // but not 7.
  for (const [blocksBehind, rows] of [
    [1, 1],
    [6, 1],
    [0, 0],
    [7, 0],
  ]) {
    const sync = createWalletSync({ ...options, txCache: new Map() });
    const read = (tipHeight: number) => {
      // Without this, the session would rely on the statuses it has and not notice the changed
      // answers.
      sync.forgetStatuses();
      return sync.read({ tipHeight: () => tipHeight });
    };
    // The first reading gets true answers, so that there is something to keep or to drop.
    await read(chain.height());
    lies[METHODS.status] = () => null;
    lies[METHODS.history] = () => [];
    // The second time shows that a repeated reading neither drops what was kept nor brings back
    // what was dropped.
    for (let time = 0; time < 2; time++) {
      const { history, utxos } = await read(chain.height() - blocksBehind!);
      assert.deepEqual([history.length, utxos.length], [rows, rows], `${blocksBehind} behind`);
      // Without its block, a kept transaction counts as unconfirmed.
      assert.ok(history.every(({ confirmations }) => confirmations === 0));
    }
    // As soon as the server is no longer behind, its empty history counts, even if the transaction
    // was kept until now.
    assert.equal((await read(chain.height())).history.length, 0);
    delete lies[METHODS.status];
    delete lies[METHODS.history];
  }
});

test("stops looking when a server calls every address used", async () => {
  let derived = 0;
  // Any status other than null marks an address as used, so the search would go on for ever: each
  // address extends it by another.
  const request = async (method: string) => (method === METHODS.history ? [] : "some status");
  const scan = scanForRestore({
    reader: createServerReader({ request }, { txCache: new Map(), isWanted: () => true }).server,
    purposes: PURPOSES,
    // Each address gets a script hash of its own, so no answer can be reused, and the counter
    // shows how far the search has got.
    addressAt: () => ({ ...SOME_ADDRESS, scriptHash: String(derived++) }),
  });
  await assert.rejects(scan, { code: "bad-answer" });
  // The scan has failed by now, and whatever is still derived after this comes from searches that
  // were running beside it.
  const atEnd = derived;
  await new Promise((resolve) => setTimeout(resolve, 50));
  assert.ok(derived - atEnd < 5_000, "the other accounts are left alone, too");
});
