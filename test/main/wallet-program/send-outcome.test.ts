/*
 * Checks when a failed request may still have caused a payment. `replyWasLost` has to say yes
 * whenever the request could have reached the wallet program, since sending again might then pay
 * twice. Made-up errors cover the rules, and a local server shows that the errors of the real
 * `fetch` follow them.
 */
import assert from "node:assert/strict";
import http from "node:http";
import type { AddressInfo } from "node:net";
import { test } from "node:test";
import { answeredError } from "../../../app/main/request-errors.js";
import {
  isJsonRpcAnswer,
  neverSentError,
  replyWasLost,
} from "../../../app/main/wallet-program/send-outcome.js";

test("only a reply or a connection that was never made rules out a payment", () => {
  const refused = { code: "ECONNREFUSED" };
  // Several addresses may be tried, and every nested cause must show that no connection was made;
  // a single `EPIPE` makes the outcome unknown, even if the outer error says `ECONNREFUSED`.
  // `EHOSTUNREACH` from a `read` comes from a connection that already existed, so it counts as
  // lost too.
  const cases: [unknown, boolean][] = [
    [undefined, false],
    [answeredError("not enough money"), false],
    // The real wallet program replied this way although its node had accepted the payment.
    [answeredError("no_connection_to_daemonE] wallet2.cpp:7572\n  no connection to daemon"), true],
    [neverSentError("no wallet"), false],
    [new Error("fetch failed", { cause: { errors: [refused, { code: "EHOSTUNREACH" }] } }), false],
    [
      Object.assign(new Error("x", { cause: { errors: [refused, { code: "EPIPE" }] } }), refused),
      true,
    ],
    [new Error("fetch failed", { cause: { code: "EHOSTUNREACH", syscall: "read" } }), true],
    [new DOMException("timed out", "TimeoutError"), true],
    ["odd", true],
  ];
  for (const [error, isLost] of cases) assert.equal(replyWasLost(error), isLost, String(error));
});

test("tells the platform's own failures apart", async () => {
  // The server drops the connection only after it has received the request, so the client can't
  // know what was done with it.
  const server = http.createServer((request) => request.socket.destroy()).listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const failure = () =>
    fetch(url).then(
      () => assert.fail(),
      (error: unknown) => error,
    );
  assert.equal(replyWasLost(await failure()), true);
  // With the server closed, the same address refuses the connection and nothing can have been
  // sent.
  await new Promise((resolve) => server.close(resolve));
  assert.equal(replyWasLost(await failure()), false);
});

test("a JSON-RPC reply has a result or an error of its own", () => {
  for (const body of [{ result: null }, { error: {} }]) assert.equal(isJsonRpcAnswer(body), true);
  // The last value only inherits its `result`, which doesn't count.
  for (const body of [{}, [], null, "", "<html>", Object.create({ result: 1 })]) {
    assert.equal(isJsonRpcAnswer(body), false);
  }
});
