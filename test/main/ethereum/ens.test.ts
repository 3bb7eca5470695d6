import assert from "node:assert/strict";
import { test } from "node:test";
import {
  ENS_REGISTRY,
  ENS_SEL_ADDR,
  ENS_SEL_RESOLVER,
  resolveEns,
} from "../../../app/main/ethereum/ens.js";
import type { RpcRequest } from "../../../app/main/ethereum-rpc/client.js";
import { word } from "./support.js";

const RESOLVER = "0x231b0Ee14048e9dCcD1d247744d114a4EB5E8E63";
const OWNER = "0xd8dA6BF26964aF9D7eEd9e03E53415D37aA96045";
const asWord = (address: string) => `0x${word(BigInt(address))}`;

/** An endpoint that answers as the registry and the resolver do, and records the calls. */
function scripted(registry: string, resolver = asWord(OWNER)) {
  const asked: string[] = [];
  const request: RpcRequest = async (_method, [transaction] = []) => {
    const { to, data } = transaction as { to: string; data: string };
    asked.push(data);
    if (to === ENS_REGISTRY) return registry;
    assert.equal(to.toLowerCase(), RESOLVER.toLowerCase());
    return resolver;
  };
  const endpoints = {
    endpoints: ["http://endpoint"],
    awakeEndpoints: ["http://endpoint"],
    isBehind: () => false,
    request,
    requestTo: (_url: string, method: string, params?: readonly unknown[]) =>
      request(method, params),
  };
  return { endpoints, asked };
}

test("resolves a name however it is written", async () => {
  const nodes = [
    ["eth", "93cdeb708b7545dc668eb9280176169d1c33cfd8ed6f04690a0bcc88a93fc4ae"],
    [" FOO.eth ", "de9b09fd7c5f901e23a3f19fecc54828e9c848539801e86591bd9801b019f84f"],
  ] as const;
  for (const [typed, node] of nodes) {
    const { endpoints, asked } = scripted(asWord(RESOLVER));
    assert.deepEqual(await resolveEns(endpoints, typed), { name: typed.trim(), address: OWNER });
    assert.deepEqual(asked, [ENS_SEL_RESOLVER + node, ENS_SEL_ADDR + node]);
  }

  const spellings = ["RaFFY🚴‍♂️.eTh", "raffy🚴‍♂.eth"];
  const nodesAsked = await Promise.all(
    spellings.map(async (typed) => {
      const { endpoints, asked } = scripted(asWord(RESOLVER));
      await resolveEns(endpoints, typed);
      return asked[0];
    }),
  );
  assert.equal(nodesAsked[0], nodesAsked[1]);
});

test("refuses a name that could be mistaken for another one, without any request", async () => {
  // Nothing, an empty label, an underscore, an invisible joiner, and a Cyrillic letter.
  for (const name of ["", "a..eth", "a_b.eth", "ni\u200dck.eth", "n\u0456ck.eth"]) {
    const { endpoints, asked } = scripted(asWord(RESOLVER));
    await assert.rejects(resolveEns(endpoints, name), { message: "Not a valid ENS name" }, name);
    assert.deepEqual(asked, []);
  }
});

test("says why a name has no address", async () => {
  const zero = asWord("0x0");
  const cases = [
    ["0x", zero, '"Foo.eth" is not registered'],
    [zero, zero, '"Foo.eth" is not registered'],
    [asWord(RESOLVER), zero, '"Foo.eth" has no address record'],
    [asWord(RESOLVER), asWord(OWNER) + word(0), '"Foo.eth" has no address record'],
  ] as const;
  for (const [registry, resolver, message] of cases) {
    await assert.rejects(resolveEns(scripted(registry, resolver).endpoints, "Foo.eth"), {
      message,
    });
  }
});
