// Wallets that meet a dishonest node, which has other blocks than the rest of the network.
import { call, startApplication } from "./support.js";
import assert from "node:assert/strict";
import path from "node:path";
import { after, before, test } from "node:test";
import { estimateHeight } from "../../../../app/contract/monero-blocks.js";
import { moneroIsMissing } from "../../../../peers/monero/index.js";
import type { WalletName } from "../../../../peers/monero/ready-chain.js";
import { request } from "../../../support/request.js";

const skip = moneroIsMissing;
const WAY_OUT = /another node in Settings, .+ choose Rescan wallet in Settings\.$/;
const XMR = 10 ** 12;
let application: Awaited<ReturnType<typeof startApplication>>;
/** The block after which a wallet misses a part of Alice's coins. */
let late: number;
let falseNode: Awaited<ReturnType<typeof application.network.startFalseNode>>;

before(async () => {
  if (skip) return;
  application = await startApplication();
  const { network, alice } = application;
  late = (await network.rpc<{ height: number }>("get_info")).height - 12;
  falseNode = await network.startFalseNode();
  // More than the wallet program takes back by itself.
  await falseNode.mine(130, alice.address);
  await network.mine(110);
  await application.start();
});
after(() => application?.stop());

/** Puts the wallet's node on the false chain, or back. */
function lie(isLying: boolean): void {
  application.network.endpoint.behaviour.servesChainOf = isLying ? falseNode.address : undefined;
}

function addWallet(name: WalletName, filename: string) {
  const { network, alice } = application;
  return network.addWallet(name, path.join(path.dirname(alice.file), filename));
}

async function readBalance(): Promise<number> {
  const accounts = await call<{ total_balance: number }>("get_accounts");
  assert.ok(typeof accounts === "object", accounts as string);
  return accounts.total_balance;
}

async function pay(recipient: string) {
  const destinations = [{ address: recipient, amount: String(XMR) }];
  return call<{ fee: number }>("transfer", { destinations, account_index: 0 });
}

async function rescan(wallet: { file: string; password: string }, restoreHeight = 1) {
  await application.confirm(wallet);
  const answer = await request("monero:rescan", { password: wallet.password, restoreHeight });
  assert.deepEqual(answer, { ok: true, stillRunning: true });
  const reply = await call("refresh");
  assert.equal(typeof reply, "object", String(reply));
}

test("a rescan heals a wallet that has read false blocks and paid on them", { skip }, async () => {
  const { bob, network, open, confirm } = application;
  await open(addWallet("alice", "honest"));
  await call("refresh");
  const honest = await readBalance();
  // How many blocks the honest node has more than the wallet has read.
  for (const lead of [-20, 0, 20]) {
    const wallet = addWallet("alice", `lead ${lead}`);
    lie(true);
    await open(wallet);
    await call("refresh");
    assert.ok((await readBalance()) > honest);
    await confirm(wallet);
    const paid = await pay(bob.address);
    assert.ok(typeof paid === "object", paid as string);

    lie(false);
    await open(wallet);
    const refusal = await call("refresh");
    const { chainProblem } = await request("monero:state");
    // Older programs say nothing while both chains are equally long.
    if (typeof refusal === "string" || lead) {
      assert.match(String(refusal), WAY_OUT);
      assert.equal(chainProblem, refusal);
      await rescan(wallet);
      assert.equal(await readBalance(), honest);
      const state = await request("monero:state");
      const { height } = await network.rpc<{ height: number }>("get_info");
      assert.deepEqual([state.chainProblem, state.walletHeight], [null, height]);
    }
    // The next wallet pays with other coins.
    await falseNode.mine(1, bob.address);
    await network.mine(21);
  }
});

test(
  "a wallet with an open payment can be rescanned whenever its node has other blocks",
  { skip },
  async () => {
    const { bob, network, open, confirm } = application;
    const { behaviour } = network.endpoint;
    const wallet = addWallet("alice", "paying");
    await open(wallet);
    await call("refresh");
    await confirm(wallet);
    // The node takes the payment, but no answer arrives.
    behaviour.payments = { takes: true, then: "resets" };
    behaviour.failing = { "/get_transactions": "resets" };
    const unanswered = await pay(bob.address);
    assert.ok(typeof unanswered === "string" && unanswered.includes("SEND_OUTCOME_UNKNOWN"));
    delete behaviour.payments;
    delete behaviour.failing;

    lie(true);
    assert.match(String(await call("refresh")), WAY_OUT);
    await rescan(wallet);
    lie(false);
    await open(wallet);
    assert.match(String(await call("refresh")), WAY_OUT);
    // Without its first coins, the wallet lists the others at other places.
    await rescan(wallet, late);
    await confirm(wallet);
    // The network refuses this payment if it would spend the coins of the first one.
    await pay(bob.address);
    await network.mine();
    await call("refresh");
    const balance = await readBalance();
    await rescan(wallet, late);
    assert.equal(await readBalance(), balance);
  },
);

test(
  "a new wallet begins at a mined block, even if its node names a later one",
  { skip },
  async (t) => {
    const { behaviour } = application.network.endpoint;
    t.after(() => delete behaviour.claimsHeight);
    const today = estimateHeight(Date.now());
    // A week from now.
    behaviour.claimsHeight = today + 5_040;
    const password = "correct horse";
    const { walletFile } = await request("monero:createWallet", { filename: "new", password });
    await application.confirm({ file: walletFile, password });
    const { restoreHeight } = await request("monero:showKeys");
    const age = today - Number(restoreHeight);
    assert.ok(age > 1_440 && age < 3_600, restoreHeight);
  },
);
