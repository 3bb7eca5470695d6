import { once } from "node:events";
import net from "node:net";
import { setTimeout as sleep } from "node:timers/promises";

const PORT_RELEASE_MS = 1_500;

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

/** A program that has just ended may hold its port for a moment longer. */
export async function staysPortOpen(host: string, port: number): Promise<boolean> {
  for (const end = performance.now() + PORT_RELEASE_MS; performance.now() < end; await sleep(50)) {
    if (!(await isPortOpen(host, port))) return false;
  }
  return true;
}

/** Whether the system lets no program listen there. Windows reserves ranges of ports, for example for Docker or WSL. */
export async function isPortReserved(host: string, port: number): Promise<boolean> {
  try {
    await listenBriefly(host, port);
    return false;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EACCES";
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
