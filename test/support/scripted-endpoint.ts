// A JSON-RPC endpoint that says what a test tells it to, and fails in the ways that public ones do.
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { TestContext } from "node:test";

export interface Call {
  method: string;
  params: unknown[];
}

type Answer = (response: ServerResponse, call: Call) => void;

/** What an endpoint does with a call whose text it has read. */
export const does = {
  answer: (result: unknown): Answer => reply({ result }),
  refuse: (message: string, code = -32_000, data?: unknown): Answer =>
    reply({ error: { code, message, data } }),
  reply,
  status:
    (status: number): Answer =>
    (response) =>
      response.writeHead(status).end("<html>Try again later</html>"),
  /** As a hotel's network answers before anybody has logged in. */
  loginPage: (): Answer => (response) =>
    response.writeHead(200, { "Content-Type": "text/html" }).end("<html>Log in</html>"),
  hang: (): Answer => () => {},
  hangHalfway: (): Answer => (response) => response.writeHead(200).write('{"jsonrpc":'),
  reset: (): Answer => (response) => response.socket?.resetAndDestroy(),
};

function reply(answer: object): Answer {
  return (response) => response.end(JSON.stringify({ jsonrpc: "2.0", id: 1, ...answer }));
}

/** Serves the main network unless the script has another answer to "eth_chainId". */
export async function startEndpoint(t: TestContext, script: Record<string, Answer>) {
  const answers: Record<string, Answer> = { eth_chainId: does.answer("0x1"), ...script };
  const calls: Call[] = [];
  const server = createServer((request, response) => {
    let text = "";
    request.setEncoding("utf8");
    request.on("data", (part: string) => (text += part));
    request.on("end", () => {
      const call = JSON.parse(text) as Call;
      calls.push(call);
      const answer = answers[call.method] ?? does.refuse("the method does not exist", -32_601);
      answer(response, call);
    });
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  t.after(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  return {
    host: `127.0.0.1:${port}`,
    /** With an access token, which must not come to light. */
    url: `http://127.0.0.1:${port}/v2/SECRET`,
    /** What it does from now on. */
    answers,
    calls,
    /** How often it was asked, without the questions for its chain. */
    asked: () => calls.filter(({ method }) => method !== "eth_chainId").length,
  };
}
