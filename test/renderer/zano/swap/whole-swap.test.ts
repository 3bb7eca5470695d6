/*
 * Runs whole swaps from offer to settled balance, with a wallet, a simulated network and a local
 * swap server. The global zano object forwards the renderer's calls as requests, and fetch is
 * replaced by the server's own. Each swap passes through requestOffer, checkSwapOffer,
 * buildIonicSwapProposal and submitSwapProposal in that order. The steps share one wallet, so
 * every expected balance builds on the swaps before it.
 */
import { prepareZanoPage } from "../../../support/zano-page.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { setTimeout as sleep } from "node:timers/promises";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import { SEND_OUTCOME_UNKNOWN_TEXT } from "../../../../app/renderer/lib/send/send-outcome.js";
import { setSessionPassword } from "../../../../app/renderer/zano/state.js";
import { mapSwapError } from "../../../../app/renderer/zano/swap/failures.js";
import {
  checkSwapOffer,
  NOT_CHECKED_TEXT,
  requestOffer,
} from "../../../../app/renderer/zano/swap/offer.js";
import {
  buildIonicSwapProposal,
  submitSwapProposal,
} from "../../../../app/renderer/zano/swap/proposal.js";
import { listNewAssets, walletRpc } from "../../../../app/renderer/zano/wallet/calls.js";
import { startIonicSwapServer } from "../../../../peers/ionic-swap-server/index.js";
import { request } from "../../../support/request.js";

/**
 * Amounts are bigint atomic units: 12 decimals for ZANO, 4 for qUSD. The fee is 0.01 ZANO.
 */
const ZANO = 10n ** 12n;
const FEE = ZANO / 100n;
const QUSD = 10n ** 4n;

Object.assign(globalThis, {
  zano: {
    simplewalletState: () => request("simplewallet:state"),
    walletCheckNode: () => request("wallet:checkNode"),
    walletRpc: (call) => request("wallet:rpc", call),
    swapRequestOffer: (asked) => request("swap:requestOffer", asked),
    swapAcceptOffer: (acceptance) => request("swap:acceptOffer", acceptance),
    swapBotAddress: () => request("swap:botAddress"),
  } satisfies Partial<typeof zano>,
});

interface Balances {
  balances: { asset_info: { asset_id: string }; total: number | string }[];
}

test("a swap moves exactly the agreed amounts, and one with a lost answer is still found", async (t) => {
  const { wallet, network, confirm } = await prepareZanoPage(t);
  const server = await startIonicSwapServer({
    assets: [
      { ticker: "qUSD", id: QUSD_ASSET_ID, decimals: 4, price: 1 },
      { ticker: "ZANO", id: ZANO_ASSET_ID, decimals: 12, price: 10 },
    ],
    completeSwap: (proposal) => network.completeSwap(proposal),
  });
  t.after(() => server.stop());
  t.mock.method(globalThis, "fetch", server.fetch);

  /** Waits until the wallet has exactly these balances, all of them confirmed. */
  async function untilItHas(zano: bigint, qusd: bigint): Promise<void> {
    network.mine(11);
    const expected = [String(qusd), String(zano)];
    for (let seen: string[] = []; String(seen) !== String(expected); await sleep(20)) {
      const { result } = await walletRpc<Balances>("getbalance");
      const totalOf = (id: string) =>
        String(result?.balances.find(({ asset_info }) => asset_info.asset_id === id)?.total ?? 0);
      seen = [totalOf(QUSD_ASSET_ID), totalOf(ZANO_ASSET_ID)];
    }
  }

  // Returns the terms with their proposal as a tuple that can be spread straight into
  // submitSwapProposal.
  async function sign(sendAmount: string) {
    const pair = { userSendAsset: "ZANO", userReceiveAsset: "qUSD" };
    const offer = await requestOffer({ ...pair, userSendAmount: sendAmount });
    const assets = { sendAssetId: ZANO_ASSET_ID, receiveAssetId: QUSD_ASSET_ID };
    const terms = checkSwapOffer({ offer, ...assets, sendAmount });
    return [terms, await buildIonicSwapProposal(terms, await zano.swapBotAddress())] as const;
  }

  // Three coins of 10,001 ZANO make 30,003 in all, and any one of them covers the large swap with
  // its fee.
  for (let coin = 0; coin < 3; coin++) network.fund(wallet.address, 10_001n * ZANO);
  network.mine(11);
  await request("simplewallet:start", wallet);
  setSessionPassword(wallet.password);
  await listNewAssets([QUSD_ASSET_ID]);
  await untilItHas(30_003n * ZANO, 0n);

  // Until confirm() has run, the wallet refuses to sign, and the refusal must reach the user as a
  // wallet error.
  await assert.rejects(sign("1"), (error) =>
    mapSwapError(error, { stage: "sign" }).startsWith("Wallet error: authorization_required"),
  );
  await confirm();

  // More digits than a number can hold.
  const [terms, proposal] = await sign("10000.000000000001");
  // At a price of 10 the exact result is 100000.00000000001 qUSD; four decimals leave 100000.
  assert.deepEqual([terms.send.amount, terms.receive.amount], ["10000.000000000001", "100000"]);
  const sent = await submitSwapProposal(terms, proposal);
  assert.equal(sent.outcome, "sent");
  // 30,003 less 10,000.000000000001 and the 0.01 fee; the lone 1n is that last atomic unit.
  await untilItHas(20_003n * ZANO - 1n - FEE, 100_000n * QUSD);

  // The proposal has already been carried out, so offering it again is refused and no balance
  // changes.
  const again = await submitSwapProposal(terms, proposal);
  assert.deepEqual(
    [again.outcome, "message" in again && again.message],
    ["refused", "The swap server refused this swap, so nothing was swapped. Please try again."],
  );
  // Equal fields aren't enough: both submitting and building want the object that checkSwapOffer
  // returned.
  const copied = await submitSwapProposal({ ...terms }, proposal);
  assert.equal(copied.outcome, "refused");
  await assert.rejects(buildIonicSwapProposal({ ...terms }, await zano.swapBotAddress()), {
    message: NOT_CHECKED_TEXT,
  });

  // A 403 is a clear refusal. After a 500, or a 200 that says just "OK", the swap may have
  // happened, so the outcome has to be unknown and not an invitation to pay again.
  const answers = [
    [{ status: 403, message: "Busy" }, "refused", /^No available inputs in server wallet/],
    [{ status: 200, message: "OK" }, "unknown", /^The wallet did not confirm this payment/],
    [{ status: 500, message: "Oops" }, "unknown", /^The wallet did not confirm this payment/],
  ] as const;
  for (const [says, outcome, message] of answers) {
    server.behaviour.says = says;
    const result = await submitSwapProposal(terms, proposal);
    assert.equal(result.outcome, outcome);
    assert.match("message" in result ? result.message : "", message);
  }
  // The override has to go before the next swap, which needs the server's normal answers.
  delete server.behaviour.says;

  // The server carries out the swap but the connection breaks before its answer arrives. The
  // outcome stays unknown, while the balances below prove that 1 ZANO became 10 qUSD and a second
  // fee was paid.
  server.behaviour.losesAcceptance = "resets";
  const lost = await submitSwapProposal(...(await sign("1")));
  assert.deepEqual(
    [lost.outcome, "message" in lost && lost.message],
    ["unknown", SEND_OUTCOME_UNKNOWN_TEXT],
  );
  await untilItHas(20_002n * ZANO - 1n - 2n * FEE, 100_010n * QUSD);
});
