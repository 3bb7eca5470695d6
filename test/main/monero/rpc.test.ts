/*
 * Runs the RPC calls against a local HTTP server that plays the wallet program. A test queues
 * replies in `answers`, makes a call, then checks what arrived in `requests`. Before each test the
 * log is emptied and a fake program record, pointing at the server, is noted as the running one.
 * `answers` isn't emptied there, so a test that needs particular replies assigns the whole queue.
 */
import assert from "node:assert/strict";
import type { ChildProcess } from "node:child_process";
import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { after, before, beforeEach, test } from "node:test";
import { noteProgram, type Program } from "../../../app/main/monero/running-program.js";
import {
  abortInFlightRequests,
  isTimeout,
  jsonRpcCall,
  walletRpcCall,
} from "../../../app/main/monero/rpc/calls.js";
import { isAnswered } from "../../../app/main/request-errors.js";
import { replyWasLost } from "../../../app/main/wallet-program/send-outcome.js";

interface Reply {
  status?: number;
  header?: string[];
  body?: string;
}
/**
 * "nothing" leaves the request open, so the caller has to time out or be aborted.
 */
type Answer = Reply | "nothing";

/**
 * This balance is above 2 ** 53, so reading it as a JavaScript number would round its last digits.
 */
const OK: Reply = { body: '{"id":"0","result":{"balance":140201979667099866}}' };
/** As the real program sends it: two headers with one nonce. */
const challenge = (nonce: string, more = "") => ({
  status: 401,
  header: ["MD5", "MD5-sess"].map(
    (algorithm) =>
      `Digest qop="auth",algorithm=${algorithm},realm="monero-rpc",nonce="${nonce}"${more}`,
  ),
});

/** What the server says next, and what it was asked. */
let answers: Answer[] = [];
let requests: { authorization: string; connection: unknown; body: string }[] = [];

const server = createServer((request: IncomingMessage, response) => {
  void text(request).then((body) => {
    const { authorization = "" } = request.headers;
    requests.push({ authorization, connection: request.socket, body });
    // An empty queue means success, so a test lists just the replies that come before it.
    const answer = answers.shift() ?? OK;
    if (answer === "nothing") return;
    const { status = 200, header, body: reply = "" } = answer;
    // Given an array, Node sends one header line per element, which makes the two separate
    // challenges.
    if (header) response.setHeader("WWW-Authenticate", header);
    response.writeHead(status).end(reply);
  });
});
let url = "";

before(async () => {
  // With port 0 the system picks a free port, which is known once the server listens. That is why
  // `url` is filled in here.
  await once(server.listen(0, "127.0.0.1"), "listening");
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/json_rpc`;
});
// `close` alone would wait for requests that were left without a reply.
after(() => server.close().closeAllConnections());
beforeEach(() => {
  requests = [];
  startProgram();
});

/**
 * The defaults are evaluated at each call, so `url` is the address set in `before`. A null exit
 * code and signal are how Node shows a child that still runs.
 */
function startProgram({ exitCode = null as number | null, rpcUrl = url } = {}): void {
  const child = { pid: 1, exitCode, signalCode: null } as ChildProcess;
  const login = { user: "me", password: "secret" };
  noteProgram({ child, rpcUrl, login, isReady: true } as Program);
}

test("logs in on one connection, and again when the program's nonce has expired", async () => {
  // Three requests follow: one without a login, one with nonce "one" that is told its nonce is
  // stale, and one with nonce "two" that gets the default success.
  answers = [challenge("one"), challenge("two", ",stale=true")];
  const reply = await walletRpcCall({ method: "get_balance" });

  // More digits than a number can hold.
  assert.deepEqual(reply.result, { balance: "140201979667099866" });
  // The first request has an empty header, so the pattern finds nothing and gives undefined. The
  // count goes on from 1 to 2 although the nonce is new.
  assert.deepEqual(
    requests.map(({ authorization }) => /nonce="(\w+)".*nc=(\d+)/.exec(authorization)?.slice(1)),
    [undefined, ["one", "00000001"], ["two", "00000002"]],
  );
  // The log holds the sockets themselves, so a set of one means that the connection was kept.
  assert.equal(new Set(requests.map(({ connection }) => connection)).size, 1);
  assert.equal(new Set(requests.map(({ body }) => body)).size, 1);
});

test("sends its login only to the wallet program, and not again when it is refused", async () => {
  // The second challenge lacks `stale=true`, so it is a refusal of the login: two requests, then
  // the error.
  answers = [challenge("one"), challenge("two")];
  await assert.rejects(walletRpcCall({ method: "store" }), /HTTP 401/);
  assert.equal(requests.length, 2);

  requests = [];
  // The running program now has another address, so the server at `url` is a stranger and its
  // challenge must stay unanswered.
  startProgram({ rpcUrl: "http://127.0.0.1:1/json_rpc" });
  answers = [challenge("one")];
  await assert.rejects(jsonRpcCall({ url, method: "get_info" }), /HTTP 401/);
  assert.equal(requests.length, 1);
});

test("tells a call that never ran from one that may have", async () => {
  const asked = challenge("one");
  const timedOut = "RPC request timed out after 1000ms";
  const noReply = "relay_tx: the reply was not a JSON-RPC answer";
  const refusal = { body: '{"error":{"code":-17,"message":"not enough money"}}' };
  // The marks are joined in the order of the keys in `marksOf`, hence "timeout lost" and not "lost
  // timeout".
  const failures: [answers: Answer[], message: string, marks: string][] = [
    // Without the login the program does nothing, however late it reads the request.
    [["nothing"], timedOut, "timeout"],
    [[asked, "nothing"], timedOut, "timeout lost"],
    [[asked, { body: "" }], noReply, "lost"],
    [[asked, { body: "{}" }], noReply, "lost"],
    [[asked, refusal], "not enough money", "answered"],
  ];
  for (const [next, message, marks] of failures) {
    answers = next;
    await assert.rejects(walletRpcCall({ method: "relay_tx", timeoutMs: 1000 }), (error: Error) => {
      assert.deepEqual([error.message, marksOf(error)], [message, marks]);
      return true;
    });
  }
  // A program with an exit code gets no request at all, so the call can't have run and its reply
  // can't be lost.
  startProgram({ exitCode: 0 });
  const sent = requests.length;
  await assert.rejects(walletRpcCall({ method: "relay_tx" }), (error) => !replyWasLost(error));
  assert.equal(requests.length, sent);
});

function marksOf(error: Error): string {
  const marks = { timeout: isTimeout, answered: isAnswered, lost: replyWasLost };
  return Object.entries(marks)
    .filter(([, holds]) => holds(error))
    .map(([mark]) => mark)
    .join(" ");
}

test("ends pending calls when the program is to end", async () => {
  answers = [challenge("one"), "nothing"];
  // By 200 ms the login is done and the second request hangs. The call's own limit of 5 seconds is
  // far off, so the error comes from the abort.
  setTimeout(abortInFlightRequests, 200);
  const call = walletRpcCall({ method: "refresh", timeoutMs: 5000 });
  await assert.rejects(call, /^Error: monero-wallet-rpc shutting down$/);
});
