import { randomInt } from "node:crypto";
import net from "node:net";

/**
 * A port for a program that is started later. It's below the range from which the system assigns ports, so that
 * no other program gets it meanwhile.
 */
export async function freePort(): Promise<number> {
  const port = randomInt(15_000, 30_000);
  const isFree = await new Promise<boolean>((resolve) => {
    const server = net.createServer().once("error", () => resolve(false));
    server.listen(port, "127.0.0.1", () => server.close(() => resolve(true)));
  });
  return isFree ? port : freePort();
}
