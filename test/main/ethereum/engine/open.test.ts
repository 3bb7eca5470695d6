/*
 * Opens, closes and restores wallets on a local node and follows the published state: balances,
 * token list, accounts, endpoint and errors. One wallet is open at a time, held in a shared
 * session that the engine functions work on, so tests reach it through the engine or take the
 * session itself before closing. Opening returns at once while endpoints, balances and further
 * accounts are looked up in the background, which is why most tests wait for a certain state with
 * until. Several tests make the endpoints slow or unreachable to tell stored values from fresh
 * ones.
 */
import {
  DAI,
  endpointPair,
  ETHER,
  ethereum,
  newFile,
  newPayee,
  openWallet,
  PASSWORD,
  until,
  USDT,
} from "./support.js";
import assert from "node:assert/strict";
import { copyFileSync, readFileSync } from "node:fs";
import { test } from "node:test";
import type { EthereumState, EthereumToken } from "../../../../app/contract/records/ethereum.js";
import {
  addAccount,
  close,
  createWalletFile,
  engine,
  getAccounts,
  getEthereumState,
  getReceiveAddress,
  getSeedForDisplay,
  readTokenBalance,
  refreshBalances,
  renameAccount,
  restoreWalletFile,
  setActiveAccount,
} from "../../../../app/main/ethereum/engine/index.js";
import { publishTokenList } from "../../../../app/main/ethereum/engine/refresh.js";
import { requireSession } from "../../../../app/main/ethereum/session.js";
import { loadWallet, saveWallet } from "../../../../app/main/ethereum/store.js";
import type { DesktopWindow } from "../../../../app/shell/index.js";

test("an open wallet shows the balances of its accounts, and the next unlock shows them at once", async () => {
  const { file, addresses } = ethereum.createWallet(newFile(), PASSWORD, { accounts: 3 });
  await ethereum.fund(addresses[0]!, 3n * ETHER);
  await ethereum.fund(addresses[2]!, 2n * ETHER);
  await ethereum.fund(addresses[0]!, 2_500_000n, USDT.address);
  await ethereum.fund(addresses[1]!, 5n, USDT.address);
  await ethereum.mine();

  const opened = openWallet(file);
  assert.deepEqual([opened.network, opened.address], ["mainnet", addresses[0]]);
  // Waits for every account, not just the active one, since the others' balances are compared
  // below.
  const { balance, blockNumber, endpoint } = await until(
    ({ status, accounts }) => status === "running" && accounts.every((one) => one.balanceWei),
  );
  const amounts = (state: EthereumState["balance"]) => [
    state!.wei,
    ...state!.tokens.map(({ symbol, balanceAtomic }) => [symbol, balanceAtomic]),
  ];
  const expected = [String(3n * ETHER), ["USDT", "2500000"], ["DAI", "0"]];
  assert.deepEqual(amounts(balance), expected);
  assert.equal(blockNumber, Number(await ethereum.rpc("eth_blockNumber")));
  assert.ok(ethereum.endpoints.some(({ url }) => url === `http://${endpoint}`));
  const balances = () => getAccounts().accounts.map(({ balanceWei }) => balanceWei);
  const all = [String(3n * ETHER), "0", String(2n * ETHER)];
  assert.deepEqual(balances(), all);
  const holders = () => getAccounts().accounts.map(({ holdsTokens }) => holdsTokens);
  // The third account has ether but no tokens, so it isn't a holder.
  assert.deepEqual(holders(), [true, true, false]);
  const owner = addresses[0]!;
  assert.equal(await readTokenBalance({ tokenAddress: USDT.address, owner }), 2_500_000n);
  // The owner's address is an ordinary account without a contract, so the call brings back nothing
  // that could be read as a balance.
  await assert.rejects(readTokenBalance({ tokenAddress: owner, owner }), {
    message: "The token contract did not answer with a balance",
  });

  close();
  assert.deepEqual([getEthereumState().status, getEthereumState().balance], ["stopped", null]);
  // From here on no endpoint can answer, so whatever the reopened wallet shows must come from its
  // file.
  for (const { behaviour } of ethereum.endpoints) behaviour.fails = "resets";
  openWallet(file);
  assert.deepEqual(amounts(getEthereumState().balance), expected);
  assert.deepEqual(balances(), all);
  assert.deepEqual(holders(), [true, true, false]);
  assert.equal(getEthereumState().status, "connecting");
  const { lastError } = await until((state) => state.lastError);
  assert.match(lastError!, /^No Ethereum RPC endpoint is reachable/);
});

test("reads many tokens of many accounts with two contract calls, and downloads no block", async () => {
  const tokens = Array.from({ length: 50 }, (_, number) => ({
    address: `0x${String(number).padStart(40, "7")}`,
    symbol: `T${number}`,
    name: "Test",
    decimals: 18,
  }));
  await Promise.all(tokens.map((token) => ethereum.addToken(token)));
  const wallet = ethereum.createWallet(newFile(), PASSWORD, { accounts: 10 });
  await ethereum.fund(wallet.address, 7n, tokens[49]!.address);
  await ethereum.mine();
  openWallet(wallet.file, { tokensFor: () => tokens });
  await until(({ accounts, balance }) => balance && accounts.every((one) => one.balanceWei));
  // The account search makes calls of its own. Waiting for it to start and then to end keeps them
  // out of the count.
  await until(({ discoveringAccounts }) => discoveringAccounts);
  await until(({ discoveringAccounts }) => !discoveringAccounts);
  const asked = () =>
    ["eth_call", "eth_getBlockByNumber"].map((method) =>
      ethereum.endpoints.reduce((sum, { requests }) => sum + (requests[method] ?? 0), 0),
    ) as [number, number];
  const [callsBefore, blocksBefore] = asked();
  const balance = await refreshBalances();
  assert.equal(balance!.tokens.length, 50);
  assert.equal(balance!.tokens.at(-1)!.balanceAtomic, "7");
  // Ten accounts with 50 tokens make 500 token balances, which still have to fit into two calls
  // after one call per endpoint is taken off.
  const [calls, blocks] = asked();
  // Each endpoint also says how old its newest block is.
  assert.equal(calls - callsBefore - ethereum.endpoints.length, 2);
  assert.equal(blocks - blocksBefore, 0);
});

test("switching accounts during a refresh shows nothing of the old one", async () => {
  const { file, addresses } = ethereum.createWallet(newFile(), PASSWORD, { accounts: 2 });
  await ethereum.fund(addresses[0]!, 3n * ETHER);
  await ethereum.fund(addresses[1]!, 5n * ETHER);
  await ethereum.mine();
  openWallet(file);
  await until(({ refreshing, status }) => status === "running" && !refreshing);

  // Slow answers keep the refresh of the first account under way while the switch happens.
  for (const { behaviour } of ethereum.endpoints) behaviour.answerAfterMs = 100;
  const refreshed = refreshBalances();
  assert.deepEqual(setActiveAccount(1), { address: addresses[1], index: 1 });
  const shown = () => getEthereumState().balance?.wei;
  assert.notEqual(shown(), String(3n * ETHER));
  await refreshed;
  // The old refresh has now finished, and its late result must not appear under the new account.
  assert.notEqual(shown(), String(3n * ETHER));
  const { balance, address } = await until((state) => !state.refreshing && state.balance);
  assert.deepEqual([balance!.wei, address], [String(5n * ETHER), addresses[1]]);
  assert.equal(getReceiveAddress().path, "m/44'/60'/0'/0/1");
  close();
  // The choice of account is kept in the wallet file, so it survives closing.
  assert.equal(openWallet(file).address, addresses[1]);
});

test("a wallet that can't be opened leaves the open one as it is", async () => {
  const wrong = { message: "Wrong password (or corrupt wallet file)" };
  const { file } = ethereum.createWallet(newFile(), PASSWORD);
  assert.throws(() => openWallet(file, { password: "wrong" }), wrong);
  // No wallet is open yet, so the error is shown in the state. Once one is open, the same mistake
  // must leave the state alone.
  assert.deepEqual(
    [getEthereumState().status, getEthereumState().lastError],
    ["stopped", wrong.message],
  );

  openWallet(file);
  // Waits until the refresh is over, as the state would otherwise change by itself and the
  // comparison at the end would fail.
  const before = await until(({ balance, refreshing }) => balance && !refreshing);
  const pushed: EthereumState[] = [];
  const window = {
    isDestroyed: () => false,
    send: (_: string, state: EthereumState) => void pushed.push(state),
  };
  engine.init(window as unknown as DesktopWindow);
  assert.throws(() => openWallet(file, { password: "wrong" }), wrong);
  assert.throws(() => openWallet(file, { endpointsFor: () => [] }), {
    message: "No Ethereum RPC endpoints configured for mainnet",
  });
  const payload = loadWallet(file, PASSWORD);
  const damaged = newFile();
  saveWallet(damaged, { ...payload, mnemonic: "no such phrase" }, PASSWORD);
  assert.throws(() => openWallet(damaged), /^Error: Expected 12–24 words, got 3/);
  // The cast gets an unknown network past the compiler, as a damaged file could contain one.
  saveWallet(damaged, { ...payload, network: "ropsten" as "sepolia" }, PASSWORD);
  assert.throws(() => openWallet(damaged), { message: "Unknown Ethereum network: ropsten" });
  assert.deepEqual(getEthereumState(), before);
  assert.deepEqual(pushed, []);
  assert.equal(getSeedForDisplay().mnemonic, payload.mnemonic);
});

test("a wallet that is closed while it looks for an endpoint leaves nothing open", async () => {
  for (const { behaviour } of ethereum.endpoints) behaviour.answerAfterMs = 100;
  const { file } = ethereum.createWallet(newFile(), PASSWORD);
  let renew = () => {};
  // Keeps the resolver, so the search for endpoints stays open until the test ends it after the
  // wallet was closed.
  openWallet(file, { renewEndpoints: () => new Promise<void>((resolve) => (renew = resolve)) });
  // Has to be taken before closing, since requireSession throws afterwards, and its contents are
  // checked for leftover secrets below.
  const session = requireSession();
  close();
  const stopped = getEthereumState();
  const saved = readFileSync(file);
  renew();
  // Longer than the endpoints' delay of 100 ms, so any late work would have shown its effect by
  // now.
  await new Promise((resolve) => setTimeout(resolve, 400));
  assert.deepEqual(getEthereumState(), stopped);
  assert.deepEqual(readFileSync(file), saved);
  const { payload, wallet, fileKey } = session;
  // Closing must clear the phrase, the file key and every byte of the private key in the session
  // object, even if something still refers to it.
  assert.deepEqual([payload.mnemonic, fileKey.secret], ["", null]);
  assert.ok(wallet.privateKey.every((byte) => byte === 0));
  assert.throws(() => getReceiveAddress(), { message: "No Ethereum wallet is open" });
  assert.deepEqual(close(), { ok: true });
});

test("an open wallet adopts newer endpoints", async () => {
  const { file } = ethereum.createWallet(newFile(), PASSWORD);
  const [old, newer] = endpointPair;
  old.behaviour.fails = { status: 401 };
  let list = [old.url];
  openWallet(file, {
    endpointsFor: () => list,
    // Waits for the first error before it swaps the list, so the wallet has really failed with the
    // old endpoint when the newer one arrives.
    renewEndpoints: async () => {
      await until(({ lastError }) => lastError);
      list = [newer.url];
    },
  });
  const { endpoint, lastError } = await until(({ status }) => status === "running");
  assert.deepEqual([`http://${endpoint}`, lastError], [newer.url, null]);
});

test("shows the balance although the paid endpoint's quota is used up", async () => {
  const { file } = ethereum.createWallet(newFile(), PASSWORD);
  const [paid, spare] = endpointPair;
  // Both a demand for payment and a rate limit have to lead to the spare endpoint.
  for (const status of [402, 429]) {
    paid.behaviour.fails = { status };
    openWallet(file, { endpointsFor: () => [paid.url], sparesFor: () => [spare.url] });
    const { endpoint } = await until(({ status: phase }) => phase === "running");
    assert.equal(`http://${endpoint}`, spare.url);
  }
});

test("an unlocked wallet finds the accounts that it was used with elsewhere, each with its balance", async () => {
  const made = createWalletFile({ walletFile: newFile(), password: PASSWORD, words: 24 });
  const olderCopy = newFile();
  // Copied before accounts are added, so this file knows only the first one and has to find the
  // rest, just like a wallet restored from its phrase.
  copyFileSync(made.walletFile, olderCopy);
  openWallet(made.walletFile);
  const accounts = ["Rent", "Shop", "Spent", "Unlisted", "Never used"].map((name) =>
    addAccount(name),
  );
  const { mnemonic } = getSeedForDisplay();
  close();
  const [rent, shop, spent, unlisted] = accounts.map(({ address }) => address);
  const token = { address: newPayee(), symbol: "ODD", name: "Odd", decimals: 18 };
  await ethereum.addToken(token);
  await ethereum.fund(rent!, 3n * ETHER);
  await ethereum.fund(shop!, 5n, USDT.address);
  await ethereum.fund(spent!, ETHER);
  await ethereum.fund(unlisted!, 7n, token.address);
  await ethereum.mine();
  // A nonce of 1 and no balance leave the number of sent transactions as the sign that this
  // account was used.
  await ethereum.rpc("anvil_setNonce", spent!, "0x1");
  await ethereum.rpc("anvil_setBalance", spent!, "0x0");

  const restored = restoreWalletFile({ walletFile: newFile(), password: PASSWORD, mnemonic });
  for (const file of [olderCopy, restored.walletFile]) {
    openWallet(file);
    renameAccount(0, "Main");
    const { accounts: found } = await until((state) => {
      // Checked on every state along the way: once the active balance is known, no found account
      // may appear without its own.
      assert.ok(!state.balance || state.accounts.slice(1).every(({ balanceWei }) => balanceWei));
      // The main account plus four used ones. The sixth was never used, so it isn't found.
      return state.accounts.length === 5;
    });
    assert.deepEqual(
      found.map(({ label, balanceWei }) => [label, balanceWei]),
      [
        ["Main", "0"],
        ["Account 2", String(3n * ETHER)],
        ["Account 3", "0"],
        ["Account 4", "0"],
        ["Account 5", "0"],
      ],
    );
    await until(({ discoveringAccounts }) => !discoveringAccounts);
    renameAccount(1, "Rent");
    close();
    const labels = openWallet(file).accounts.map(({ label }) => label);
    assert.deepEqual(labels.slice(0, 3), ["Main", "Rent", "Account 3"]);
  }
});

test("a change of the token list shows at once, with unknown balances instead of zeros", async () => {
  // The wallet reads this variable through tokensFor, so assigning a new list is enough to change
  // what it sees.
  let tokens: EthereumToken[] = [USDT];
  const { file } = ethereum.createWallet(newFile(), PASSWORD);
  openWallet(file, { tokensFor: () => tokens });
  await until(({ balance }) => balance?.tokens.length === 1);
  const shown = () =>
    getEthereumState().balance!.tokens.map(({ symbol, hidden, balanceAtomic }) => [
      symbol,
      hidden ?? false,
      balanceAtomic,
    ]);
  // With no endpoint reachable, the balance of the added token stays unknown. It must be null, as
  // "0" would claim something that nobody has read.
  for (const { behaviour } of ethereum.endpoints) behaviour.fails = "resets";
  tokens = [DAI, { ...USDT, hidden: true }];
  publishTokenList();
  const expected = [
    ["DAI", false, null],
    ["USDT", true, "0"],
  ];
  assert.deepEqual(shown(), expected);
  await until(({ lastError }) => lastError);
  // The failed refresh must not turn the unknown balance into a zero or lose the known one.
  assert.deepEqual(shown(), expected);
  for (const { behaviour } of ethereum.endpoints) delete behaviour.fails;
  await refreshBalances();
  await until(({ balance }) => balance!.tokens[0]!.balanceAtomic === "0");
});
