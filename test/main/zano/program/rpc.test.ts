/*
 * Checks how a call's outcome is judged, against a local server that plays the wallet program.
 * `reply` sets the next answer and `requests` keeps what was sent. The second half feeds errors
 * and payment counters to `followPayment`, which decides whether a payment may have gone out in
 * spite of the error.
 */
import { createStubProgram } from "./stub-program.js";
import assert from "node:assert/strict";
import { once } from "node:events";
import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { test } from "node:test";
import { WALLET_BUSY_ERROR } from "../../../../app/contract/error-marks.js";
import { answeredError } from "../../../../app/main/request-errors.js";
import { verifyCompanionToken } from "../../../../app/main/zano/program/access-token.js";
import { callProgram, followPayment } from "../../../../app/main/zano/program/rpc.js";
import { replyWasLost } from "../../../../app/main/wallet-program/send-outcome.js";

test("tells a refusal, a lost reply and an answer apart", async (t) => {
  let reply: [status: number, body: string] = [200, ""];
  const requests: { headers: IncomingHttpHeaders; body: string }[] = [];
  const server = createServer((request, response) => {
    let body = "";
    request.setEncoding("utf8").on("data", (chunk: string) => (body += chunk));
    request.on("end", () => {
      requests.push({ headers: request.headers, body });
      // A status of 0 leaves the request unanswered, so the caller runs into its timeout,
      // shortened to 100 ms for that case.
      if (reply[0]) response.writeHead(reply[0]).end(reply[1]);
    });
  }).listen(0, "127.0.0.1");
  // Port 0 lets the system choose, so the real port is known only after this.
  await once(server, "listening");
  t.after(() => {
    server.close();
    server.closeAllConnections();
  });
  const { program, link } = await createStubProgram(t);
  const rpcUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/json_rpc`;
  const jwtSecret = "ef".repeat(32);
  const stub = { ...program, rpcUrl, launch: { ...program.launch, jwtSecret } };
  const call = () =>
    callProgram(stub, { method: "transfer", timeoutMs: reply[0] ? undefined : 100 });

  // An explicit refusal isn't a lost reply. An unreadable answer or silence is, because the
  // transfer may have been carried out.
  const cases: [typeof reply, message: string, isLost: boolean][] = [
    [[401, ""], WALLET_BUSY_ERROR, false],
    [[500, ""], "HTTP 500: {}", false],
    [[200, '{"error":{"code":-7,"message":"not enough money"}}'], "not enough money", false],
    [[200, '{"error":{"code":-7}}'], '{"code":-7}', false],
    [[200, "<html>"], "transfer: the reply was not a JSON-RPC answer", true],
    [[0, ""], "This operation was aborted", true],
  ];
  for (const [answer, message, isLost] of cases) {
    reply = answer;
    await assert.rejects(call, (error: Error) => {
      assert.deepEqual([error.message, replyWasLost(error)], [message, isLost]);
      return true;
    });
  }
  // This is 2^53 + 1, which `JSON.parse` would round to 9007199254740992, so it has to arrive as a
  // string. The small id stays a number.
  reply = [200, '{"id":0,"result":{"balance":9007199254740993}}'];
  assert.deepEqual(await call(), { id: 0, result: { balance: "9007199254740993" } });

  const { headers, body } = requests.at(-1)!;
  assert.equal(body, '{"jsonrpc":"2.0","id":0,"method":"transfer"}');
  // The token is checked against the exact body that was sent.
  assert.equal(verifyCompanionToken(jwtSecret, headers["zano-access-token"], body).ok, true);

  const broken = answeredError("no_connection_to_daemon");
  const lost = new Error("fetch failed");
  const payments: [error: Error, handedOut: number, refused: number, mayHaveGoneOut: boolean][] = [
    [broken, 0, 0, false],
    [broken, 1, 0, true],
    [broken, 3, 3, false],
    [broken, 3, 2, true],
    [lost, 0, 0, true],
  ];
  for (const [error, handedOut, refused, mayHaveGoneOut] of payments) {
    // The counters add up over the cases, so the judge is made before they change and has to look
    // at the increase alone. Three handed out and two refused leave one that may be on its way.
    const judge = followPayment(program);
    link.payments.handedOut += handedOut;
    link.payments.refused += refused;
    assert.equal(await judge(error), mayHaveGoneOut);
  }
  // With the program alive, a lost reply and no handed-out payment gave true above; once it has
  // ended, nothing can follow.
  program.child.kill();
  assert.equal(await followPayment(program)(lost), false, "it has ended before it sent anything");
});
