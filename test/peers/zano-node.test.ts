import assert from "node:assert/strict";
import { once } from "node:events";
import { request as get, type IncomingMessage } from "node:http";
import { after, it } from "node:test";
import { readEpee, writeEpee } from "../../peers/epee-binary.js";
import { readBody } from "../../peers/epee-rpc.js";
import { createChain, NO_ASSET, startZanoNode } from "../../peers/zano-node/index.js";
import { splitAddress } from "../../peers/zano-address.js";
import { telling, type RecordedCall } from "./shape.js";
import walletRequests from "./recordings/wallet-requests.json" with { type: "json" };
import recordings from "./recordings/node-calls.json" with { type: "json" };

const { reply } = recordings.get_alias_by_address;
const alias = (JSON.parse(reply) as { result: { alias_info_list: [{ address: string }] } }).result
  .alias_info_list[0];
const assetId = /[0-9a-f]{64}/.exec(recordings.get_asset_info.body)![0];

const chain = createChain(new Map([[assetId, { ...NO_ASSET, ticker: "TST" }]]), 10);
const transaction = { inputs: [], outputs: [], fee: 0n, comment: "", timestamp: 0 };
for (const name of ["testalias1", "a".repeat(59) + "b"]) {
  const registered = { alias: name, address: alias.address, comment: "a comment" };
  chain.submit({ ...transaction, hash: name, kind: "alias", alias: registered });
}
chain.mine();
const node = await startZanoNode({ chain, hardForks: 8 });
after(() => node.stop());

it("answers as the real node did", async () => {
  for (const [name, recorded] of Object.entries(recordings) as [string, RecordedCall][]) {
    const { method, path, body } = recorded;
    const response = await fetch(`http://${node.address}${path}`, { method, body });
    const { status, headers } = response;
    const answer = { status, type: headers.get("content-type")!, text: await response.text() };
    assert.deepEqual(telling(answer), telling({ ...recorded, text: recorded.reply }), name);
  }
});

it("answers wallet programs as the real node did", async () => {
  const theirFirst = "610f3b7d7bd87df12c4c56d7a48c111aa389700a49979d246c6366bf0243e5ed";
  const ourFirst = chain.blocks(0, 1)[0]!.id;
  const outline = (reply: Buffer) => {
    const fields = readEpee<{ status: Buffer }>(reply);
    return [Object.keys(fields), fields.status.toString()];
  };
  for (const [name, recorded] of Object.entries(walletRequests)) {
    const [body, reply] = [recorded.body, recorded.reply].map((hex) => Buffer.from(hex, "hex"));
    for (const message of [body!, reply!]) assert.ok(writeEpee(readEpee(message)).equals(message));
    const ours = Buffer.from(recorded.body.replace(theirFirst, ourFirst), "hex");
    const headers = { "Content-Length": ours.length };
    const request = get(`http://${node.address}${recorded.path}`, { headers });
    request.end(ours);
    const [response] = (await once(request, "response")) as [IncomingMessage];
    assert.deepEqual(outline(await readBody(response)), outline(reply!), name);
  }
});

it("reports a fork more than nodes on the abandoned chain", async () => {
  const response = await fetch(`http://${node.address}/getinfo`);
  const info = (await response.json()) as { is_hardfok_active: boolean[]; height: number };
  assert.equal(info.is_hardfok_active.length, 8);
  assert.equal(info.height, 11);
});

it("accepts each coin and each alias only once", () => {
  const payment = { ...transaction, kind: "payment" as const, inputs: ["coin:0"] };
  assert.ok(chain.submit({ ...payment, hash: "first" }));
  assert.ok(!chain.submit({ ...payment, hash: "second" }));
  const again = { alias: "testalias1", address: alias.address, comment: "" };
  assert.ok(!chain.submit({ ...transaction, hash: "third", kind: "alias", alias: again }));
});

it("tells a real address from a wrong one", () => {
  const standard = alias.address;
  const integrated =
    "iZ1koLszPPSEaWEfUVMBFH134am8USq6E3N3yyAgo2i4StQvMa2zJVWiJgJwofq658R6EDCGZHS4YNUJSdkoSW4a1LFp3RAAYnR3CLF7cLsZ";
  assert.deepEqual(splitAddress(standard), { standard, paymentId: "" });
  assert.deepEqual(splitAddress(integrated), { standard, paymentId: "1dfe5a88ff9effb3" });
  for (const wrong of [standard.slice(0, -1), standard.replace("a", "b"), ` ${standard}`, ""]) {
    assert.equal(splitAddress(wrong), undefined);
  }
});
