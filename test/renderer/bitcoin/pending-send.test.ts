/*
 * Checks the words a Bitcoin wallet shows for an outgoing payment that is not settled: its row in
 * the history, the outcome of the send, and the question before giving up on it. The functions
 * under test get plain records, and a clock where time matters, so the tests need no page, server
 * or real time. Each case lays a small change over one ordinary record and compares the texts that
 * come out. Sentences that several cases share are constants, so a change of wording is made once
 * and then holds in each text built from them.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { PendingHistoryRow, SendResult } from "../../../app/contract/records/bitcoin.js";
import {
  giveUpConfirmText,
  pendingSendRowText,
  sendResultText,
} from "../../../app/renderer/bitcoin/history/pending-send.js";

/**
 * Only the order of the two times matters: an end at NOW has been reached, and one at LATER is
 * still 600,000 ms ahead.
 */
const NOW = 1_000_000;
const LATER = NOW + 600_000;
/**
 * formatTime knows two answers, so the expected texts don't depend on locale or time zone. "until
 * 18:30" proves that an end at LATER was formatted, and "ended at 17:30" one at NOW.
 */
const clock = { now: NOW, formatTime: (time: number) => (time > NOW ? "18:30" : "17:30") };

/**
 * The ordinary payment that the cases start from: sent, without an answer from a server, with its
 * coins still listed and its resending time still running. Changing a default here changes the
 * meaning of each case that doesn't set that field itself.
 */
const PAYMENT: PendingHistoryRow = {
  txid: "aa",
  height: 0,
  confirmations: 0,
  amountSat: "1250",
  direction: "out",
  sendStatus: "unconfirmed",
  lastAnswer: null,
  conflictTxid: null,
  replacedTxid: null,
  paidInsteadSat: null,
  taken: false,
  isDropped: false,
  resendUntil: LATER,
  canGiveUp: false,
  recordsError: null,
  stoppedBecause: null,
  coinsListed: true,
  spentBy: null,
  hidden: false,
};
/**
 * The refused flag picks the sentence: true gives "has not accepted", false gives "has not
 * confirmed receiving". The reason follows a colon inside that sentence, so it has no capital or
 * full stop, while the advice is a sentence of its own.
 */
const refusal = { refused: true, reason: "the fee is too low", advice: "Choose a higher fee." };
const trouble = { refused: false, reason: "the server is busy", advice: "Choose another server." };

/**
 * Expected only while the wallet still sends the payment. The stopped, failed and given-up cases
 * do without it.
 */
const ONE_PAYMENT =
  "The same transaction can only pay once, and until this payment is settled or you give up on it the wallet makes no other payment to its address.";
/**
 * Belongs to a payment that stopped because of its age although its resendUntil is still ahead. An
 * end time in the future can't be given as the time it ended, so the text speaks of the computer's
 * clock instead.
 */
const CLOCK_WAS_SET =
  "A later change of the clock does not start it again. Give up on it to use its coins for other payments.";
/**
 * Expected when coinsListed is false and spentBy is null. Once a spender is known, the text names
 * that transaction instead.
 */
const UNLISTED =
  "The server does not list the coins it spends, so the wallet cannot tell whether they still exist.";
/**
 * Expected where the old transaction might still go through although its coins are not listed. It
 * warns that a payment to another address doesn't exclude the first one, so both could be made.
 */
const ANOTHER_ADDRESS =
  "To pay the same recipient, use another address of theirs (for a swap, start a new order). If this transaction goes through after all, both payments are made.";

/**
 * This text replaces the server's answer and the remark about the end of the sending time. It is
 * the same whether the wallet still tries or has stopped.
 */
const DROPPED =
  "The network has dropped this payment, probably because its fee was too low. Give up on it, then pay again with a higher fee.";

/**
 * The order is that of the array compared in the test below. The action is null where the row
 * offers none, and the notice is empty where there is nothing to explain.
 */
type Words = [label: string, status: string, when: string, action: string | null, notice: string];

/**
 * An offer to give up needs canGiveUp, but that isn't enough: a taken payment with coinsListed
 * null shows no action until the history has been read. Failed rows offer "dismiss" and given-up
 * rows "hide", both with canGiveUp false. Amounts arrive in satoshis, so a paidInsteadSat of
 * "150000000" reads as 1.5 BTC.
 */
const CASES: [name: string, change: Partial<PendingHistoryRow>, words: Words][] = [
  [
    "on its way",
    {},
    [
      "Sent BTC",
      "Not confirmed by the network",
      "Still sending",
      null,
      `The network has not confirmed receiving this payment. While this wallet is open and unlocked it keeps sending the same transaction, until 18:30. ${ONE_PAYMENT}`,
    ],
  ],
  [
    "refused, without an end",
    { lastAnswer: refusal, resendUntil: 0, canGiveUp: true },
    [
      "Sent BTC",
      "Not accepted by the network",
      "Still trying",
      "give-up",
      `The network has not accepted this payment: the fee is too low. Choose a higher fee. While this wallet is open and unlocked it keeps trying. ${ONE_PAYMENT} You can give up on it.`,
    ],
  ],
  [
    "a server in trouble",
    { lastAnswer: trouble },
    [
      "Sent BTC",
      "Not confirmed by the network",
      "Still sending",
      null,
      `The network has not confirmed receiving this payment: the server is busy. Choose another server. While this wallet is open and unlocked it keeps sending the same transaction, until 18:30. ${ONE_PAYMENT}`,
    ],
  ],
  [
    "taken",
    { sendStatus: "accepted", taken: true },
    ["Sent BTC", "Pending", "Sent to the network", null, ""],
  ],
  [
    "taken long ago, and the history has yet to be read",
    { sendStatus: "accepted", taken: true, canGiveUp: true, coinsListed: null },
    ["Sent BTC", "Pending", "Sent to the network", null, ""],
  ],
  [
    "taken long ago",
    { sendStatus: "accepted", taken: true, canGiveUp: true },
    [
      "Sent BTC",
      "Pending",
      "Sent to the network",
      "give-up",
      "A server took this payment, but it has not shown in this wallet's history. If you no longer expect it to go through, you can give up on it.",
    ],
  ],
  [
    "dropped by the network, which refuses it",
    { lastAnswer: refusal, canGiveUp: true, isDropped: true },
    ["Sent BTC", "Not accepted by the network", "Still trying", "give-up", DROPPED],
  ],
  [
    "dropped by the network long ago",
    { sendStatus: "stopped", stoppedBecause: "age", canGiveUp: true, isDropped: true },
    ["Payment not confirmed", "Stopped", "Not sent again", "give-up", DROPPED],
  ],
  [
    "repeated by another program with a higher fee",
    {
      lastAnswer: refusal,
      canGiveUp: true,
      coinsListed: false,
      spentBy: "bb",
      paidInsteadSat: "150000000",
    },
    [
      "BTC payment",
      "Replaced",
      "Not confirmed",
      "give-up",
      "Another transaction (bb) pays this address 1.5 BTC in its place. It may be the same payment with a higher fee. Only one of the two can go through.",
    ],
  ],
  [
    "stopped, while another payment spends its coins",
    {
      sendStatus: "stopped",
      stoppedBecause: "age",
      resendUntil: NOW,
      canGiveUp: true,
      coinsListed: false,
      spentBy: "bb",
    },
    [
      "Payment not confirmed",
      "Stopped",
      "Not sent again",
      "give-up",
      "The wallet has no confirmation that the network has this payment. The wallet no longer sends it: the time it keeps sending a payment for ended at 17:30. Another transaction, which History shows, spends one of its coins (bb).",
    ],
  ],
  [
    "its time is over, and a server's trouble needs no advice any more",
    {
      sendStatus: "stopped",
      stoppedBecause: "age",
      resendUntil: NOW,
      canGiveUp: true,
      lastAnswer: trouble,
    },
    [
      "Payment not confirmed",
      "Stopped",
      "Not sent again",
      "give-up",
      "The wallet has no confirmation that the network has this payment: the server is busy. The wallet no longer sends it: the time it keeps sending a payment for ended at 17:30. Give up on it to use its coins for other payments.",
    ],
  ],
  [
    "its time was over before the clock was set back",
    { sendStatus: "stopped", stoppedBecause: "age", canGiveUp: true, lastAnswer: refusal },
    [
      "Payment not confirmed",
      "Stopped",
      "Not sent again",
      "give-up",
      `The network did not accept this payment: the fee is too low. Choose a higher fee. The wallet no longer sends it: the time it keeps sending a payment for was over by this computer's clock. ${CLOCK_WAS_SET}`,
    ],
  ],
  [
    "signed in the future, with coins that nobody lists",
    {
      sendStatus: "stopped",
      stoppedBecause: "clock",
      resendUntil: NOW,
      canGiveUp: true,
      coinsListed: false,
    },
    [
      "Payment not confirmed",
      "Stopped",
      "Not sent again",
      "give-up",
      `The wallet has no confirmation that the network has this payment. The wallet no longer sends it: this computer's clock showed a time before the one the payment was signed at, so the wallet could not tell how long ago it was signed. A later change of the clock does not start it again. ${UNLISTED} You can give up on it, but while that is so its address stays closed to new payments. ${ANOTHER_ADDRESS}`,
    ],
  ],
  [
    "refused, and the disk is full",
    {
      sendStatus: "stopped",
      recordsError: "the disk is full",
      lastAnswer: refusal,
      canGiveUp: true,
    },
    [
      "Payment refused",
      "Refused",
      "Not sent again",
      "give-up",
      "The network refused this payment: the fee is too low. Choose a higher fee. The wallet could not update its records (the disk is full), so the payment is still listed here. The wallet does not send it again while it stays open, but it could be sent again if the wallet is restarted before 18:30. Give up on it to make sure it is not sent.",
    ],
  ],
  [
    "never handed out, and the disk is full",
    { sendStatus: "stopped", recordsError: "the disk is full", resendUntil: NOW },
    [
      "Payment not sent",
      "Not sent",
      "Not sent again",
      null,
      "This payment was not handed to a server: the connection was gone. The wallet could not update its records (the disk is full), so the payment is still listed here. The wallet does not send it again while it stays open.",
    ],
  ],
  [
    "impossible since another payment",
    { sendStatus: "failed", conflictTxid: "bb" },
    [
      "Payment not made",
      "Failed",
      "Not sent",
      "dismiss",
      "One of the coins this payment used was spent by another transaction (bb), so the network will never accept it. Nothing was paid, and its other coins are available again.",
    ],
  ],
  [
    "made by another transaction",
    { sendStatus: "failed", replacedTxid: "cc", paidInsteadSat: "150000000" },
    [
      "Paid by another transaction",
      "Not made",
      "Not sent",
      "dismiss",
      "One of the coins this payment spent never arrived: the transaction it was to come from (cc) was replaced by another. So the network will never accept this payment. That transaction paid this address 1.5 BTC, so this payment was not made and the address was not paid twice. Its other coins are available again. The wallet makes no new payment to this address until you dismiss this notice.",
    ],
  ],
  [
    "given up, and never taken",
    { sendStatus: "given-up" },
    [
      "Payment given up",
      "Given up",
      "Not sent again",
      "hide",
      "You gave up on this payment. If it goes through after all, it shows here as an ordinary payment. Its signed transaction could still be broadcast by a server that received it. Until that is no longer possible, every new payment from this wallet spends one of its coins where it can, and a new payment to the same address that cannot is refused, so that only one of the two can ever go through.",
    ],
  ],
];

test("a payment that was given up and made again isn't to be made a third time", () => {
  // The change is spread last, so a case can also override the two fields set here.
  const describe = (change: Partial<PendingHistoryRow>) =>
    pendingSendRowText({ ...PAYMENT, sendStatus: "given-up", coinsListed: false, ...change })!;
  // No transaction is known to spend the coins, so the user may still want to pay, and the notice
  // ends with the way to do that.
  assert.ok(describe({}).notice.endsWith(ANOTHER_ADDRESS));
  // Here a transaction that spends a coin of the payment is known. It may be the second attempt,
  // so advice on how to pay again would invite a third.
  assert.doesNotMatch(describe({ spentBy: "bb" }).notice, /another address/);
});

test("describes each state of a pending payment", () => {
  for (const [name, change, [label, status, when, action, notice]] of CASES) {
    // The change comes after PAYMENT in the spread, otherwise the defaults would win and each case
    // would describe the same payment.
    const words = pendingSendRowText({ ...PAYMENT, ...change }, clock)!;
    // The fields get new names because the loop already uses label, status, when, action and
    // notice for the expected words.
    const { label: shown, status: state, when: time, action: offer, notice: said } = words;
    // All five words are compared at once, so a failure shows the whole row, with the name of the
    // case as its message.
    assert.deepEqual(
      [shown, state, time, offer, said],
      [label, status, when, action, notice],
      name,
    );
    // A payment that won't go through doesn't count against the balance.
    const isOver =
      change.sendStatus === "failed" || change.sendStatus === "given-up" || status === "Replaced";
    // A replaced payment keeps the sendStatus "unconfirmed", so the test recognises it by the
    // expected word "Replaced". Stopped payments still count, even refused ones.
    assert.equal(words.isCounted, !isOver, name);
  }
});

test("the outcome of a send claims no more than is known", () => {
  // The starting point is the uncertain outcome: the payment went out, but no server confirmed it.
  // A certain success therefore has to be asked for with broadcastUnconfirmed false.
  const result: SendResult = {
    txid: "aa",
    feeSat: "141",
    vsize: 141,
    broadcastUnconfirmed: true,
    lastAnswer: null,
    resendUntil: LATER,
    stopped: false,
    stoppedBecause: null,
    recordsError: null,
  };
  const describe = (change: Partial<SendResult>) => sendResultText({ ...result, ...change }, clock);

  const sent = describe({ broadcastUnconfirmed: false });
  // Without a doubt to explain, the log is one line with the transaction id.
  assert.deepEqual([sent.state, sent.log], ["sent", "Sent. Tx: aa"]);

  // The row in the history uses the same sentences for this state. The last one is added here
  // because this message appears outside History and has to say where giving up is possible.
  const unknown = `The network has not confirmed receiving this payment. While this wallet is open and unlocked it keeps sending the same transaction, until 18:30. ${ONE_PAYMENT} You can give up on it in History.`;
  // The whole object is compared once, including how the log is built: title and id on the first
  // line, then the detail after a line break.
  assert.deepEqual(describe({}), {
    state: "unconfirmed",
    title: "Payment not confirmed yet",
    detail: unknown,
    log: `Payment not confirmed yet. Tx: aa\n${unknown}`,
    holdMs: 9000,
  });
  // Each change leaves broadcastUnconfirmed true, so the title depends on the rest: a refusal
  // gives "not accepted yet", an end by age "not confirmed", and an end because of the records
  // "not sent". In the last case resendUntil is still LATER, hence the warning about a restart
  // before 18:30.
  const others: [Partial<SendResult>, title: string, detail: string][] = [
    [
      { lastAnswer: refusal },
      "Payment not accepted yet",
      `The network has not accepted this payment: the fee is too low. Choose a higher fee. While this wallet is open and unlocked it keeps trying, until 18:30. ${ONE_PAYMENT} You can give up on it in History.`,
    ],
    [
      { stopped: true, stoppedBecause: "age", resendUntil: NOW },
      "Payment not confirmed",
      "The wallet has no confirmation that the network has this payment. The wallet no longer sends it: the time it keeps sending a payment for ended at 17:30. Give up on it in History to use its coins for other payments.",
    ],
    [
      { stopped: true, stoppedBecause: "records", recordsError: "the disk is full" },
      "Payment not sent",
      "This payment was not handed to a server: the connection was gone. The wallet could not update its records (the disk is full), so the payment is still listed in History and could be sent again if the wallet is restarted before 18:30. Give up on it in History to make sure it is not sent.",
    ],
  ];
  for (const [change, title, detail] of others) {
    const words = describe(change);
    assert.deepEqual([words.title, words.detail], [title, detail]);
  }
});

test("the question before giving up depends on what is known about the payment", () => {
  // The result is a list of lines with fixed places, which the checks below rely on: the first
  // deals with the coins, the second with whether a server has the payment, and the third with
  // what follows from giving up.
  const ask = (change: Partial<PendingHistoryRow>) =>
    giveUpConfirmText({ ...PAYMENT, ...change }).lines;
  assert.equal(ask({}).length, 3);
  // Only the second line is checked, since that is where a known acceptance shows.
  assert.equal(
    ask({ taken: true })[1],
    "A server has taken this payment, so it may still go through.",
  );
  // Coins that are not listed change both ends of the question: the first line says what the
  // wallet can't tell, and the last how to pay the same recipient anyway.
  const unlisted = ask({ coinsListed: false });
  assert.ok(unlisted[0]!.includes(UNLISTED));
  assert.ok(unlisted[2]!.endsWith(ANOTHER_ADDRESS));
  // A known spender is a better explanation than missing coins, so it takes over the first line.
  // The number of lines stays three.
  const spent = ask({ coinsListed: false, spentBy: "bb" });
  assert.match(spent[0]!, /Another transaction, which History shows, spends one of its coins/);
  assert.equal(spent.length, 3);
  // Until the coins have been read, the text is the usual one.
  assert.deepEqual(ask({ coinsListed: null }), ask({}));
});
