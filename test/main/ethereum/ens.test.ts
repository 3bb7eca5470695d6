/*
 * Checks how an ENS name becomes an address, or an error that tells the user what is wrong. Each
 * lookup goes through an RpcManager over two endpoints of a shared node, and their behaviour is
 * set through failing and lies, which are removed after each test. An invalid name has to be
 * refused before any request, a contract error must be recognised in whatever form it arrives, and
 * an address that one endpoint alone supports is marked as unconfirmed.
 */
import assert from "node:assert/strict";
import { after, afterEach, test } from "node:test";
import { resolveEns } from "../../../app/main/ethereum/ens.js";
import { RpcManager } from "../../../app/main/ethereum-rpc/manager.js";
import { type Failure, startEthereum } from "../../../peers/ethereum/index.js";

const FOUND = `0x${"22".repeat(20)}`;
const UNREADABLE = `The Ethereum endpoints can't look up "foo.eth". Enter the address itself instead.`;

const ethereum = await startEthereum({ endpoints: 2 });
const [first, second] = ethereum.endpoints.map(({ behaviour }) => behaviour);
after(() => ethereum.stop());
afterEach(() => {
  for (const { behaviour } of ethereum.endpoints) {
    delete behaviour.failing;
    delete behaviour.lies;
  }
});

/**
 * A new manager for every lookup, so nothing that it learned about an endpoint carries over into
 * the next case.
 */
const resolve = (name: string) =>
  resolveEns(new RpcManager({ endpoints: ethereum.endpoints.map(({ url }) => url) }), name);

test("resolves a name however it is written", async () => {
  // Case, outer spaces and the variation selector in the emoji make no difference to the address.
  // The returned name keeps the spelling as typed and loses just the spaces.
  for (const typed of [" UR.integration-tests.ETH ", "RaFFY🚴‍♂️.eTh", "raffy🚴‍♂.eth"]) {
    assert.deepEqual(await resolve(typed), { name: typed.trim(), address: FOUND });
  }
});

test("refuses a name that could be mistaken for another one, without any request", async () => {
  const { requests } = ethereum.endpoints[0]!;
  // The count is taken before the loop and compared after it, so one request for any of the names
  // would show.
  const asked = requests.eth_call;
  // Nothing, an empty label, an underscore, an invisible joiner, a Cyrillic letter, and a label whose length doesn't
  // fit into its byte.
  const names = [
    "",
    "a..eth",
    "a_b.eth",
    "ni\u200dck.eth",
    "n\u0456ck.eth",
    `${"a".repeat(256)}.eth`,
  ];
  for (const name of names) {
    await assert.rejects(resolve(name), { message: "Not a valid ENS name" }, name);
  }
  assert.equal(requests.eth_call, asked);
});

test("says why a name has no address", async () => {
  // A label of 255 bytes is the longest whose length fits into one byte. It is looked up and found
  // unregistered, whereas the one of 256 above is refused as invalid.
  const long = `${"a".repeat(255)}.eth`;
  const cases = {
    "Foo.eth": '"Foo.eth" is not registered',
    "below.ur.integration-tests.eth": '"below.ur.integration-tests.eth" is not registered',
    [long]: `"${long}" is not registered`,
    "zero.eth": '"zero.eth" has no address record',
    "empty.eth": '"empty.eth" has no address record',
    "unusable.eth": '"unusable.eth" has no address record',
    "website.eth": '"website.eth" has no address record',
    "broken.eth": '"broken.eth" has no address record',
    "elsewhere.eth":
      'The address of "elsewhere.eth" is kept on another network or server, where this wallet doesn\'t look. Enter the address itself instead.',
  };
  for (const [name, message] of Object.entries(cases)) {
    await assert.rejects(resolve(name), { message }, name);
  }
});

test("understands the contract's error however an endpoint passes it on", async () => {
  // Four bytes that identify the error, then one 32-byte word: "20" is padded with zeros to 64
  // hexadecimal digits.
  const data = `0x77209fe8${"20".padStart(64, "0")}`;
  // The same error data arrives plain, behind a word, nested in an object and inside the message,
  // and must be found each time. The last two cases carry no data, so nothing can be said about
  // the name itself.
  const cases: [Failure, string][] = [
    [{ error: "execution reverted", code: 3, data }, '"foo.eth" is not registered'],
    [
      { error: "VM execution error.", code: -32015, data: `Reverted ${data}` },
      '"foo.eth" is not registered',
    ],
    [{ error: "Internal error", code: -32603, data: { data } }, '"foo.eth" is not registered'],
    [{ error: `execution reverted: ${data}`, code: -32000 }, '"foo.eth" is not registered'],
    [{ error: "execution reverted", code: -32000 }, UNREADABLE],
    [{ error: "execution reverted", code: 3, data: "0x" }, UNREADABLE],
  ];
  for (const [failure, message] of cases) {
    // Both endpoints fail alike, as a proper answer from one would otherwise settle the lookup.
    for (const { behaviour } of ethereum.endpoints) behaviour.failing = { eth_call: failure };
    await assert.rejects(resolve("foo.eth"), { message }, JSON.stringify(failure));
  }
});

test("an endpoint that can't look a name up doesn't speak against the other's address", async () => {
  // The address is still returned when one endpoint can't confirm it, but with a mark that the
  // first test's results don't have.
  const found = { name: "ur.integration-tests.eth", address: FOUND, unconfirmed: true };
  first!.failing = { eth_call: { error: "execution reverted", code: 3 } };
  assert.deepEqual(await resolve(found.name), found);
  // The first endpoint has to work again before the second one fails, so that one good answer
  // remains in each half.
  delete first!.failing;
  // It has lost its state, and finds no code anywhere.
  second!.lies = { eth_call: () => "0x" };
  assert.deepEqual(await resolve(found.name), found);
});
