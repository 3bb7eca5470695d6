import { once } from "node:events";
import net from "node:net";

/** Whether something accepts connections there. */
export function isPortOpen(host: string, port: number, timeoutMs = 80): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = net.connect({ host, port });
    const settle = (open: boolean) => {
      clearTimeout(timer);
      socket.destroy();
      resolve(open);
    };
    const timer = setTimeout(() => settle(false), timeoutMs);
    socket.once("connect", () => settle(true));
    socket.on("error", () => settle(false));
  });
}

/**
 * Whether another program listens there, or the system lets none listen. Windows reserves ranges of ports, for example
 * for Docker or WSL.
 */
export async function isPortTaken(host: string, port: number): Promise<boolean> {
  try {
    await listenBriefly(host, port);
    return false;
  } catch (error) {
    return ["EADDRINUSE", "EACCES"].includes((error as NodeJS.ErrnoException).code!);
  }
}

export const findFreePort = (host: string): Promise<number> => listenBriefly(host, 0);

/** Returns the port, which the system chooses for 0. */
async function listenBriefly(host: string, wanted: number): Promise<number> {
  const server = net.createServer().listen(wanted, host);
  await once(server, "listening");
  const { port } = server.address() as net.AddressInfo;
  server.close();
  await once(server, "close");
  return port;
}
