/*
 * Checks the runs with which other parts of the wallet sign contract calls: runSigner ties a run
 * to the active account, signAndSendCall signs and broadcasts within it, and end releases the
 * account. The tests follow a call from its fee checks through the broadcast to its row in the
 * history, and look at what is left behind when it is refused. While a run is open, the account
 * can't be switched, and a run that has ended or whose session was closed must not sign again. The
 * node and its two endpoints are shared, so the tests change endpoint behaviour through objects
 * that are emptied after each test.
 */
import {
  ETHER,
  ethereum,
  newFile,
  newPayee,
  openFunded,
  openWallet,
  PASSWORD,
  until,
  USDT,
} from "./support.js";
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import {
  close,
  getHistory,
  prepareSend,
  runSigner,
  send,
  setActiveAccount,
} from "../../../../app/main/ethereum/engine/index.js";
import { requireSession } from "../../../../app/main/ethereum/session.js";
import { erc20TransferData } from "../../../../app/main/ethereum/tokens/erc20.js";
import { letDriveSleep } from "../../../support/sleeping-drive.js";
import { temporaryFolder } from "../../../support/temporary-folder.js";

const GWEI = 10n ** 9n;
/**
 * The transaction goes to the token contract, and the payee appears just in the encoded data. The
 * amount is in the token's smallest units, so the default of 5n isn't five whole tokens.
 */
const callTo = (payee: string, amount = 5n) => ({
  to: USDT.address,
  data: erc20TransferData(payee, amount),
  gasLimit: 100_000n,
  label: "Bridge deposit",
});

test("a run signs its calls from one account, and the history knows what they were for", async () => {
  const { address, addresses } = await openFunded({ usdt: 100n, accounts: 2 });
  const signer = runSigner("a bridge deposit");
  // Two runs may be open for the same account at once, and each holds it on its own.
  const other = runSigner("another deposit");
  assert.equal(signer.address, address);
  // This preview is made before the run's first call, which then takes nonce 0. Sending the
  // preview afterwards has to fail, since it was planned for a state that is gone.
  const preview = await prepareSend({ toAddress: newPayee(), amountAtomic: String(ETHER / 2n) });
  const payee = newPayee();
  const { hash, nonce, broadcastUnconfirmed } = await signer.signAndSendCall(callTo(payee));
  assert.deepEqual([nonce, broadcastUnconfirmed], [0, undefined]);
  await assert.rejects(send({ planId: preview.planId }), /preview has expired/);
  // The second transfer brings the payee from 5 to 10 units, and its different label lets the
  // history row of the first be told apart.
  await signer.signAndSendCall({ ...callTo(payee), label: "Second" });
  await ethereum.mine();
  assert.equal(await ethereum.balanceOf(payee, USDT.address), 10n);
  const { rows } = await getHistory();
  const row = rows.find((entry) => entry.hash === hash);
  assert.deepEqual([row?.kind, row?.label], ["call", "Bridge deposit"]);

  const refusal = (reason: string) => ({
    message: `Can't switch accounts while ${reason} is in progress.`,
  });
  assert.throws(() => setActiveAccount(1), refusal("a bridge deposit"));
  signer.end();
  // Ending twice must release no more than the run's own hold. If the second call counted as well,
  // the hold of the other run would be gone and the switch below would succeed.
  signer.end();
  assert.throws(() => setActiveAccount(1), refusal("another deposit"));
  other.end();
  assert.equal(setActiveAccount(1).address, addresses[1]);
  // Account 1 is active by now, and the ended run must not sign from it or from its old account.
  await assert.rejects(signer.signAndSendCall(callTo(payee)), /Nothing more was signed/);
});

test(
  "a call waits until the wallet's drive is awake",
  { skip: process.platform === "win32" && "needs a named pipe" },
  async () => {
    const file = path.join(temporaryFolder(), "savings.ethw");
    const { address } = ethereum.createWallet(file, PASSWORD);
    await ethereum.fund(address, ETHER);
    await ethereum.mine();
    openWallet(file);
    const signer = runSigner();
    // The wallet has to be open before the file stops answering, because opening it reads the file
    // too.
    letDriveSleep(file);
    // The account has ether but was given no tokens, so the transfer is of zero units, which needs
    // no balance.
    const { broadcastUnconfirmed } = await signer.signAndSendCall(callTo(newPayee(), 0n));
    assert.ok(!broadcastUnconfirmed);
  },
);

test("the tokens that a call takes are in the history, whichever source its row is from", async () => {
  await openFunded({ usdt: 100n });
  const signer = runSigner();
  // Tells the engine what the encoded call will take. Of 100 units 5 are then reserved, which
  // leaves 95, so a payment of 96 is refused while one of 95 would still fit.
  const spends = { ...USDT, amountAtomic: 5n };
  const { hash } = await signer.signAndSendCall({ ...callTo(newPayee()), spends });
  const tooMuch = { toAddress: newPayee(), amountAtomic: "96", tokenAddress: USDT.address };
  await assert.rejects(prepareSend(tooMuch), /is reserved by a pending transaction/);

  const { answers } = ethereum.services.behaviour;
  // Reduces the rows of this call to one string each. Comparing the whole list also catches a call
  // that is listed twice, once from each source. The assertions inside run for every matching row:
  // a fee is present exactly when the call is confirmed.
  const read = async () => {
    const { rows } = await getHistory();
    return rows
      .filter((row) => row.hash === hash)
      .map(({ kind, label, status, amountAtomic, symbol, decimals, contractAddress, feeWei }) => {
        assert.equal(contractAddress, USDT.address.toLowerCase());
        assert.equal(Boolean(feeWei), status === "confirmed");
        return [kind, label, status, amountAtomic, symbol, decimals].join(" ");
      });
  };
  const shown = (status: string) => [`call Bridge deposit ${status} 5 USDT 6`];
  // With both indexer routes failing, the row can come just from the wallet's own records and the
  // chain. The routes then return one by one, and the row must stay the same at each step.
  answers["/eth/txs"] = answers["/eth/token-txs"] = 503;
  assert.deepEqual(await read(), shown("pending"));
  await ethereum.mine();
  assert.deepEqual(await read(), shown("confirmed"), "from the chain");
  delete answers["/eth/txs"];
  assert.deepEqual(await read(), shown("confirmed"), "from the chain and the indexer");
  delete answers["/eth/token-txs"];
  assert.deepEqual(await read(), shown("confirmed"), "from the indexer");
});

test("a run signs nothing in a later session, nor once it has ended", async () => {
  const { file } = await openFunded({ usdt: 100n });
  const signer = runSigner("a bridge deposit");
  const ended = {
    message:
      "The wallet was locked or switched while a bridge deposit was in progress. Nothing more was signed.",
  };
  const received = () => ethereum.endpoints.reduce((sum, one) => sum + one.received.length, 0);
  const before = received();
  const [endpoint, second] = ethereum.endpoints;
  // Ends the run while the engine waits for the answer to its eth_call, then passes the true
  // result on. The run was valid when the call began, so this proves that it is checked again
  // before signing.
  const end = (result: unknown) => {
    signer.end();
    return result;
  };
  // Both endpoints do this, so it doesn't matter which one the engine asks.
  endpoint!.behaviour.lies = second!.behaviour.lies = { eth_call: end };
  await assert.rejects(signer.signAndSendCall(callTo(newPayee())), ended);

  const next = runSigner("a bridge deposit");
  // Opening the same file again starts a new session. The run belongs to the old one and stays
  // refused, though wallet and account are the same.
  close();
  openWallet(file);
  await assert.rejects(next.signAndSendCall(callTo(newPayee())), ended);
  assert.equal(received(), before);

  openWallet(file, { authorize: undefined });
  assert.throws(() => runSigner(), /opened without a check on whether it may sign/);
  const noGrant = () => {
    throw new Error("authorization_required");
  };
  // Here the check itself throws. Its error must reach the caller, and the refused run must leave
  // no hold, or the account could never be switched.
  openWallet(file, { authorize: noGrant });
  assert.throws(() => runSigner(), { message: "authorization_required" });
  assert.equal(requireSession().accountHolds.size, 0);
});

test("a call costs at most twice what was shown, and an unusual fee needs a confirmation", async () => {
  await openFunded({ usdt: 100n, wei: 10n * ETHER });
  const signer = runSigner("a bridge deposit");
  const { maxFeePerGas } = await prepareSend({ toAddress: newPayee(), amountAtomic: "1" });
  // Half of the highest possible cost, so twice this value is exactly the limit. At 2 gwei per gas
  // the call costs up to 200,000 gwei and 100,000 gwei is shown; one wei less puts the cost above
  // the limit.
  const shownMaxCostWei = (100_000n * BigInt(maxFeePerGas)) / 2n;
  await assert.rejects(
    signer.signAndSendCall({ ...callTo(newPayee()), shownMaxCostWei: shownMaxCostWei - 1n }),
    {
      code: "fee-above-shown",
      message: /^Bridge deposit: the network fee is now up to 0\.\d+ ETH/,
    },
  );
  // Nonce 0 shows that the refused attempt before it used none up.
  assert.equal((await signer.signAndSendCall({ ...callTo(newPayee()), shownMaxCostWei })).nonce, 0);
  // Otherwise the next call would have to wait for it.
  await ethereum.mine();

  // Above 300 gwei per gas and 0.02 ether altogether.
  for (const { behaviour } of ethereum.endpoints) {
    // At 100,000 gas, anything above 300 gwei per gas comes to more than 0.03 ether, so both
    // limits are passed at once.
    const dear = () => ({
      baseFeePerGas: [`0x${(200n * GWEI).toString(16)}`],
      reward: [["0x1", "0x1", "0x1"]],
    });
    behaviour.lies = { eth_feeHistory: dear };
  }
  const call = callTo(newPayee());
  // Builds a check for assert.rejects, which counts a validation function as passed only if it
  // returns true. The order of the codes matters too.
  const isAbout =
    (codes: string[]) => (error: { code: string; feeReasons: { code: string }[] }) => {
      assert.equal(error.code, "fee-not-acknowledged");
      assert.deepEqual(
        error.feeReasons.map(({ code }) => code),
        codes,
      );
      return true;
    };
  const all = isAbout(["fee-total-high", "fee-per-gas-high"]);
  await assert.rejects(signer.signAndSendCall(call), all);
  // A shown cost of one ether covers the total, so that reason disappears. The price per gas is
  // still unusual and needs its own confirmation.
  const shown = { ...call, shownMaxCostWei: ETHER };
  await assert.rejects(signer.signAndSendCall(shown), isAbout(["fee-per-gas-high"]));
  assert.equal((await signer.signAndSendCall({ ...call, feeAcknowledged: true })).nonce, 1);
});

test("a call that every endpoint refuses leaves nothing behind", async () => {
  await openFunded({ usdt: 100n });
  const signer = runSigner();
  await signer.signAndSendCall(callTo(newPayee()));
  await ethereum.mine();
  const { payload } = requireSession();
  const { callLabels } = payload;
  const records = payload.pendingTxs.length;
  for (const { behaviour } of ethereum.endpoints) {
    // Just the broadcast fails, so the call gets through all preparation and has already been
    // recorded or labelled, if it ever is, when the refusal arrives.
    behaviour.failing = {
      eth_sendRawTransaction: { error: "insufficient funds for gas * price + value" },
    };
  }
  await assert.rejects(signer.signAndSendCall(callTo(newPayee())), /enough ether/);
  assert.deepEqual(payload.callLabels, callLabels);
  assert.equal(payload.pendingTxs.length, records);
});

test("only wallets of the main network call its contracts", async () => {
  const { file } = ethereum.createWallet(newFile(), PASSWORD);
  openWallet(file);
  await until(({ status }) => status === "running");
  // Changes the network on the running session in place, after the wallet has started as a mainnet
  // one.
  Object.assign(requireSession(), { network: "sepolia" });
  await assert.rejects(runSigner().signAndSendCall(callTo(newPayee())), {
    message:
      "Contract calls can only be signed from an Ethereum mainnet wallet — this wallet is on sepolia",
  });
});
