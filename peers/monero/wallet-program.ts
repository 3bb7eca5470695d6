// Monero's wallet program, made to misbehave on demand. Behind it runs the real one, which does the work.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { Agent, createServer, type IncomingMessage, request, type ServerResponse } from "node:http";
import type { Socket } from "node:net";
import { buffer } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import { freePort } from "../../test/support/free-port.js";
import type { ProgramBehaviour } from "./behaviour.js";

const PORT_ARGUMENT = "--rpc-bind-port=";

const args = process.argv.slice(2);
const port = Number(args.find((arg) => arg.startsWith(PORT_ARGUMENT))?.slice(PORT_ARGUMENT.length));
const realPort = await freePort();
const realArgs = args
  .map((arg) => (arg.startsWith(PORT_ARGUMENT) ? `${PORT_ARGUMENT}${realPort}` : arg))
  .map((arg) => (behaviour().readsCodePage ? Buffer.from(arg, "latin1").toString() : arg));
const realProgram = process.env.MONERO_REAL_PROGRAM!;
// It ends with this process, however that ends.
const real = spawn("setpriv", ["--pdeathsig", "KILL", realProgram, ...realArgs], {
  stdio: "inherit",
});
real.on("exit", (code) => process.exit(code ?? 1));
process.on("SIGTERM", () => {
  if (!behaviour().ignoresTerminate) real.kill("SIGTERM");
});

/** A login is valid for one connection only, so each client's connection has its own to the real program. */
const lines = new WeakMap<Socket, Agent>();

createServer((incoming, response) => {
  answer(incoming, response).catch(() => response.destroy());
})
  .on("connection", (socket: Socket) => {
    const line = new Agent({ keepAlive: true, maxSockets: 1 });
    lines.set(socket, line);
    socket.on("close", () => line.destroy());
  })
  .listen(behaviour().neverReady ? 0 : port, "127.0.0.1");

/** Read each time, since tests change it while this runs. */
function behaviour(): ProgramBehaviour {
  return JSON.parse(readFileSync(process.env.MONERO_STAND_IN!, "utf8")) as ProgramBehaviour;
}

async function answer(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
  const body = await buffer(incoming);
  const { method = "" } = JSON.parse(body.toString() || "{}") as { method?: string };
  const { delaysMs = {}, losesReplyTo = [], leavesOutId } = behaviour();
  // The first request of a call only fetches the login's challenge.
  if (incoming.headers.authorization) await delay(delaysMs[method] ?? 0);
  const passed = request({
    port: realPort,
    path: incoming.url,
    method: incoming.method,
    headers: incoming.headers,
    agent: lines.get(incoming.socket),
  }).end(body);
  const [reply] = (await once(passed, "response")) as [IncomingMessage];
  const content = (await buffer(reply)).toString();
  const isLoginAsked = reply.statusCode === 401;
  if (losesReplyTo.includes(method) && !isLoginAsked) return void incoming.socket.destroy();
  const text = leavesOutId ? content.replace(/"id":[^,]*,/, "") : content;
  // Raw headers keep the login's two headers apart.
  const headers = reply.rawHeaders.filter(
    (_, index, all) => !/^content-length$/i.test(all[index - (index % 2)]!),
  );
  response.writeHead(reply.statusCode!, [
    ...headers,
    "Content-Length",
    `${Buffer.byteLength(text)}`,
  ]);
  response.end(text);
}
