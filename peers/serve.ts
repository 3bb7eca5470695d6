import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

interface Service {
  answer: (request: IncomingMessage, response: ServerResponse) => Promise<void>;
}

/** Gives a service an address of its own. */
export async function serve<S extends Service>(service: S) {
  const server = createServer((request, response) => {
    service.answer(request, response).catch(() => response.destroy());
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  return {
    ...service,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async stop(): Promise<void> {
      server.closeAllConnections();
      await once(server.close(), "close");
    },
  };
}
