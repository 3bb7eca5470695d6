// The history of accounts on a real node, where tokens and strangers misbehave.
import { ETHER, ethereum, newPayee, openFunded, setIndexed, until, USDT } from "./support.js";
import assert from "node:assert/strict";
import { test } from "node:test";
import { getHistory, prepareSend, send } from "../../../../app/main/ethereum/engine/index.js";

const AMOUNT = String(ETHER / 100n);
/** In USDT. */
const CENT = 10_000n;

/**
 * Encodes an address or a number as a 32-byte argument of a contract call: word(4) is 63 zeros
 * followed by a 4.
 */
const word = (value: string | number) => BigInt(value).toString(16).padStart(64, "0");
const approveData = (spender: string, amount: number) =>
  `0x095ea7b3${word(spender)}${word(amount)}`;
const transferFromData = (from: string, to: string, amount: number) =>
  `0x23b872dd${word(from)}${word(to)}${word(amount)}`;

test("a token payment that was mined but moved nothing stays a failed one", async () => {
  await openFunded({ usdt: 10n });
  const request = { toAddress: newPayee(), amountAtomic: "10", tokenAddress: USDT.address };
  const { planId } = await prepareSend(request);
  // The token starts to refuse only after the plan was made, so the payment is still sent and then
  // fails in its block.
  await ethereum.refuseTransfers(USDT.address);
  const { hash } = await send({ planId });
  await ethereum.mine();
  await ethereum.refuseTransfers(USDT.address, false);
  // The first read has only the wallet's own record to go by, the second also has the indexer, and
  // the third shows that the second left nothing behind that changes the row or doubles it.
  for (const isIndexed of [false, true, true]) {
    setIndexed(isIndexed);
    const { rows } = await getHistory();
    const own = rows.filter((row) => row.hash === hash);
    assert.deepEqual(
      own.map(({ kind, status, amountAtomic, to }) => [kind, status, amountAtomic, to]),
      [["token", "failed", "10", request.toAddress]],
    );
  }
});

test("strangers can't add payments or fees to a history", async () => {
  const { address } = await openFunded({ usdt: CENT });
  const [stranger, shop] = [newPayee(), newPayee()];
  await ethereum.fund(stranger, 10n ** 18n);
  await ethereum.mine();
  // The owner really does allow the stranger 4 units, which is what lets the stranger's
  // transferFrom below succeed.
  await ethereum.send(address, USDT.address, 0n, approveData(stranger, 4));
  await ethereum.mine();
  await ethereum.poison(address, shop, USDT.address);
  await ethereum.poison(shop, address, USDT.address);
  // This is 9,999 units, one less than a cent, and it is missing from both expected lists, while
  // the 10,000 units from the start are shown.
  await ethereum.fund(address, CENT - 1n, USDT.address);
  await ethereum.send(stranger, address, 0n);
  await ethereum.send(stranger, USDT.address, 0n, transferFromData(address, shop, 4));
  await ethereum.mine();

  const read = async () => {
    const { rows } = await getHistory();
    return rows.map(({ kind, direction, amountAtomic, feeWei }) =>
      [kind, direction, amountAtomic, feeWei ? "with fee" : "no fee"].join(" "),
    );
  };
  // The tokens left the account, but the stranger sent the transaction and paid for it, so the row
  // must not carry a fee.
  const spent = "token out 4 no fee";
  const funded = `token in ${CENT} no fee`;
  setIndexed(false);
  // Without the indexer, the token transfers can still be found, but not the plain ether payment
  // or the approval.
  assert.deepEqual(await read(), [spent, funded]);
  setIndexed(true);
  const ether = `eth in ${10n ** 18n} no fee`;
  // Rows run from newest to oldest. The approval is the one entry with a fee, since the account
  // sent it itself.
  assert.deepEqual(await read(), [spent, "call out 0 with fee", ether, funded]);
});

test("a history checks its payments in parallel", async () => {
  await openFunded();
  for (let count = 0; count < 3; count++) {
    const { planId } = await prepareSend({ toAddress: newPayee(), amountAtomic: AMOUNT });
    await send({ planId });
  }
  const method = "eth_getTransactionReceipt";
  const countAsked = () =>
    ethereum.endpoints.reduce((sum, { requests }) => sum + (requests[method] ?? 0), 0);
  const before = countAsked();
  // Receipt requests now never finish. If the payments were checked one after another, the first
  // would hold up the others and the count would stay below three per endpoint.
  for (const { behaviour } of ethereum.endpoints) behaviour.failing = { [method]: "hangs" };
  // Nobody waits for this history, so a late rejection has to be caught here or it would count as
  // unhandled.
  getHistory().catch(() => {});
  const expected = 3 * ethereum.endpoints.length;
  await until(() => countAsked() - before >= expected);
});
