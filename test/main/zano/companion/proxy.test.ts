/*
 * Runs the real companion proxy between fetch, in the role of the extension, and local servers in
 * the role of the wallet program and the nodes. prepare starts them all, and its seen list records
 * what got through to which server, so the tests can check both the reply and the traffic behind
 * it. They cover routing, tokens, ports, unclear payments, hidden keys and size limits. The
 * proxy's state belongs to the module, so each test has to stop it when it ends.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import { type AddressInfo, Server } from "node:net";
import { type TestContext, mock, test } from "node:test";
import {
  signCompanionToken,
  verifyCompanionToken,
} from "../../../../app/main/zano/program/access-token.js";
import {
  getCompanionProxyState,
  startCompanionProxy,
  stopCompanionProxy,
} from "../../../../app/main/zano/companion/proxy.js";
import { setSimplewalletState } from "../../../../app/main/zano/program/index.js";
import { walletRpcUrl } from "../../../../app/main/wallet-program/started-program.js";
import { listZanoNodes } from "../../../support/zano-nodes.js";

const secret = "ab".repeat(32);
const walletSecret = "cd".repeat(32);
/**
 * The amount is too large for an exact JavaScript number, so a reply that was parsed and written
 * anew would no longer equal this text.
 */
const BIG = '{"result": {"amount": 18446744073709551615}}';
mock.method(console, "log", () => {});

async function serve(t: TestContext, listener: RequestListener): Promise<number> {
  const server = createServer(listener).listen(0, "127.0.0.1");
  t.after(() => server.close().closeAllConnections());
  await once(server, "listening");
  return (server.address() as AddressInfo).port;
}

/** A wallet program and three nodes, the first of which answers with an error. */
async function prepare(t: TestContext, reply = BIG) {
  const seen: string[] = [];
  // The server reads this object at every request, so a test can change the wallet's status and
  // reply between two calls. The same goes for node below.
  const wallet = { status: 201, reply };
  const upstream = (name: string, answer = { status: 200, reply }) =>
    serve(t, (request, response) => {
      if (request.url === "/getinfo") return void response.end("{}");
      let body = "";
      request
        .on("data", (chunk) => (body += chunk))
        .on("end", () => {
          // rawHeaders keeps names as they were sent, so this looks for "Origin" with its capital;
          // request.headers would have it in small letters.
          const origin = request.rawHeaders.includes("Origin") ? " with origin" : "";
          const token = request.headers["zano-access-token"];
          // The extension signs with the other secret, so this is true only if the proxy has
          // signed the body anew for the wallet.
          const isSigned = verifyCompanionToken(walletSecret, token, body).ok;
          seen.push(`${name}${origin}${isSigned ? " and token" : ""}: ${body}`);
          // Status 0 stands for a connection that breaks after the request has arrived.
          if (!answer.status) return void request.socket.destroy();
          response.writeHead(answer.status, { "Content-Type": "text/x-zano" }).end(answer.reply);
        });
    });
  const walletPort = await upstream("wallet", wallet);
  const node = { status: 200, reply };
  const nodes = [
    await upstream("broken node", { status: 500, reply }),
    await upstream("node", node),
    await upstream("node"),
  ].map((port) => `127.0.0.1:${port}`);
  listZanoNodes(nodes);
  const options = {
    getSecret: () => secret,
    getWalletSecret: () => walletSecret,
    walletIp: "127.0.0.1",
    walletPort,
    preferredPort: await serve(t, () => {}),
    // Only the wallet's exact URL gets an Origin, so a node's entry "with origin" would reveal
    // that the header had gone to the wrong program.
    getWalletRpcHeaders: (url: string): Record<string, string> =>
      url === walletRpcUrl("127.0.0.1", walletPort) ? { Origin: "extension" } : {},
  };
  const { port } = await startCompanionProxy(options);
  t.after(stopCompanionProxy);

  // Without headers the body gets a fresh, valid token. Given headers replace it entirely, so {}
  // sends no token at all.
  async function call(body: string, headers?: Record<string, string>) {
    const response = await fetch(`http://127.0.0.1:${port}/json_rpc`, {
      method: "POST",
      body,
      headers: headers ?? { "Zano-Access-Token": signCompanionToken(secret, body) },
    });
    return { status: response.status, text: await response.text(), headers: response.headers };
  }
  return { port, options, seen, call, wallet, node };
}

test("passes calls on unchanged, each to the program that answers it", async (t) => {
  const { port, options, seen, call, node } = await prepare(t);
  // The preferred port is taken.
  assert.ok(port > options.preferredPort && port < options.preferredPort + 10);
  assert.deepEqual(getCompanionProxyState(), { running: true, port });

  // The uneven spaces and the huge amount would not survive parsing and rewriting, so the body
  // recorded below proves that it was passed on as text.
  const transfer = '{ "method":"transfer",  "amount": 18446744073709551615 }';
  const paid = await call(transfer);
  assert.deepEqual([paid.status, paid.text], [201, BIG]);
  assert.equal(paid.headers.get("content-type"), "text/x-zano");
  assert.equal(paid.headers.get("access-control-allow-origin"), "*");

  const lookup = '{"id": 7, "method":"get_alias_details"}';
  for (let i = 0; i < 2; i++) assert.equal((await call(lookup)).text, BIG);
  // The two equal lookups cause only three entries: the first asks the broken node and then has
  // two that agree, and the second adds none. Sorting takes the order of arrival out of the
  // comparison.
  assert.deepEqual(seen.toSorted(), [
    `broken node: ${lookup}`,
    `node: ${lookup}`,
    `node: ${lookup}`,
    `wallet with origin and token: ${transfer}`,
  ]);

  // One node now says 17446744073709551615 and the other still 18446744073709551615, while the
  // broken one has no vote. The new id makes the body differ from the earlier lookup.
  node.reply = BIG.replace("18", "17");
  const disputed = await call('{"id": 8, "method":"get_alias_details"}');
  assert.equal(disputed.status, 502);
  assert.match(disputed.text, /No two daemons agree/);
});

test("skips a block of ports that the system has reserved", async (t) => {
  // Must come before the mock, because the servers started here call listen themselves.
  const { options } = await prepare(t);
  const RESERVED_PORTS = 300;
  const reserved = 20_000;
  const refuse = function (this: Server) {
    const error = Object.assign(new Error("listen EACCES"), { code: "EACCES" });
    // A real listen reports its failure later, too. Emitting at once could come before the caller
    // has attached its error listener.
    process.nextTick(() => this.emit("error", error));
    return this;
  };
  // The first 300 calls fail, then the real listen takes over. One try per port from 20000 on
  // leads to 20300, and the range of ten below leaves room for ports in use.
  t.mock.method(Server.prototype, "listen", refuse, { times: RESERVED_PORTS });
  const { port } = await startCompanionProxy({ ...options, preferredPort: reserved });
  const next = reserved + RESERVED_PORTS;
  assert.ok(port >= next && port < next + 10);
});

test("the extension is told when a payment may have gone out", async (t) => {
  const { call, wallet } = await prepare(t);
  const refusal = (message: string) => JSON.stringify({ error: { code: -4, message } });
  const lostNode = refusal("no_connection_to_daemonE] wallet2.cpp:7572\n  no connection to daemon");
  // A payment's outcome is unknown if the wallet lost its node, sent something unreadable or broke
  // the connection, since the money may have left before that. "not enough money" is a definite
  // refusal and goes through as it is, as do errors of methods that only read, such as getbalance.
  const cases: [method: string, status: number, reply: string, isUnknown: boolean][] = [
    ["transfer", 200, lostNode, true],
    ["ionic_swap_accept_proposal", 200, lostNode, true],
    ["marketplace_push_offer", 200, lostNode, true],
    ["marketplace_get_offers_ex", 200, lostNode, false],
    ["transfer", 200, "<html>", true],
    ["transfer", 0, "", true],
    ["transfer", 200, refusal("not enough money"), false],
    ["getbalance", 200, lostNode, false],
  ];
  for (const [method, status, reply, isUnknown] of cases) {
    Object.assign(wallet, { status, reply });
    const { text } = await call(JSON.stringify({ method }));
    if (isUnknown) assert.match(text, /"message":"\[SEND_OUTCOME_UNKNOWN\] .*may have gone out/);
    else assert.equal(text, reply);
  }
  // The token expired while the wallet was busy.
  Object.assign(wallet, { status: 401, reply: "" });
  assert.match(
    (await call('{"method":"transfer"}')).text,
    /busy for too long, so nothing was sent/,
  );
});

test("a view-only wallet isn't asked to pay", async (t) => {
  const { call, seen } = await prepare(t);
  setSimplewalletState({ isViewOnly: true });
  // This state belongs to the module, so it would turn the wallet of later tests view-only, too.
  t.after(() => setSimplewalletState({ isViewOnly: undefined }));
  assert.equal((await call('{"method":"getbalance"}')).text, BIG);
  assert.match((await call('{"method":"register_alias"}')).text, /This is a view-only wallet/);
  // Only getbalance reached the wallet; the refusal came from the proxy itself.
  assert.equal(seen.length, 1);
});

test("the secret view key stays in the wallet, and the rest of the reply is unchanged", async (t) => {
  const { call, wallet } = await prepare(t);
  const key = "5e".repeat(32);
  // The path contains the key's name and a value in escaped quotes, which a plain text search
  // would mistake for the real field. The second key has no space after its colon. Both keys must
  // be emptied, while the path and the long balance stay as they are.
  const list = (first: string, second: string) =>
    `{"result": {"wallets": [{"wi": {"path": "/Zoë \\"view_sec_key\\": \\"1\\".zan", "view_sec_key": "${first}",
      "balance": 18446744073709551615}}, {"wi": {"view_sec_key":"${second}"}}]}}`;
  wallet.reply = list(key, key);
  // The second name carries an additional character, so the key must be removed even if the method
  // isn't spelled exactly like the known one.
  for (const method of ["mw_get_wallets", "mw_get_\\u1234wallets"]) {
    assert.equal((await call(`{"method":"${method}"}`)).text, list("", ""));
  }
});

test("passes on nothing that the extension may not request", async (t) => {
  const { port, seen, call } = await prepare(t);
  const lookup = '{"method":"get_asset_info"}';
  const token = { "Zano-Access-Token": signCompanionToken(secret, lookup) };
  assert.equal((await call(lookup, token)).status, 200);
  const transfer = '{"method":"transfer"}';
  const payment = { "Zano-Access-Token": signCompanionToken(secret, transfer) };
  assert.equal((await call(transfer, payment)).status, 201);
  // Both tokens have been spent by now. Clearing the list lets the final check prove that none of
  // the refused calls below got through.
  seen.length = 0;
  const cases: [body: string, status: number, message: RegExp, headers?: Record<string, string>][] =
    [
      [lookup, 401, /replay/, token],
      [transfer, 401, /replay/, payment],
      [lookup, 401, /Missing Zano-Access-Token/, {}],
      [`${lookup} `, 401, /does not match/, token],
      ["{", 400, /Parse error/],
      ['{"method":"get_restore_info"}', 403, /isn't available/],
      ['{"method":"get_\\u0072estore_info"}', 403, /isn't available/],
      ['{"method":"get_\\u1234restore_info"}', 403, /isn't available/],
      ["x".repeat(1_000_001), 413, /too large/],
    ];
  for (const [body, status, message, headers] of cases) {
    const answer = await call(body, headers);
    assert.equal(answer.status, status);
    assert.match(answer.text, message);
  }
  assert.deepEqual(seen, []);

  // A ping needs no token, and its query doesn't matter.
  const ping = await fetch(`http://127.0.0.1:${port}/ping?1`);
  assert.equal(await ping.text(), "{}");
  assert.equal((await fetch(`http://127.0.0.1:${port}/`, { method: "OPTIONS" })).status, 204);
  assert.equal((await fetch(`http://127.0.0.1:${port}/`)).status, 404);
});

test("accepts long replies from a wallet, but not from a node", async (t) => {
  // 1,000,001 bytes are accepted from the wallet but refused from a node; 51,000,000 are too many
  // from either.
  for (const [bytes, walletStatus] of [
    [1_000_001, 201],
    [51_000_000, 502],
  ] as const) {
    const { call } = await prepare(t, " ".repeat(bytes));
    assert.equal((await call('{"method":"get_recent_txs_and_info"}')).status, walletStatus);
    const lookup = await call('{"method":"get_alias_details"}');
    assert.equal(lookup.status, 502);
    assert.match(lookup.text, /too large/);
  }
});

test("a stop also ends a start in progress", async (t) => {
  const { port, options } = await prepare(t);
  // Not awaited on purpose: the stop has to come while the start is still under way.
  const start = startCompanionProxy(options);
  stopCompanionProxy();
  await assert.rejects(start, /stopped while it started/);
  assert.deepEqual(getCompanionProxyState(), { running: false, port: null });
  // The proxy that prepare had started is gone as well, not just the one that was starting.
  await assert.rejects(fetch(`http://127.0.0.1:${port}/ping`));
});
