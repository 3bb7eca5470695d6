import { handle } from "../../handle.js";
import { assertMaySpend } from "../../wallets/password-records.js";
import { acknowledgeNotice, prepareSend, send } from "../engine/index.js";

handle("eth:prepareSend", async ({ toAddress, sweep, ...request }) => ({
  ok: true,
  ...(await prepareSend({ ...request, toAddress: String(toAddress ?? ""), sweep: Boolean(sweep) })),
}));

handle("eth:send", async ({ planId, feeAcknowledged }) => {
  // Checked first, so that the page learns of a missing password confirmation before any other
  // problem.
  assertMaySpend("ethereum");
  return { ok: true, ...(await send({ planId: String(planId ?? ""), feeAcknowledged })) };
});

handle("eth:noticeSeen", ({ id }) => acknowledgeNotice(String(id ?? "")));
