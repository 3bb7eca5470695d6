import assert from "node:assert/strict";
import { test } from "node:test";
import { fetchBalances, fetchOwnerBalances } from "../../../app/main/ethereum/balances.js";
import type { RpcRequest } from "../../../app/main/ethereum-rpc/client.js";
import { answerBalances, BLOCK_NUMBER, type BalanceCall, word } from "./support.js";

const OWNERS = ["0xf39Fd6e51aad88F6F4ce6aB8827279cffFb92266", `0x${"b".repeat(40)}`];
const [owner] = OWNERS as [string];
const USDT = "0xdAC17F958D2ee523a2206206994597C13D831ec7";
const DAI = "0x6B175474E89094C44Da98b954EedeAC495271d0F";

function scripted(answer: (call: BalanceCall) => string | null) {
  const methods: string[] = [];
  const request: RpcRequest = async (method, params = []) => {
    methods.push(method);
    return answerBalances(params, answer);
  };
  return { request, methods };
}

test("reads every owner's ether and tokens with one request, each from its own contract", async () => {
  const tokenAddresses = Array.from(
    { length: 50 },
    (_, place) => `0x${word(place + 1).slice(-40)}`,
  );
  const ownerNumber = (call: BalanceCall) => (call.owner === owner.toLowerCase() ? 1000n : 2000n);
  const { request, methods } = scripted((call) =>
    word(ownerNumber(call) + (call.isEther ? 0n : BigInt(call.contract))),
  );
  const balances = await fetchOwnerBalances(request, { owners: OWNERS, tokenAddresses });
  assert.deepEqual(methods, ["eth_call"]);
  for (const [place, number] of [1000n, 2000n].entries()) {
    const { ethWei, tokens } = balances[place]!;
    assert.equal(ethWei, number);
    const expected = tokenAddresses.map((address, at) => [address, number + BigInt(at + 1)]);
    assert.deepEqual([...tokens], expected);
  }
});

test("the balance of an unreadable token is unknown, not zero, and affects no other balance", async () => {
  const answers = [
    [null, null],
    ["", null],
    ["ff", null],
    [word(7) + word(9), 7n],
  ] as const;
  for (const [answer, usdt] of answers) {
    const { request } = scripted(({ isEther, contract }) =>
      isEther || contract === DAI.toLowerCase() ? word(5) : answer,
    );
    const { ethWei, tokens } = await fetchBalances(request, {
      owner,
      tokenAddresses: [USDT, DAI],
    });
    const figures = [ethWei, ...[USDT, DAI].map((address) => tokens.get(address.toLowerCase()))];
    assert.deepEqual(figures, [5n, usdt, 5n]);
  }
});

test("says of which block the balance is, also without tokens", async () => {
  const { request } = scripted(() => word(18));
  assert.deepEqual(await fetchBalances(request, { owner }), {
    ethWei: 18n,
    tokens: new Map(),
    blockNumber: BLOCK_NUMBER,
  });
  assert.deepEqual(await fetchOwnerBalances(request, { owners: [], tokenAddresses: [USDT] }), []);
});

test("refuses a reply that doesn't fit the request", async () => {
  const malformed = "Multicall3 returned a malformed result";
  const answers: [(whole: string) => unknown, string][] = [
    // The reply where no such contract exists.
    [() => "0x", malformed],
    [() => null, malformed],
    [(whole) => whole.slice(0, -64), malformed],
    [(whole) => whole.replace(word(3), word(2)), malformed],
    [() => `0x${"f".repeat(64)}`, malformed],
    [(whole) => whole, "Multicall3 returned a malformed ETH balance"],
  ];
  for (const [spoil, message] of answers) {
    const request: RpcRequest = async (_method, params = []) =>
      spoil(answerBalances(params, ({ isEther }) => (isEther ? "" : word(5))));
    const reading = fetchBalances(request, { owner, tokenAddresses: [USDT] });
    await assert.rejects(reading, { message });
  }
});
