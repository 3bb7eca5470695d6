import assert from "node:assert/strict";
import { beforeEach, test } from "node:test";
import { isSendOutcomeUnknown, NODE_AWAY_ERROR } from "../../../../app/contract/error-marks.js";
import type { WalletRpcRequest } from "../../../../app/contract/records/wallet-program.js";
import type { ListedContact } from "../../../../app/contract/records/contacts.js";
import {
  contactWarning,
  lookForPayments,
} from "../../../../app/renderer/zano/contacts/contact-warning.js";
import { forgetListed } from "../../../../app/renderer/lib/send/send-attempts.js";
import { SESSION_ENDED_TEXT } from "../../../../app/renderer/lib/send/send-flow.js";
import { QUSD_ASSET_ID, ZANO_ASSET_ID } from "../../../../app/contract/zano-assets.js";
import {
  confirmSendText,
  planSend,
  repeatWarningFor,
  type TypedPayment,
} from "../../../../app/renderer/zano/send/plan.js";
import { describeSendFailure } from "../../../../app/renderer/zano/send/refusals.js";
import { send } from "../../../../app/renderer/zano/send/transfer.js";
import type { Transfer } from "../../../../app/renderer/zano/history/transfer.js";
import { keepUnconfirmed } from "../../../../app/renderer/zano/history/waiting-payments.js";
import { setSessionPassword, state } from "../../../../app/renderer/zano/state.js";
import {
  getSentRecipient,
  recordSentRecipient,
} from "../../../../app/renderer/zano/history/tx-recipients.js";
import { formatAddress } from "../../../../peers/zano-address.js";
import { startWithKeptItems } from "../../../support/kept-items.js";

const own = formatAddress(Buffer.alloc(64, 1));
const friend = formatAddress(Buffer.alloc(64, 2));
const integrated = formatAddress(Buffer.alloc(64, 2), "0123456789abcdef");
/** Only the wallet program can check such an address. */
const gateway = `gwZ${"C".repeat(54)}`;
const sessionEnded = () => false;

/** The wallet program's answers by method; a string is an error. */
let answers: Record<string, unknown>;
let sent: unknown[];
let isNodeThere: boolean;

Object.assign(globalThis, {
  zano: {
    simplewalletState: async () => ({ status: "running" }),
    async walletCheckNode() {
      if (!isNodeThere) throw new Error(NODE_AWAY_ERROR);
    },
    async walletRpc({ method, params }: WalletRpcRequest) {
      if (method === "transfer") sent.push(params);
      const answer = answers[method] ?? "refused";
      if (typeof answer === "string") return { ok: false, error: answer };
      return { ok: true, data: { result: answer } };
    },
  },
});

function hold(assetId: string, unlockedAtomic: bigint): void {
  const rest = { awaitingInAtomic: 0n, awaitingOutAtomic: 0n, assetInfo: null };
  state.balancesById.set(assetId, { totalAtomic: unlockedAtomic, unlockedAtomic, ...rest });
}

beforeEach(async () => {
  await startWithKeptItems();
  // The wallet lists the last test's payments.
  forgetListed(["ab", "cd", "ef"]);
  sent = [];
  isNodeThere = true;
  setSessionPassword("secret");
  answers = {
    getaddress: { address: own },
    split_integrated_address: { standard_address: friend },
    transfer: { tx_details: { id: "ab" } },
  };
  hold(ZANO_ASSET_ID, 10n ** 13n);
  hold(QUSD_ASSET_ID, 50_000n);
  Object.assign(state, {
    currentWalletFile: "/w/a.zan",
    selectedAssetId: QUSD_ASSET_ID,
    sendAmountMode: "ASSET",
    resolvedAlias: null,
    walletAddress: "",
  });
});

const plan = (typed: Partial<TypedPayment> = {}) =>
  planSend({ address: friend, amount: "4.5", ...typed });

test("asks the wallet for exactly what the confirmation showed", async () => {
  const payment = plan({ address: ` ${integrated} `, note: " rent ", noteToRecipient: true });
  assert.deepEqual(confirmSendText(payment), { amount: "4.5 qUSD", total: "4.5 qUSD + 0.01 ZANO" });
  assert.equal(await send(payment, sessionEnded), "ab");
  assert.deepEqual(sent, [
    {
      destinations: [{ address: integrated, amount: "45000", asset_id: QUSD_ASSET_ID }],
      fee: "10000000000",
      mixin: 15,
      hide_receiver: true,
      push_payer: false,
      comment: "rent",
    },
  ]);
  assert.equal(getSentRecipient("ab")?.address, integrated);

  await send(plan({ note: "rent" }), sessionEnded);
  assert.equal("comment" in Object(sent[1]), false);
});

test("takes a decimal comma, but no amount that may mean another", () => {
  for (const amount of ["0,5", " 0,500 ", ",5", ".5"]) {
    assert.equal(plan({ amount }).amountAtomic, 5000n, amount);
  }
  for (const amount of ["1,000", "1.000,5", "1 000", "5,"]) {
    assert.throws(() => plan({ amount }), /only digits and a dot for decimals/, amount);
  }
});

test("pays an alias only once it is resolved", () => {
  state.resolvedAlias = { alias: "marta", address: friend };
  const { toRaw, aliasLabel } = plan({ address: "@Marta" });
  assert.deepEqual([toRaw, aliasLabel], [friend, "@marta"]);
  assert.equal(plan().aliasLabel, "@marta");
  assert.equal(plan({ address: integrated }).aliasLabel, "");
  assert.throws(() => plan({ address: "@mart" }), /not yet resolved/);
  state.resolvedAlias = null;
  assert.throws(() => plan({ address: "@" }), /not yet resolved/);
});

test("warns before paying a contact whose alias leads to another address", () => {
  state.resolvedAlias = { alias: "marta", address: friend };
  const bob = { id: "c_1", name: "Bob", alias: "marta", createdAt: 1, updatedAt: 1 };
  const warningWith = (address: string) => {
    state.contacts = [{ ...bob, address }];
    return contactWarning(plan({ address: "@marta" }));
  };
  assert.match(warningWith(own), /^@marta doesn't point to the address .* for Bob \(Zx/);
  assert.deepEqual([warningWith(friend), warningWith("")], ["", ""]);
});

test("names the other address of a contact that is in the book twice", () => {
  const marta = {
    id: "c_1",
    name: "Marta",
    address: friend,
    alias: "",
    createdAt: 1,
    updatedAt: 1,
  };
  const warningWith = (other: Partial<ListedContact>) => {
    state.contacts = [marta, { ...marta, id: "c_2", address: own, ...other }];
    return contactWarning(plan());
  };
  assert.match(warningWith({ name: "marta" }), /^You have another contact named “marta”, with Zx/);
  assert.match(warningWith({ address: "", alias: "marta" }), /, with @marta\./);
  assert.equal(warningWith({ name: "Martha" }), "");
});

test("says that only another holder has written an address, until it is paid, whatever the contact is called", async () => {
  const marta = { id: "c_1", name: "Marta", address: friend, alias: "" };
  const open = (contact: Partial<ListedContact>) =>
    (state.contacts = [{ ...marta, createdAt: 1, updatedAt: 1, isForeign: true, ...contact }]);
  const warning = async (typed?: Partial<TypedPayment>) => {
    const payment = plan(typed);
    await lookForPayments(payment);
    return contactWarning(payment);
  };
  const unpaid = /^This computer has no record of a payment to this address. “Marta” comes from/;
  open({ isForeign: false });
  assert.equal(await warning(), "");
  open({});
  assert.match(await warning(), unpaid);
  assert.equal(await warning({ address: integrated }), "");

  for (const answer of ["refused", "[SEND_OUTCOME_UNKNOWN] time-out"]) {
    answers.transfer = answer;
    await assert.rejects(send({ ...plan(), repeatWarning: "seen" }, sessionEnded));
    assert.match(await warning(), unpaid);
  }
  answers.transfer = { tx_hash: "ef" };
  await send({ ...plan(), repeatWarning: "seen" }, sessionEnded);
  open({ name: "Smith" });
  assert.equal(await warning(), "");
  // A thousand later payments don't change that.
  for (let at = 1; at <= 1001; at++) {
    await recordSentRecipient(`later${at}`, { address: integrated }, Date.now() + at);
  }
  assert.equal(getSentRecipient("later1"), undefined);
  assert.equal(await warning(), "");

  state.resolvedAlias = { alias: "marta", address: own };
  open({ address: "", alias: "marta" });
  assert.match(await warning({ address: "@marta" }), unpaid);
  await recordSentRecipient("cd", { address: integrated, alias: "marta" }, 5);
  assert.equal(await warning({ address: "@marta" }), "");
});

test("advises once to ask a contact whose new address another holder has written", () => {
  const contact = { id: "c_1", name: "Marta", address: friend, alias: "", isForeign: true };
  const warningWith = (change: Partial<ListedContact>) => {
    state.contacts = [{ ...contact, createdAt: 1, updatedAt: 1, ...change }];
    return contactWarning(plan());
  };
  assert.match(warningWith({}), /one of your wallets\. If .* ask the person/);
  assert.match(warningWith({ addressChangedAt: Date.now() }), /one of your wallets\.$/);
});

test("finds a payment that only the wallet knows, but takes no income or failed payment for one", async () => {
  const contact = { id: "c_1", name: "Marta", address: friend, alias: "" };
  state.contacts = [{ ...contact, createdAt: 1, updatedAt: 1, isForeign: true }];
  const listed = (transfer: Transfer, is_income = false) => ({
    transfers: [
      {
        tx_hash: "a1",
        remote_addresses: [friend],
        subtransfers: [{ amount: 1, asset_id: ZANO_ASSET_ID, is_income }],
        ...transfer,
      },
    ],
  });
  const isWarned = async (answer: object | string) => {
    answers.get_recent_txs_and_info3 = answer;
    await lookForPayments(plan());
    return contactWarning(plan()) !== "";
  };
  for (const answer of [
    "refused",
    listed({}, true),
    listed({ is_failed: true }),
    listed({ remote_addresses: [own] }),
  ]) {
    assert.equal(await isWarned(answer), true, JSON.stringify(answer));
  }
  assert.equal(await isWarned(listed({})), false);
  assert.equal(await isWarned("refused"), false);
});

test("refuses a wrong address before anything is confirmed", () => {
  state.walletAddress = own;
  const mistyped = friend.replace(/.$/, (end) => (end === "1" ? "2" : "1"));
  const cases = [
    ["", /Missing destination/],
    [mistyped, /valid Zano address/],
    [integrated.slice(0, -1), /valid Zano address/],
    ["marta", /valid Zano address/],
    [own, /your own wallet/],
    [`4${"A".repeat(94)}`, /for Monero, but this field needs a Zano address/],
  ] as const;
  for (const [address, expected] of cases) assert.throws(() => plan({ address }), expected);
  assert.equal(plan({ address: gateway }).toRaw, gateway);
});

test("refuses what the wallet can't pay without trying", async () => {
  const cases: [change: () => unknown, typed: Partial<TypedPayment>, expected: RegExp][] = [
    [() => (answers.split_integrated_address = { standard_address: own }), {}, /your own wallet/],
    [() => delete answers.split_integrated_address, { address: gateway }, /valid Zano address/],
    [() => hold(QUSD_ASSET_ID, 44_999n), {}, /need 4.5 qUSD, but only 4.4999 qUSD is unlocked/],
    [
      () => hold(ZANO_ASSET_ID, 5n * 10n ** 9n),
      {},
      /costs 0.01 ZANO, and this wallet has 0.005 ZANO/,
    ],
    [
      () =>
        Object.assign(state, { selectedAssetId: ZANO_ASSET_ID }) && hold(ZANO_ASSET_ID, 10n ** 13n),
      { amount: "10" },
      // Nothing is pending, so waiting wouldn't help.
      /at least 10.01 ZANO, but only 10 ZANO is unlocked\.$/,
    ],
  ];
  const { split_integrated_address } = answers;
  for (const [change, typed, expected] of cases) {
    change();
    await assert.rejects(send(plan(typed), sessionEnded), expected);
    answers.split_integrated_address = split_integrated_address;
    hold(QUSD_ASSET_ID, 50_000n);
  }
  assert.deepEqual(sent, []);
});

test("refuses a payment without a node before asking the wallet anything", async () => {
  isNodeThere = false;
  answers = {};
  const answer = await send(plan(), sessionEnded).catch(describeSendFailure);
  assert.match(answer, /lost its connection to the Zano node/);
});

test("a payment for another session or wallet never leaves the page", async () => {
  // No answer from a locked wallet doesn't mean that the address is wrong.
  delete answers.split_integrated_address;
  const locked = send(plan({ address: integrated }), () => true);
  await assert.rejects(locked, { message: SESSION_ENDED_TEXT });
  const payment = plan();
  state.currentWalletFile = "/w/b.zan";
  await assert.rejects(send(payment, sessionEnded), { message: SESSION_ENDED_TEXT });
  assert.deepEqual(sent, []);
});

test("a payment without a clear answer has an unknown outcome, and isn't repeated unless confirmed", async () => {
  const payment = plan({ address: integrated, amount: "1" });
  assert.equal(repeatWarningFor(payment), "");
  const lost = "[SEND_OUTCOME_UNKNOWN] time-out";
  for (const [answer, repeatWarning] of [
    [lost, ""],
    [{}, "seen"],
  ] as const) {
    answers.transfer = answer;
    await assert.rejects(send({ ...payment, repeatWarning }, sessionEnded), isSendOutcomeUnknown);
  }
  assert.match(repeatWarningFor(payment), /^Earlier payments of 1 qUSD and 1 qUSD to iZ\w{4}…/);
  await assert.rejects(
    send(plan({ address: integrated }), sessionEnded),
    /may already have gone out/,
  );
  assert.equal(sent.length, 2);

  answers.transfer = { tx_hash: "cd" };
  assert.equal(await send({ ...payment, repeatWarning: "seen" }, sessionEnded), "cd");
});

test("warns before a second payment to a recipient while the first waits for a block", async () => {
  const leg = (asset_id: string, amount: number) => ({ asset_id, amount, is_income: false });
  const qusd = [leg(QUSD_ASSET_ID, 70_000), leg(ZANO_ASSET_ID, 10 ** 10)];
  const listed = (tx_hash: string, more: Transfer = {}) => ({
    tx_hash,
    remote_addresses: [friend],
    subtransfers: qusd,
    ...more,
  });
  await recordSentRecipient("b2", { address: integrated }, 5);
  keepUnconfirmed([
    listed("a1"),
    listed("b2", { subtransfers: [leg(QUSD_ASSET_ID, 90_000)] }),
    listed("c3", { height: 9 }),
    listed("d4", { is_failed: true }),
    listed("e5", { subtransfers: [{ ...leg(QUSD_ASSET_ID, 1), is_income: true }] }),
  ]);
  assert.match(repeatWarningFor(plan()), /^An earlier payment of 7 qUSD to this address is still/);
  assert.match(repeatWarningFor(plan({ address: integrated })), /^An earlier payment of 9 qUSD to/);
  state.resolvedAlias = { alias: "marta", address: friend };
  assert.match(repeatWarningFor(plan({ address: "@marta" })), /7 qUSD/);
  state.selectedAssetId = ZANO_ASSET_ID;
  assert.equal(repeatWarningFor(plan()), "");
  setSessionPassword(null);
  state.selectedAssetId = QUSD_ASSET_ID;
  assert.equal(repeatWarningFor(plan()), "");
});

test("a payment that the wallet can't sign doesn't count as unknown", async () => {
  answers.transfer = { tx_hash: "", tx_unsigned_hex: "ab" };
  const payment = plan({ address: integrated, amount: "2" });
  await assert.rejects(send(payment, sessionEnded), /^Error: This is a view-only wallet/);
  assert.equal(repeatWarningFor(payment), "");
});

test("refuses an asset that is no longer in the wallet, since its decimals are unknown", () => {
  const { selectedAssetId } = state;
  state.selectedAssetId = "0f".repeat(32);
  assert.throws(() => plan(), /no longer in your wallet/);
  state.selectedAssetId = selectedAssetId;
});
