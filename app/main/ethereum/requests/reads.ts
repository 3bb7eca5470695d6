// The page's requests that neither spend nor reveal anything.
import { validateAddress } from "../../../contract/ethereum-address.js";
import { handle } from "../../handle.js";
import {
  estimateFeeTiers,
  estimatePaymentGas,
  getEthereumState,
  getHistory,
  getReceiveAddress,
  hasReceived,
  refreshBalances,
  resolveEns,
} from "../engine/index.js";

// The state goes out as it is, without an added `ok`.
handle("eth:state", () => getEthereumState());
handle("eth:balances", async () => ({ ok: true, balance: await refreshBalances() }));
// The fields are spread next to `ok`, so one of the same name would replace it.
handle("eth:history", async () => ({ ok: true, ...(await getHistory()) }));
handle("eth:hasReceived", async () => ({ ok: true, hasReceived: await hasReceived() }));
handle("eth:receiveAddress", () => ({ ok: true, ...getReceiveAddress() }));
// The result has its own `ok`, so a bad address gives a normal reply with `ok: false` and a
// reason.
handle("eth:validateAddress", ({ address }) => validateAddress(address));
// A missing name becomes empty text here, not the word "undefined".
handle("eth:resolveEns", async ({ name }) => ({
  ok: true,
  ...(await resolveEns(String(name ?? ""))),
}));
handle("eth:estimateFee", async () => ({ ok: true, tiers: await estimateFeeTiers() }));
// The expected gas goes to the page as text, so it must be converted before any arithmetic.
handle("eth:estimateGas", async (payment) => {
  const { expected, createsAccount } = await estimatePaymentGas(payment);
  return { ok: true, expectedGas: String(expected), createsAccount };
});
