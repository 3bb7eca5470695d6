import type net from "node:net";

/** Returns whether a server accepts the socket's connection, which is then closed without any data. */
export function isAnswered(socket: net.Socket): Promise<boolean> {
  return new Promise((resolve) => {
    socket.once("error", () => resolve(false));
    socket.once("connect", () => {
      socket.destroy();
      resolve(true);
    });
  });
}
