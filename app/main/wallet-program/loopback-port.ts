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
