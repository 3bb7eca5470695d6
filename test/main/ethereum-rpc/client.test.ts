import assert from "node:assert/strict";
import { test } from "node:test";
import { sendOutcome } from "../../../app/main/ethereum/pending/broadcast-verdict.js";
import type { RpcError } from "../../../app/main/ethereum-rpc/client.js";
import { RpcClient } from "../../../app/main/ethereum-rpc/client.js";
import { freePort } from "../../support/free-port.js";
import { startScriptedEndpoint } from "../../support/ethereum-endpoint.js";

async function failureOf(work: Promise<unknown>): Promise<Error> {
  const outcome = await work.then(
    (result) => ({ result }),
    (error: unknown) => ({ error }),
  );
  assert.ok("error" in outcome, `answered ${JSON.stringify(outcome)}`);
  return outcome.error as Error;
}

const failures = {
  "a refusal": [{ error: "nonce too low: next nonce 8, tx nonce 7" }, "rejected"],
  "a gateway's limit": [{ error: "over rate limit", code: -32_016 }, "lost"],
  "HTTP 429": [{ status: 429 }, "unsent"],
  "a redirection": [{ status: 307 }, "unsent"],
  "HTTP 502": [{ status: 502 }, "lost"],
  "a login page": [{ body: "SECRET" }, "lost"],
  "a reply without a result": [{ body: "{}" }, "lost"],
  "a reset after it was read": ["resets", "lost"],
  silence: ["hangs", "lost"],
  "silence in the middle of a reply": ["stalls", "lost"],
} as const;

for (const [name, [answer, outcome]] of Object.entries(failures)) {
  test(`classifies the response to a payment: ${name}`, async (t) => {
    const endpoint = await startScriptedEndpoint(t, { eth_sendRawTransaction: answer });
    const client = new RpcClient(endpoint.url, {
      timeoutMs: name.startsWith("silence") ? 500 : 10_000,
    });
    const error = await failureOf(client.request("eth_sendRawTransaction", ["0x02"]));
    assert.equal(sendOutcome(error), outcome, error.message);
    assert.equal((error as { timedOut?: boolean }).timedOut ?? false, name.startsWith("silence"));
    assert.doesNotMatch(error.message, /SECRET/);
  });
}

test("a payment counts as unsent when nothing accepted the connection", async () => {
  const port = await freePort();
  const unreachable = [`http://127.0.0.1:${port}/SECRET`, "http://nobody.invalid/SECRET"];
  for (const url of unreachable) {
    const error = await failureOf(new RpcClient(url).request("eth_sendRawTransaction", ["0x02"]));
    assert.equal(sendOutcome(error), "unsent", error.message);
    assert.doesNotMatch(error.message, /SECRET/);
  }
});

test("keeps the address of an invalid endpoint out of the message", async () => {
  for (const url of ["https://user:SECRET@node.example/", "http://bad host/SECRET"]) {
    const error = await failureOf(new RpcClient(url).request("eth_chainId"));
    assert.doesNotMatch(error.message, /SECRET/);
  }
});

test("keeps a node's error as it was sent, but out of the message", async (t) => {
  const endpoint = await startScriptedEndpoint(t, {
    asText: { body: '{"error":"no such method"}' },
    withoutMessage: { error: "", code: -1 },
    withRawBytes: { error: "reverted:\u0000\u0000 0x01", code: 3, data: "0x01" },
    eth_getTransactionReceipt: { result: null },
    withEmptyError: { body: '{"result":"0x5","error":null}' },
  });
  const client = new RpcClient(endpoint.url);
  const refusal = async (method: string) => {
    const { message, said, rpcCode, data } = (await failureOf(client.request(method))) as RpcError;
    assert.match(message, /^The Ethereum endpoints refused/);
    return { said, rpcCode, data };
  };
  const none = { rpcCode: undefined, data: undefined };
  assert.deepEqual(await refusal("asText"), { ...none, said: "no such method" });
  const json = '{"code":-1,"message":""}';
  assert.deepEqual(await refusal("withoutMessage"), { ...none, said: json, rpcCode: -1 });
  const revert = { said: "reverted: 0x01", rpcCode: 3, data: "0x01" };
  assert.deepEqual(await refusal("withRawBytes"), revert);
  assert.equal(await client.request("eth_getTransactionReceipt"), null);
  assert.equal(await client.request("withEmptyError"), "0x5");
});
