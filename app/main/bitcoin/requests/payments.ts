// Payments, from the review to what the user does about one that doesn't get through.
import { handle } from "../../handle.js";
import { assertMaySpend } from "../../wallets/password-records.js";
import {
  dismissFailedSend,
  dismissRecordsNotice,
  estimateSweep,
  giveUpSend,
  hideGivenUpSend,
  prepareSend,
  send,
} from "../engine/index.js";

const txidOf = ({ txid }: { txid?: string }) => ({ txid: String(txid ?? "") });

handle("btc:estimateSweep", ({ feeRateSatPerVb }) => ({
  ok: true,
  ...estimateSweep({ feeRateSatPerVb: Number(feeRateSatPerVb) }),
}));

handle("btc:prepareSend", async ({ toAddress, sweep, ...request }) => ({
  ok: true,
  ...(await prepareSend({ ...request, toAddress: String(toAddress ?? ""), sweep: Boolean(sweep) })),
}));

handle("btc:send", async ({ planId, acknowledgedFeeSat }) => {
  assertMaySpend("bitcoin");
  return { ok: true, ...(await send({ planId: String(planId ?? ""), acknowledgedFeeSat })) };
});

// These need no password, since nothing is signed or spent, and the engine decides which payments
// can be given up.
handle("btc:giveUpSend", (request) => giveUpSend(txidOf(request)));
handle("btc:hideGivenUpSend", (request) => hideGivenUpSend(txidOf(request)));
handle("btc:dismissFailedSend", (request) => dismissFailedSend(txidOf(request)));
handle("btc:dismissRecordsNotice", () => dismissRecordsNotice());
