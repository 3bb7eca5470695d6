import {
  endpoint,
  type Endpoint,
  mineAt,
  MINUTE_MS,
  openWallet,
  pay,
  PAYEE,
} from "../scripted-network.js";
import assert from "node:assert/strict";
import path from "node:path";
import { test } from "node:test";
import { publicNotices } from "../../../../app/main/ethereum/pending/notices.js";
import { settleBeforeSigning } from "../../../../app/main/ethereum/engine/earlier-transactions.js";
import { setSession } from "../../../../app/main/ethereum/session.js";

const RAISED = "insufficient funds for gas * price + value";
const UNDERPRICED = "replacement transaction underpriced";

interface Case {
  endpoints: Endpoint[];
  /** "sent" once an endpoint has shown the payment. */
  becomes: "sent" | "still sending" | { fails: RegExp };
  refusal?: string;
  /** How often each endpoint was sent the transaction. */
  given: number[];
}

const firstBroadcasts: Record<string, Case> = {
  "endpoints accept and show": {
    endpoints: [endpoint("takes"), endpoint("takes")],
    becomes: "sent",
    given: [1, 0],
  },
  "endpoints only claim to have": {
    endpoints: [endpoint("claims"), endpoint({ refuses: "already known" })],
    becomes: "still sending",
    given: [4, 3],
  },
  "one endpoint only claims to have and another accepts": {
    endpoints: [endpoint("claims"), endpoint("takes")],
    becomes: "sent",
    given: [2, 1],
  },
  "one endpoint refuses and then claims to have, while another is silent": {
    endpoints: [
      endpoint("silent"),
      endpoint({ refuses: "nonce too low" }, { refuses: "already known" }),
    ],
    becomes: "still sending",
    refusal: "another payment from this account has taken its place",
    given: [4, 4],
  },
  "two nodes refuse for a reason that applies to all": {
    endpoints: [endpoint({ refuses: RAISED }), endpoint({ refuses: RAISED }), endpoint("takes")],
    becomes: {
      fails:
        /^Error: An Ethereum node refused this payment, and nothing was sent\. .*enough ether.* or send less\.$/,
    },
    given: [1, 1, 0],
  },
  "one node refuses for a reason that applies to all": {
    endpoints: [endpoint({ refuses: RAISED }), endpoint("takes")],
    becomes: "sent",
    given: [1, 1],
  },
  "all nodes refuse because of their own settings": {
    endpoints: [endpoint({ refuses: "txpool is full" }), endpoint({ refuses: UNDERPRICED })],
    becomes: {
      fails: /nothing was sent\. Another payment .* higher fee/,
    },
    given: [1, 1],
  },
  "one node refuses because of its own settings": {
    endpoints: [endpoint({ refuses: UNDERPRICED }), endpoint("takes")],
    becomes: "sent",
    given: [1, 1],
  },
  "reaches no endpoint": {
    endpoints: [endpoint("unreachable"), endpoint("unreachable")],
    becomes: { fails: /^Error: No Ethereum RPC endpoint is reachable .*\(last error: .*REFUSED/ },
    given: [1, 1],
  },
  "one endpoint accepts without a reply": {
    endpoints: [endpoint("takes silently"), endpoint({ refuses: RAISED })],
    becomes: "sent",
    given: [1, 1],
  },
};
for (const [name, { endpoints, becomes, refusal, given }] of Object.entries(firstBroadcasts)) {
  test(`a payment that ${name}`, async (t) => {
    const { session, saved, clock } = openWallet(t, endpoints);
    const { hash, report } = pay(session);
    const resendUntil = clock.ms + 30 * MINUTE_MS;
    const [before] = saved();
    assert.ok(before?.broadcastUnconfirmed && before.rawTransaction, "it must be saved at once");

    if (typeof becomes === "object") {
      await assert.rejects(report, becomes.fails);
      assert.deepEqual(saved(), []);
    } else {
      const waiting = { broadcastUnconfirmed: true, resendUntil, ...(refusal && { refusal }) };
      assert.deepEqual(await report, becomes === "sent" ? {} : waiting);
      const [record] = saved();
      assert.equal(record?.hash, hash);
      assert.equal(record.rawTransaction, before.rawTransaction);
      assert.equal(record.broadcastUnconfirmed, becomes === "sent" ? undefined : true);
    }
    assert.deepEqual(
      endpoints.map((each) => each.given),
      given,
    );
  });
}

const NONCE_USED = { refuses: "nonce too low" };
test("a payment whose nonce another transaction has used is refused, though an endpoint is silent", async (t) => {
  const silent = { ...endpoint("silent"), mute: "always" as const };
  const sound = { ...endpoint(NONCE_USED), count: 1 };
  const { session, saved } = openWallet(t, [silent, sound]);
  await assert.rejects(pay(session).report, { code: "nonce-taken" });
  assert.deepEqual(publicNotices(session), [], "the error says it all");
  assert.deepEqual(
    saved().map(({ status }) => status),
    ["replaced"],
  );
  // The user can pay again at once.
  await settleBeforeSigning(session, PAYEE);
  sound.receives = ["takes"];
  assert.deepEqual(await pay(session, { nonce: 1 }).report, {});
});

test("a payment that used its nonce itself isn't called refused while the node that is asked is a moment late", async (t) => {
  const silent = { ...endpoint("silent"), mute: "always" as const };
  const sound = { ...endpoint(NONCE_USED), count: 1 };
  const { session, clock, saved } = openWallet(t, [silent, sound]);
  const signedAt = clock.ms;
  const { hash, report } = pay(session);
  const sleep = async (ms: number) => {
    clock.ms += ms;
    if (clock.ms - signedAt >= 3_000) mineAt(sound, hash);
  };
  Object.assign(session, { sleep });
  assert.deepEqual(await report, {});
  assert.equal(saved()[0]?.status, "confirmed");
});

test("a payment that is given up while the user waits isn't called sent", async (t) => {
  const { session, clock, saved } = openWallet(t, [endpoint("silent", { refuses: UNDERPRICED })]);
  // As if the computer had slept.
  Object.assign(session, { sleep: async () => (clock.ms += 3 * MINUTE_MS) });
  assert.equal((await pay(session).report).broadcastUnconfirmed, true);
  assert.equal(saved()[0]?.status, "unsent");
});

test("an endpoint that is behind doesn't decide what happens to a payment", async (t) => {
  const receptions = ["takes", "claims", { refuses: RAISED }] as const;
  for (const reception of receptions) {
    const [ahead, behind] = [endpoint("silent"), endpoint(reception)];
    ahead.mute = "always";
    const { session, saved, wait } = openWallet(t, [behind, ahead]);
    const [behindUrl, aheadUrl] = session.manager.endpoints as [string, string];
    session.manager.noteBlock(behindUrl, 50, 0);
    session.manager.noteBlock(aheadUrl, 100, session.now());
    const { broadcastUnconfirmed, refusal } = await pay(session).report;
    assert.deepEqual([broadcastUnconfirmed, refusal], [true, undefined]);
    await wait(40 * MINUTE_MS);
    assert.equal(saved()[0]?.status, undefined);

    ahead.mute = undefined;
    // Another payment can then take its place, but a lone endpoint can't prove that this one wasn't sent.
    await wait(15_000);
    assert.deepEqual([saved()[0]?.status, behind.given], ["stopped", 0]);
  }
});

test("sends nothing that couldn't be saved, and keeps a payment pending that can't be removed from the file", async (t) => {
  const only = endpoint({ refuses: RAISED });
  const { session, walletFile, saved } = openWallet(t, [only]);
  const unwritable = { ...session, walletFile: path.join(walletFile, "inside-a-file.ethw") };
  setSession(unwritable);
  await assert.rejects(
    pay(unwritable).report,
    /^Error: The transaction could not be saved in the wallet file, so it was not sent\. /,
  );
  assert.deepEqual([only.given, session.payload.pendingTxs], [0, []]);

  setSession(session);
  const { report } = pay(session);
  Object.assign(session, { walletFile: unwritable.walletFile });
  assert.equal((await report).refusal, "the account doesn't have enough ether");
  assert.equal(session.payload.pendingTxs.length, 1);
  Object.assign(session, { walletFile });
  assert.ok(saved()[0]?.broadcastUnconfirmed);
});

test("the next session resends a payment whose wallet was closed while it went out", async (t) => {
  const only = endpoint({ refuses: UNDERPRICED }, "takes");
  const { session, open, saved, wait } = openWallet(t, [only]);
  const { hash, report } = pay(session);
  setSession(null);
  assert.equal((await report).refusal, "another payment from this account is still waiting");

  await wait(15_000, open());
  assert.deepEqual([only.given, [...only.pool]], [2, [hash]]);
  assert.equal(saved()[0]?.broadcastUnconfirmed, undefined);
});
